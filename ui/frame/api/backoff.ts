/** Waits between tries, shared by the long polls and the refetching reads. */

export type BackoffOptions = { firstMs?: number; maxMs?: number }

const longestServerWaitMs = 120_000

/** Milliseconds until the next try; attempt 0 is the wait before the second one. */
export function backoffDelay(
  attempt: number,
  retryAfterSeconds: number | null = null,
  random: () => number = Math.random,
  { firstMs = 2000, maxMs = 30_000 }: BackoffOptions = {},
): number {
  const exponential = Math.min(maxMs, firstMs * 2 ** Math.min(16, Math.max(0, attempt)))
  const fromServer =
    retryAfterSeconds !== null && retryAfterSeconds > 0
      ? Math.min(longestServerWaitMs, retryAfterSeconds * 1000)
      : 0
  const jitter = 1 + 0.2 * (2 * random() - 1)
  return Math.round(Math.max(exponential, fromServer) * jitter)
}

/** Seconds that a `Retry-After` header asks for: a number or an HTTP date. */
export function parseRetryAfter(header: string | null | undefined, now = Date.now()) {
  if (!header) return null
  const seconds = Number(header)
  if (!Number.isNaN(seconds)) return seconds >= 0 ? seconds : null
  const date = Date.parse(header)
  return Number.isNaN(date) ? null : Math.max(0, Math.round((date - now) / 1000))
}

type CachedRead<Data> = { state: { data: Data | undefined; dataUpdateCount: number } }

/**
 * A refetch interval that grows with each reply while `isPending` holds, and
 * starts again from the first delay when it comes to hold anew.
 */
export function backoffRefetchInterval<Data>(
  isPending: (data: Data | undefined) => boolean,
  options: BackoffOptions = {},
) {
  const marks = new WeakMap<object, { since: number; count: number; delay: number }>()

  return (read: CachedRead<Data>): number | false => {
    if (!isPending(read.state.data)) {
      marks.delete(read)
      return false
    }
    const count = read.state.dataUpdateCount
    const mark = marks.get(read)
    // The cache asks again at every render and restarts its timer when the answer
    // changed, so one reply keeps one delay in spite of the jitter.
    if (mark?.count === count) return mark.delay
    const since = mark?.since ?? count
    const delay = backoffDelay(count - since, null, Math.random, options)
    marks.set(read, { since, count, delay })
    return delay
  }
}
