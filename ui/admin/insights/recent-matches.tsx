import { Link } from 'react-router'
import type { InsightMatch } from '../../../server/types/telemetry'
import { EmptyWindowNote, Muted } from './insight-widgets'
import styles from './insights.module.css'
import { matchFacts, playerName, playerProgress } from './match-texts'

export function RecentMatches({ matches }: { matches: readonly InsightMatch[] }) {
  if (matches.length === 0) return <EmptyWindowNote />
  return (
    <ul className={styles.matches}>
      {matches.map(match => (
        <li key={match.matchId} className={styles.match}>
          <p>
            <strong>{match.courseName ?? 'Unknown course'}</strong>{' '}
            <Muted>
              {new Date(match.startedAt).toLocaleString()} · {matchFacts(match)} ·{' '}
              <Link to={`/app/admin/logs?matchId=${encodeURIComponent(match.matchId)}&hours=168`}>
                Logs
              </Link>
            </Muted>
          </p>
          <ul className={styles.players}>
            {match.players.map(player => (
              <li key={player.roundId}>
                {playerName(player)} {player.isHost && <Muted>host machine </Muted>}
                <Muted>{playerProgress(player)}</Muted>
              </li>
            ))}
          </ul>
        </li>
      ))}
    </ul>
  )
}
