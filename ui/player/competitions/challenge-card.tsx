import { useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { Challenge } from '../../../server/types/challenges'
import { challengesApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { failureText } from '../../frame/failure-text'
import { useGameStatus } from '../../frame/game-status/game-status-provider'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { drawableSign } from '../../kit/drawable-sign'
import { challengeTypeLabel } from '../../play/game-settings/game-settings'
import shared from '../shared/player.module.css'
import { ChallengeLeaderboard } from './challenge-board'
import { challengesKey } from './challenge-queries'
import {
  challengeScoringHelp,
  describeRunConditions,
  describeStation,
  formatTimeLeft,
  lastRunText,
  viewerText,
} from './challenge-texts'
import styles from './competitions.module.css'
import { launchWhenBegun } from './launch-when-begun'
import { StartButton } from './start-button'

type ChallengeCardProps = {
  challenge: Challenge
  /** In milliseconds. */
  now: number
}

export function ChallengeCard({ challenge, now }: ChallengeCardProps) {
  const { isAuthenticated } = useAuth()
  const [isBoardOpen, openBoard] = useState(false)
  const starting = useStartRun(challenge)
  const { icon, name, type, courseName, description, closesAt, players, stations, viewer } =
    challenge
  const lastRun = viewer && lastRunText(viewer)
  return (
    <article className={shared.panel}>
      <header className={styles.head}>
        <div>
          <h3 className={shared.row}>
            {[drawableSign(icon), name].filter(Boolean).join(' ')}
            <Badge>{challengeTypeLabel(type)}</Badge>
          </h3>
          <p className={styles.subline}>{courseName ?? '—'}</p>
          {description && <p className={shared.note}>{description}</p>}
        </div>
        <div className={styles.right}>
          {closesAt && <p className={styles.name}>{formatTimeLeft(closesAt, now)}</p>}
          <p className={styles.subline}>{describeRunConditions(challenge)}</p>
          <p className={styles.subline}>{countNoun(players, 'player')}</p>
        </div>
      </header>
      <ol className={styles.stations}>
        {stations.map((station, index) => {
          const number = station.stationNumber ?? index + 1
          return <li key={number}>{`${number}. ${describeStation(station)}`}</li>
        })}
      </ol>
      <p className={shared.subtle}>{challengeScoringHelp[type]}</p>
      <footer className={shared.between}>
        <p className={shared.number}>{viewer && viewerText(viewer)}</p>
        <div className={shared.row}>
          {isAuthenticated && <PlayButton starting={starting} hasPlayed={!!viewer?.runs} />}
          <Button
            size="sm"
            variant="quiet"
            aria-expanded={isBoardOpen}
            onClick={() => openBoard(!isBoardOpen)}
          >
            {isBoardOpen ? 'Hide leaderboard' : 'Leaderboard'}
          </Button>
        </div>
      </footer>
      {lastRun && <p className={shared.note}>{lastRun}</p>}
      {starting.isError && (
        <p role="alert" className={shared.danger}>
          {failureText(starting.error, 'The run could not be started.')}
        </p>
      )}
      {isBoardOpen && (
        <ChallengeLeaderboard challengeId={challenge.id} stationCount={stations.length} />
      )}
    </article>
  )
}

function useStartRun({ id, courseKind }: Challenge) {
  const { launch } = useGameStatus()
  return useWrite({
    mutationKey: [...challengesKey, 'start', id],
    write: () =>
      launchWhenBegun(challengesApi.startRun(id), ({ runId, courseId }) => {
        // The game has its practice facilities built in.
        const course = courseKind === 'directory' ? { directoryCourseId: courseId } : {}
        return launch({ challengeRunId: runId, ...course })
      }),
    stale: [challengesKey],
  })
}

type PlayButtonProps = { starting: ReturnType<typeof useStartRun>; hasPlayed: boolean }

const PlayButton = ({ starting, hasPlayed }: PlayButtonProps) => (
  <StartButton disabled={starting.isPending} onClick={() => starting.mutate()}>
    {starting.isPending ? 'Starting…' : hasPlayed ? 'Play again' : 'Play'}
  </StartButton>
)
