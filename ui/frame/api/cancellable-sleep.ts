/**
 * Resolves after the given time, or rejects as soon as the signal aborts; whichever comes first
 * removes the other, so neither timer nor listener is left behind.
 */
export function cancellableSleep(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(cancellationError(signal))
      return
    }
    const stop = () => {
      clearTimeout(timer)
      reject(cancellationError(signal))
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal?.addEventListener('abort', stop, { once: true })
  })
}

/**
 * A reason that is not an `Error` is replaced by one named 'AbortError'.
 */
function cancellationError(signal?: AbortSignal): Error {
  if (signal?.reason instanceof Error) return signal.reason
  const error = new Error('The wait was cancelled')
  error.name = 'AbortError'
  return error
}
