import { isUnreachable } from './failure-text'

const restMs = 15_000

/**
 * A refetch interval for reads whose failure nobody is told of, and which no button repeats: the
 * course of somebody whose connection was gone for a moment must not stay without its trees.
 * Each time the read is pending once more, so ask `isFetched` whether a page still has to wait.
 */
export const untilRead = ({ state }: { state: { error: Error | null; data?: unknown } }) =>
  state.error && state.data === undefined && isPassing(state.error) ? restMs : false

/** What a server refuses once it refuses again; only "too many requests" ends by itself. */
export function isPassing(error: unknown): boolean {
  const { status } = error as { status?: number }
  return status === undefined || status >= 500 || status === 429
}

/** What every read does by itself. Others than the server's may be costly, and fail again. */
export const untilServerAnswers: typeof untilRead = query =>
  isServerAway(query.state.error) && untilRead(query)

function isServerAway(error: Error | null): boolean {
  const hasStatus = error !== null && 'status' in error
  return hasStatus || isUnreachable(error)
}
