import { useState } from 'react'
import type { ChallengeBoard, ChallengeBoardRow } from '../../../server/types/challenges'
import { useAuth } from '../../frame/auth-provider'
import { classNames } from '../../kit/class-names'
import { Pager } from '../../kit/pager'
import { Table } from '../../kit/table'
import { formatFeetInches } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useChallengeBoard } from './challenge-queries'
import { formatStationScores, leaderboardPageSize } from './challenge-texts'

type ChallengeLeaderboardProps = { challengeId: string; stationCount: number }

export function ChallengeLeaderboard({ challengeId, stationCount }: ChallengeLeaderboardProps) {
  const { authState } = useAuth()
  const [offset, setOffset] = useState(0)
  const { data } = useChallengeBoard(challengeId, offset)
  if (!data) return <p className={shared.note}>Loading…</p>
  if (data.total === 0) return <p className={shared.note}>No runs on the board yet.</p>
  return (
    <>
      <Table aria-label="Leaderboard">
        <thead>
          <tr>
            <th>Pos</th>
            <th>Player</th>
            <th data-number>Score</th>
            {stationCount > 1 && <th data-number>Stations</th>}
            {data.final && <th data-number>Points</th>}
          </tr>
        </thead>
        <tbody>
          {rowsOf(data).map(row => (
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
              {data.final && <td data-number>{row.points ?? '—'}</td>}
            </tr>
          ))}
        </tbody>
      </Table>
      <Pager
        offset={offset}
        pageSize={leaderboardPageSize}
        total={data.total}
        onOffset={setOffset}
      />
    </>
  )
}

/** The viewer's own line is there on every page. */
function rowsOf({ entries, viewerEntry }: ChallengeBoard): ChallengeBoardRow[] {
  const isListed = entries.some(({ userId }) => userId === viewerEntry?.userId)
  return viewerEntry && !isListed ? [...entries, viewerEntry] : entries
}
