import { useState } from 'react'
import type { ChallengeBoard, ChallengeBoardRow } from '../../../server/types/challenges'
import { useAuth } from '../../frame/auth-provider'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { formatFeetInches } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useChallengeBoard } from './challenge-queries'
import { formatStationScores, leaderboardPageSize } from './challenge-texts'
import { LeaderboardPages } from './leaderboard-pages'

type ChallengeLeaderboardProps = { challengeId: string; stationCount: number }

export function ChallengeLeaderboard({ challengeId, stationCount }: ChallengeLeaderboardProps) {
  const { authState } = useAuth()
  const [offset, setOffset] = useState(0)
  return (
    <LeaderboardPages
      read={useChallengeBoard(challengeId, offset)}
      offset={offset}
      pageSize={leaderboardPageSize}
      onOffset={setOffset}
      none="No runs on the board yet."
    >
      {board => (
        <Table aria-label="Leaderboard">
          <thead>
            <tr>
              <th>Pos</th>
              <th>Player</th>
              <th data-number>Score</th>
              {stationCount > 1 && <th data-number>Stations</th>}
              {board.final && <th data-number>Points</th>}
            </tr>
          </thead>
          <tbody>
            {rowsOf(board).map(row => (
              <tr
                key={row.runId}
                className={classNames(row.userId === authState?.user.id && shared.isViewer)}
              >
                <td className={shared.number}>{`${row.tied ? 'T' : ''}${row.rank}`}</td>
                <td>{row.displayName}</td>
                <td data-number>{formatFeetInches(row.score)}</td>
                {stationCount > 1 && (
                  <td data-number className={shared.muted}>
                    {formatStationScores(row.stations)}
                  </td>
                )}
                {board.final && <td data-number>{row.points ?? '—'}</td>}
              </tr>
            ))}
          </tbody>
        </Table>
      )}
    </LeaderboardPages>
  )
}

/** The viewer's own line is there on every page. */
function rowsOf({ entries, viewerEntry }: ChallengeBoard): ChallengeBoardRow[] {
  const isListed = entries.some(({ userId }) => userId === viewerEntry?.userId)
  return viewerEntry && !isListed ? [...entries, viewerEntry] : entries
}
