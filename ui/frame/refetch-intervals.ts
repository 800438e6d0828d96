import { isUnreachable } from './failure-text'

const restMs = 15_000

/**
 * A refetch interval for reads that fail silently and have no button to try again: after a short loss
 * of connection, a course must still get its trees. Each retry makes the read pending again, so use
 * `isFetched` to tell whether a page still has to wait.
 */
export const unreadRefetchInterval = ({
  state,
}: {
  state: { error: Error | null; data?: unknown }
}) => (state.error && state.data === undefined && isWorthRetrying(state.error) ? restMs : false)

/** Whether a retry may help. What a server refuses stays refused, except for "too many requests". */
export function isWorthRetrying(error: unknown): boolean {
  const { status } = error as { status?: number }
  return status === undefined || status >= 500 || status === 429
}

/** The default of all reads. Only those of the server: others may be costly, and fail again. */
export const serverRefetchInterval: typeof unreadRefetchInterval = query =>
  isServerAway(query.state.error) && unreadRefetchInterval(query)

function isServerAway(error: Error | null): boolean {
  const hasStatus = error !== null && 'status' in error
  return hasStatus || isUnreachable(error)
}
