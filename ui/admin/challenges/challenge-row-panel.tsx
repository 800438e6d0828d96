import { useState } from 'react'
import type { AdminChallenge } from '../../../server/types/challenges'
import { challengesApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { buildText } from '../tournaments/event-texts'
import { publishingHint } from '../tournaments/publishing-hint'
import tables from '../tournaments/tournaments.module.css'
import { isGraceOver, nextMondayUtc, utcWeekWindow } from '../tournaments/weeks'
import { staleAfterChallengeChange as stale } from './challenge-queries'
import { describeChallengeWindow, describeStationBrief, isNeverClosing } from './challenge-texts'
import styles from './challenges.module.css'
import { ChallengeStandingsPanel, RecentRunsPanel } from './results-panels'

type Props = { challenge: AdminChallenge; onEdit: () => void }

export function ChallengeRowPanel({ challenge, onEdit }: Props) {
  const { id, status, closesAt } = challenge
  const [openedAt] = useState(() => Date.now())
  const [copyWeek, setCopyWeek] = useState(() => nextMondayUtc(openedAt))
  const publish = useWrite({ write: () => challengesApi.adminPublish(id), stale })
  const remove = useWrite({ write: () => challengesApi.adminDelete(id), stale })
  const finalize = useWrite({
    write: () => challengesApi.adminFinalize(id, status === 'final'),
    stale,
  })
  const copy = useWrite({
    write: async (week: string) => challengesApi.adminDuplicate(id, utcWeekWindow(week)),
    stale,
  })
  const isTooEarly = status === 'published' && !isGraceOver(closesAt ?? '', openedAt)

  return (
    <div className={tables.panel}>
      <div className={tables.panelHead}>
        <span>
          {describeChallengeWindow(challenge)}
          {buildText(challenge.courseVersionId)}
          {!challenge.isPublic && ' · hidden'}
        </span>
        <div className={admin.buttons}>
          {status !== 'final' && (
            <Button size="sm" onClick={onEdit}>
              Edit
            </Button>
          )}
          {status === 'draft' && (
            <>
              <Button
                size="sm"
                variant="primary"
                disabled={publish.isPending}
                onClick={() => publish.mutate()}
              >
                {publish.isPending ? 'Publishing…' : 'Publish'}
              </Button>
              <Button
                size="sm"
                variant="danger"
                disabled={remove.isPending}
                onClick={() => remove.mutate()}
              >
                Delete
              </Button>
            </>
          )}
          {status !== 'draft' && !isNeverClosing(closesAt) && (
            <Button
              size="sm"
              disabled={finalize.isPending || isTooEarly}
              title={
                isTooEarly
                  ? 'Runs can still be submitted until six hours after the close'
                  : undefined
              }
              onClick={() => finalize.mutate()}
            >
              {status === 'final' ? 'Re-finalize' : 'Finalize'}
            </Button>
          )}
        </div>
      </div>
      {publish.isPending && (
        <p role="status" className={admin.muted}>
          {publishingHint}
        </p>
      )}
      <ol className={styles.brief} aria-label="Stations">
        {challenge.stations.map((station, index) => (
          <li key={station.stationNumber ?? index}>
            {station.stationNumber ?? index + 1}. {describeStationBrief(station)}
          </li>
        ))}
      </ol>
      <form
        className={styles.copy}
        onSubmit={event => {
          event.preventDefault()
          copy.mutate(copyWeek)
        }}
      >
        <Field label="Copy for the week starting (Monday, UTC)">
          <FormInput
            type="date"
            value={copyWeek}
            onChange={event => setCopyWeek(event.target.value)}
          />
        </Field>
        <Button type="submit" disabled={copy.isPending}>
          Copy as draft
        </Button>
      </form>
      <FailureLine of={[publish, remove, finalize, copy]} />
      {status !== 'draft' && (
        <>
          <ChallengeStandingsPanel challengeId={id} />
          <RecentRunsPanel challengeId={id} />
        </>
      )}
    </div>
  )
}
