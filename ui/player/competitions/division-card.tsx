import { useState } from 'react'
import type { GameLaunchOptions } from '../../../bridge/types/game'
import type { EventDivision, TournamentEvent } from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { failureText } from '../../frame/failure-text'
import { useGameStatus } from '../../frame/game-status/game-status-provider'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { isFigure } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './competitions.module.css'
import { launchWhenBegun } from './launch-when-begun'
import { StartButton } from './start-button'
import { DivisionLeaderboard } from './tournament-leaderboard'
import { tournamentsKey } from './tournament-queries'
import { divisionTeeText, entryRoundText, isOut } from './tournament-texts'

type DivisionCardProps = { event: TournamentEvent; division: EventDivision }

export function DivisionCard({ event, division }: DivisionCardProps) {
  const { isAuthenticated } = useAuth()
  const [isBoardOpen, openBoard] = useState(false)
  const playing = usePlayDivision(division)
  const { name, minIndex, entry, eventDivisionId } = division
  return (
    <article className={styles.division}>
      <div className={shared.between}>
        <div>
          <p>
            <span className={styles.name}>{name}</span>{' '}
            <span className={styles.subline}>
              {divisionTeeText(event, division)}
              {isFigure(minIndex) ? ` · handicap ${minIndex}+` : ' · open to all'}
            </span>
          </p>
          {entry && (
            <p className={styles.subline}>
              {entry.rounds.length === 0
                ? 'Registered — no rounds yet.'
                : entry.rounds.map(entryRoundText).join(' · ')}
            </p>
          )}
        </div>
        <div className={shared.row}>
          {isAuthenticated && (
            <DivisionAction event={event} division={division} playing={playing} />
          )}
          <Button
            size="sm"
            variant="quiet"
            aria-expanded={isBoardOpen}
            onClick={() => openBoard(!isBoardOpen)}
          >
            {isBoardOpen ? 'Hide leaderboard' : 'Leaderboard'}
          </Button>
        </div>
      </div>
      {playing.isError && (
        <p role="alert" className={shared.danger}>
          {failureText(playing.error, 'That did not work.')}
        </p>
      )}
      {isBoardOpen && (
        <DivisionLeaderboard eventDivisionId={eventDivisionId} branch={event.branch} />
      )}
    </article>
  )
}

/** Registers the player, or starts the next round of their entry. */
function usePlayDivision({ eventDivisionId }: EventDivision) {
  const { launch } = useGameStatus()
  return useWrite({
    mutationKey: [...tournamentsKey, 'start', eventDivisionId],
    write: async (entry: EventDivision['entry'] | null) => {
      if (!entry) return tournamentsApi.enter(eventDivisionId)
      await launchWhenBegun(
        startNextRound(eventDivisionId, entry),
        ({ roundId, directoryCourseId }) =>
          launch({ directoryCourseId, tournamentRoundId: roundId }),
      )
    },
    stale: [tournamentsKey],
  })
}

/** Where another machine has begun it, the server would begin one more, and nobody could resume the first. */
async function startNextRound(
  divisionId: string,
  { entryId, rounds }: NonNullable<EventDivision['entry']>,
) {
  const { events } = await tournamentsApi.current()
  const divisions = events.flatMap(event => event.divisions)
  const now = divisions.find(({ eventDivisionId }) => eventDivisionId === divisionId)?.entry
  if (now && now.rounds.length > rounds.length) {
    throw new Error(`Round ${rounds.length + 1} was already started on another machine.`)
  }
  return tournamentsApi.startRound(entryId)
}

function DivisionAction({
  event,
  division: { entry, eligibility, minIndex },
  playing,
}: DivisionCardProps & { playing: ReturnType<typeof usePlayDivision> }) {
  const { launch } = useGameStatus()
  const resuming = useSingleMutation({
    mutationFn: (round: GameLaunchOptions) => launch(round),
  })

  if (!entry) {
    if (eligibility.eligible) {
      return (
        <Button
          size="sm"
          variant="primary"
          disabled={playing.isPending}
          onClick={() => playing.mutate(null)}
        >
          Register
        </Button>
      )
    }
    return (
      <span className={styles.subline}>
        {eligibility.reason === 'no_tournament_handicap'
          ? 'Needs a tournament handicap'
          : isFigure(minIndex)
            ? `Tournament handicap ${minIndex}+ only`
            : 'Not open to this account'}
      </span>
    )
  }
  if (entry.status === 'complete') return <span className={shared.success}>All rounds in</span>
  if (isOut(entry.status)) {
    return <span className={shared.danger}>{humanizeValue(entry.status)}</span>
  }

  const last = entry.rounds.at(-1)
  if (last && !last.verdict) {
    const own = event.rounds.find(({ roundNumber }) => roundNumber === last.roundNumber)
    return (
      <StartButton
        title="Round in progress or waiting to sync. Opens it in the game to finish."
        disabled={resuming.isPending}
        onClick={() =>
          resuming.mutate({
            directoryCourseId: own?.directoryCourseId ?? event.directoryCourseId,
            tournamentRoundId: last.roundId ?? undefined,
          })
        }
      >
        {`Resume round ${last.roundNumber}`}
      </StartButton>
    )
  }
  return (
    <StartButton disabled={playing.isPending} onClick={() => playing.mutate(entry)}>
      {`Start round ${entry.rounds.length + 1}`}
    </StartButton>
  )
}
