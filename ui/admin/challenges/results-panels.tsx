import { challengesApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Table } from '../../kit/table'
import { formatStationScores } from '../../player/competitions/challenge-texts'
import { formatFeetInches, isFigure } from '../../player/shared/figures'
import tables from '../competitions/competitions.module.css'
import { ReasonAction, useReason } from '../competitions/reason-action'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import {
  staleAfterChallengeChange as stale,
  useChallengeBoard,
  useRecentRuns,
} from './challenge-queries'
import { reasonText } from './challenge-texts'
import styles from './challenges.module.css'

export function ChallengeStandingsPanel({ challengeId }: { challengeId: string }) {
  const read = useChallengeBoard(challengeId)
  const board = read.data
  const asked = useReason()
  const reject = useWrite({
    write: ({ runId, reason }: { runId: string; reason: string }) =>
      challengesApi.adminRejectRun(runId, reason),
    stale,
  })
  if (!board) return <ReadState read={read} failed="The leaderboard couldn't be loaded." />

  return (
    <section>
      <h4>
        {board.final ? 'Final standings' : 'Leaderboard'}{' '}
        <span className={admin.muted}>· {board.total} players</span>
      </h4>
      {board.entries.length === 0 ? (
        <p className={admin.muted}>No verified runs yet.</p>
      ) : (
        <Table className={tables.results}>
          <tbody>
            {board.entries.map(row => (
              <tr key={row.runId}>
                <td data-number className={tables.place}>
                  {row.tied && 'T'}
                  {row.rank}
                </td>
                <th scope="row">{row.displayName}</th>
                <td data-number>{formatFeetInches(row.score)}</td>
                <td data-number className={admin.muted}>
                  {formatStationScores(row.stations)}
                </td>
                <td data-number>{isFigure(row.points) && `${row.points} pts`}</td>
                <td className={tables.action}>
                  <ReasonAction
                    label="Reject"
                    row={row.runId}
                    asked={asked}
                    isBusy={reject.isPending && reject.variables.runId === row.runId}
                    onConfirm={reason => reject.mutate({ runId: row.runId, reason })}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </Table>
      )}
      <FailureLine of={[reject]} />
    </section>
  )
}

export function RecentRunsPanel({ challengeId }: { challengeId: string }) {
  const read = useRecentRuns(challengeId)
  const runs = read.data?.runs
  const reinstate = useWrite({
    write: (runId: string) => challengesApi.adminReinstateRun(runId),
    stale,
  })
  if (!runs) {
    return <ReadState read={read} loading={null} failed="The recent runs couldn't be loaded." />
  }
  if (runs.length === 0) return null

  return (
    <section>
      <h4>Recent runs</h4>
      <Table className={tables.results}>
        <tbody>
          {runs.map(run => (
            <tr key={run.runId}>
              <td className={admin.nowrap}>
                {run.submittedAt ? new Date(run.submittedAt).toLocaleString() : '—'}
              </td>
              <th scope="row">{run.displayName}</th>
              <td data-number>{formatFeetInches(run.score)}</td>
              <td className={styles.verdict} data-verdict={run.verdict ?? 'pending'}>
                {run.verdict ?? 'pending'}
                {!run.roundId && ' (older game)'}
              </td>
              <td className={styles.why} title={run.detail ?? undefined}>
                {reasonText(run)}
              </td>
              <td className={tables.action}>
                {run.verdict === 'rejected' && (
                  <Button
                    size="sm"
                    disabled={reinstate.isPending}
                    onClick={() => reinstate.mutate(run.runId)}
                  >
                    Reinstate
                  </Button>
                )}
              </td>
            </tr>
          ))}
        </tbody>
      </Table>
      <FailureLine of={[reinstate]} />
    </section>
  )
}
