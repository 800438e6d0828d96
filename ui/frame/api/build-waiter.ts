import { type StreamFactory, subscribeBuildEvents } from './build-events'
import { cancellableSleep } from './cancellable-sleep'

/** No wait is cut shorter, so that a burst of events does not become a burst of requests. */
const shortestWaitMs = 1000

/** Waits between polls, cut short when the server announces a build. */
export function createBuildWaiter(url: string, openStream?: StreamFactory) {
  let isWakePending = false
  let cutShort: (() => void) | null = null

  const close = subscribeBuildEvents(
    url,
    () => {
      if (cutShort) cutShort()
      else isWakePending = true
    },
    openStream,
  )

  async function wait(ms: number, signal?: AbortSignal): Promise<void> {
    const start = Date.now()
    const restOfMinimum = () => Math.max(0, Math.min(ms, shortestWaitMs) - (Date.now() - start))

    if (isWakePending) {
      isWakePending = false
      return cancellableSleep(restOfMinimum(), signal)
    }

    const inner = new AbortController()
    const stop = () => inner.abort(signal?.reason)
    if (signal?.aborted) stop()
    signal?.addEventListener('abort', stop, { once: true })
    let isWoken = false
    cutShort = () => {
      isWoken = true
      inner.abort()
    }
    try {
      await cancellableSleep(ms, inner.signal)
    } catch (error) {
      if (!isWoken || signal?.aborted) throw error
    } finally {
      cutShort = null
      isWakePending = false
      signal?.removeEventListener('abort', stop)
    }
    // Events from here on count for the next wait.
    if (isWoken) await cancellableSleep(restOfMinimum(), signal)
  }

  return { wait, close }
}
