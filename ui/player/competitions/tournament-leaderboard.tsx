import { useState } from 'react'
import type {
  Leaderboard,
  LeaderboardEntry,
  TournamentBranch,
} from '../../../server/types/tournaments'
import { useAuth } from '../../frame/auth-provider'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import shared from '../shared/player.module.css'
import { LeaderboardPages } from './leaderboard-pages'
import { ToPar } from './to-par'
import { TournamentPlayerCard } from './tournament-player-card'
import { tournamentLeaderboardPageSize, useDivisionLeaderboard } from './tournament-queries'
import { positionText } from './tournament-texts'

type DivisionLeaderboardProps = { eventDivisionId: string; branch: TournamentBranch }

export function DivisionLeaderboard({ eventDivisionId, branch }: DivisionLeaderboardProps) {
  const [offset, setOffset] = useState(0)
  const [opened, open] = useState<LeaderboardEntry | null>(null)
  return (
    <LeaderboardPages
      read={useDivisionLeaderboard(eventDivisionId, offset)}
      offset={offset}
      pageSize={tournamentLeaderboardPageSize}
      onOffset={setOffset}
      none="No entries yet."
    >
      {board => (
        <>
          <Board board={board} onOpen={open} />
          {opened && (
            <TournamentPlayerCard
              entry={opened}
              card={board.card}
              roundCards={board.roundCards}
              roundCount={board.roundCount}
              branch={branch}
              onClose={() => open(null)}
            />
          )}
        </>
      )}
    </LeaderboardPages>
  )
}

/** The viewer's own line is there on every page. */
export function boardRows({ entries, viewerEntry }: Leaderboard): LeaderboardEntry[] {
  const isListed = entries.some(({ entryId }) => entryId === viewerEntry?.entryId)
  return viewerEntry && !isListed ? [...entries, viewerEntry] : entries
}

type BoardProps = { board: Leaderboard; onOpen: (entry: LeaderboardEntry) => void }

function Board({ board, onOpen }: BoardProps) {
  const { authState } = useAuth()
  const { roundCount, final: isFinal } = board
  const roundNumbers = Array.from({ length: roundCount }, (_, index) => index + 1)
  return (
    <Table aria-label="Leaderboard">
      <thead>
        <tr>
          <th>Pos</th>
          <th>Player</th>
          <th data-number>To par</th>
          {roundNumbers.map(number => (
            <th key={number} data-number>
              R{number}
            </th>
          ))}
          <th data-number>{isFinal ? 'Points' : 'Thru'}</th>
        </tr>
      </thead>
      <tbody>
        {boardRows(board).map(entry => (
          <tr
            key={entry.entryId}
            tabIndex={0}
            title={`Show ${entry.displayName}'s card`}
            className={classNames(
              shared.pressable,
              entry.userId === authState?.user.id && shared.isViewer,
            )}
            onClick={() => onOpen(entry)}
            onKeyDown={event => {
              if (event.key !== 'Enter' && event.key !== ' ') return
              // Space would scroll the page as well.
              event.preventDefault()
              onOpen(entry)
            }}
          >
            <td className={shared.number}>{positionText(entry)}</td>
            <td>{entry.displayName}</td>
            <td data-number>
              <ToPar entry={entry} />
            </td>
            {roundNumbers.map(number => (
              <td key={number} data-number>
                {roundCell(entry, number)}
              </td>
            ))}
            <td data-number>
              {isFinal ? (entry.points ?? '—') : `${entry.roundsCompleted}/${roundCount}`}
            </td>
          </tr>
        ))}
      </tbody>
    </Table>
  )
}

function roundCell({ rounds }: LeaderboardEntry, number: number) {
  const round = rounds.find(({ roundNumber }) => roundNumber === number)
  if (!round) return null
  return round.verdict === 'verified' ? round.strokes : '…'
}
