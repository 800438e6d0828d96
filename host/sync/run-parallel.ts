/**
 * Runs an operation over all items, a fixed number at once. The first failure fires the signal
 * that every operation receives, keeps further items from starting, and is thrown once the
 * running ones have ended.
 */
export async function runParallel<T>(
  items: readonly T[],
  width: number,
  signal: AbortSignal,
  operation: (item: T, signal: AbortSignal) => Promise<void>,
): Promise<void> {
  const pool = new AbortController()
  const cancel = () => pool.abort(signal.reason)
  if (signal.aborted) cancel()
  signal.addEventListener('abort', cancel)

  let next = 0
  let failure: { error: unknown } | undefined
  const work = async () => {
    while (next < items.length && !failure) {
      const item = items[next++] as T
      try {
        await operation(item, pool.signal)
      } catch (error) {
        failure ??= { error }
        pool.abort(error)
      }
    }
  }
  const workers = Math.max(1, Math.min(width, items.length))
  await Promise.all(Array.from({ length: workers }, work))
  signal.removeEventListener('abort', cancel)
  if (failure) throw failure.error
}
