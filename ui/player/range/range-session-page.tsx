import { useCallback, useMemo, useState } from 'react'
import { Link, useParams } from 'react-router'
import type { RoundDetail, RoundShot } from '../../../server/types/rounds'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { useSameRecord } from '../../frame/use-same-record'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { readLocalClipDrawing, readLocalClipTrack, roundClipProvider } from '../clips/shot-clips'
import { type ClipSources, useRoundClips } from '../clips/use-round-clips'
import { clubLabelText } from '../shared/bag'
import { usesImperial } from '../shared/figures'
import { LeaveDeletedRound } from '../shared/leave-deleted-round'
import { LiveBadge } from '../shared/live-badge'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { useDeleteRound, useRound, useSwingsByShot } from '../shared/round-queries'
import { ClubLegendChip } from './club-legend-chip'
import { RangeClubGroup } from './range-club-group'
import { groupRangeShotsByClub, isRangeShot, unknownClub } from './range-clubs'
import { RangeSessionMap } from './range-session-map'

export const RangeSessionRoute = () => (
  <RangeSessionPage
    clipProvider={roundClipProvider}
    readLocalTrack={readLocalClipTrack}
    readLocalDrawing={readLocalClipDrawing}
  />
)

export function RangeSessionPage(clipSources: ClipSources) {
  const { sessionId = '' } = useParams()
  const [deletedId, setDeletedId] = useState<string>()
  return sessionId && sessionId === deletedId ? (
    <LeaveDeletedRound roundId={sessionId} />
  ) : (
    <LoadedSession
      key={sessionId}
      sessionId={sessionId}
      clipSources={clipSources}
      onDeleted={setDeletedId}
    />
  )
}

type LoadedSessionProps = {
  sessionId: string
  clipSources: ClipSources
  onDeleted: (sessionId: string) => void
}

function LoadedSession({ sessionId, ...rest }: LoadedSessionProps) {
  const read = useRound(sessionId)
  const { data } = read
  if (data?.round?.isPractice || data?.round?.isPracticeFacility) {
    return <SessionScreen detail={data} {...rest} />
  }
  return (
    <Page>
      {data?.round ? (
        <p className={shared.row}>
          This round isn't a practice session.
          <Link to={`/app/rounds/${data.round.id}`}>Open round details →</Link>
        </p>
      ) : (
        <ReadState
          read={read}
          loading="Loading session..."
          failed="This session couldn't be loaded."
          missing={
            <p className={shared.row}>
              Session not found.
              <Link to="/app/stats">← Back to Stats</Link>
            </p>
          }
        />
      )}
    </Page>
  )
}

function SessionScreen({
  detail,
  clipSources,
  onDeleted,
}: Omit<LoadedSessionProps, 'sessionId'> & { detail: RoundDetail }) {
  const { round } = detail
  const labels = useBagLabels()
  const shots = useMemo(() => round.shots.filter(isRangeShot), [round.shots])
  const groups = useMemo(() => groupRangeShotsByClub(round.shots), [round.shots])
  const swingByShot = useSwingsByShot(round.id, detail)
  const clipTitle = useCallback(
    ({ clubUsed, shotNumber }: RoundShot, view: string) =>
      `${clubLabelText(clubUsed || unknownClub, labels)} · Shot ${shotNumber} · ${view}`,
    [labels],
  )
  const { clipsByShot, showClips, onPlayClip, player } = useRoundClips(
    detail,
    shots,
    clipSources,
    clipTitle,
  )
  const inches = usesImperial(round.unitOfMeasure)
  const shotSwing = useSameRecord({ clipsByShot, showClips, onPlayClip, swingByShot, inches })
  const [pickedClub, pickClub] = useState<string | null>(null)

  return (
    <Page>
      <div className={shared.section}>
        <div className={shared.between}>
          <Link to="/app/stats">Back to Stats</Link>
          <DeleteSession sessionId={round.id} onDeleted={onDeleted} />
        </div>
        <header>
          <h1>{`${round.courseName || 'Driving Range'} · Practice Session`}</h1>
          <p className={shared.row}>
            <span className={shared.note}>{new Date(round.startedAt).toLocaleString()}</span>
            {!round.completedAt && <LiveBadge />}
          </p>
        </header>
        <p className={shared.facts}>
          <span>
            Shots: <strong>{shots.length}</strong>
          </span>
          <span>
            Clubs: <strong>{groups.length}</strong>
          </span>
        </p>
      </div>
      <section className={shared.section}>
        <div className={shared.between}>
          <h2>Session Map</h2>
          {pickedClub !== null && (
            <Button size="sm" onClick={() => pickClub(null)}>
              Show all clubs
            </Button>
          )}
        </div>
        <div className={shared.panel}>
          {groups.length > 0 && (
            <div className={shared.row}>
              {groups.map(({ clubCode, shots: own }) => (
                <ClubLegendChip
                  key={clubCode}
                  clubCode={clubCode}
                  shotCount={own.length}
                  active={clubCode === pickedClub}
                  onClick={() => pickClub(clubCode === pickedClub ? null : clubCode)}
                  labels={labels}
                />
              ))}
            </div>
          )}
          <RangeSessionMap shots={shots} highlightClub={pickedClub} />
        </div>
      </section>
      <section className={shared.section}>
        <h2>By Club</h2>
        {groups.length === 0 && (
          <p className={shared.note}>No non-putt shots recorded for this session.</p>
        )}
        {groups.map(group => (
          <RangeClubGroup
            key={group.clubCode}
            group={group}
            roundId={round.id}
            shotSwing={shotSwing}
          />
        ))}
      </section>
      {player}
    </Page>
  )
}

type DeleteSessionProps = { sessionId: string; onDeleted: (sessionId: string) => void }

function DeleteSession({ sessionId, onDeleted }: DeleteSessionProps) {
  const [isAsking, ask] = useState(false)
  const deletion = useDeleteRound(onDeleted)
  return (
    <>
      <Button disabled={deletion.isPending} onClick={() => ask(true)}>
        Delete Session
      </Button>
      <ConfirmDialog
        open={isAsking}
        title="Delete this session?"
        confirmLabel="Delete Session"
        destructive
        busy={deletion.isPending}
        onConfirm={() => deletion.mutate(sessionId)}
        onCancel={() => ask(false)}
      >
        This permanently deletes the practice session and all its shots. This can't be undone.
      </ConfirmDialog>
    </>
  )
}
