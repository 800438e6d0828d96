import { useState } from 'react'
import type { AdminChallenge } from '../../../server/types/challenges'
import { challengesApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { preventDoubleSubmit } from '../../kit/second-click'
import { TextField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import { buildText } from '../competitions/competition-texts'
import tables from '../competitions/competitions.module.css'
import { LifecycleHead, useLifecycle } from '../competitions/lifecycle'
import { nextMondayUtc, utcWeekWindow } from '../competitions/weeks'
import { FailureLine } from '../shared/failure-line'
import { latestOf } from '../shared/latest-of'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { staleAfterChallengeChange as stale, useAdminChallenges } from './challenge-queries'
import { describeChallengeWindow, describeStationBrief, isNeverClosing } from './challenge-texts'
import styles from './challenges.module.css'
import { ChallengeStandingsPanel, RecentRunsPanel } from './results-panels'

type Props = { challenge: AdminChallenge; onEdit: () => void }

export function ChallengeRowPanel({ challenge, onEdit }: Props) {
  const { id, status, closesAt } = challenge
  const [copyWeek, setCopyWeek] = useState(() => nextMondayUtc())
  const life = useLifecycle({
    of: ['Challenge', id],
    status,
    closesAt,
    stale,
    readStatus: async () =>
      latestOf((await challengesApi.adminList()).challenges, challenge).status,
    publish: () => challengesApi.adminPublish(id),
    remove: () => challengesApi.adminDelete(id),
    finalize: again => challengesApi.adminFinalize(id, again),
  })
  const challenges = useAdminChallenges()
  const copy = useWrite({
    mutationKey: ['challenges', 'copy', id],
    toast: ['Challenge', 'copied'],
    write: async (week: string) => challengesApi.adminDuplicate(id, utcWeekWindow(week)),
    findMade: week =>
      refetchAndFindNew(
        challenges,
        data => data.challenges,
        ({ name, opensAt }) => name === challenge.name && opensAt.startsWith(week),
      ),
    stale,
    onFresh: () => showToast('Challenge copied', 'success', { onlyOnce: true }),
  })

  return (
    <div className={tables.panel}>
      <LifecycleHead
        of={life}
        summary={
          <>
            {describeChallengeWindow(challenge)}
            {buildText(challenge.courseVersionId)}
            {!challenge.isPublic && ' · hidden'}
          </>
        }
        tooEarly="Runs can still be submitted until six hours after the close"
        isEndless={isNeverClosing(closesAt)}
      >
        {status !== 'final' && (
          <Button size="sm" onClick={onEdit}>
            Edit
          </Button>
        )}
      </LifecycleHead>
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
        <TextField
          label="Copy for the week starting (Monday, UTC)"
          type="date"
          value={copyWeek}
          onChange={setCopyWeek}
        />
        <Button type="submit" disabled={copy.isPending} onClick={preventDoubleSubmit}>
          Copy as draft
        </Button>
      </form>
      <FailureLine of={[life.publish, life.remove, life.finalize, copy]} />
      {status !== 'draft' && (
        <>
          <ChallengeStandingsPanel challengeId={id} />
          <RecentRunsPanel challengeId={id} />
        </>
      )}
    </div>
  )
}
