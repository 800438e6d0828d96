/** Long waits for what the server builds of a course: its hole layout and its game package. */
import { holeLayoutAddress, runtimePackageAddress } from '../../../server/directory'
import type { RuntimePackage } from '../../../server/types/directory'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { backoffDelay } from './backoff'
import { buildEventsUrl } from './build-events'
import { createBuildWaiter } from './build-waiter'
import { authedFetch } from './request'

/**
 * Gives the milliseconds until the next poll. `attempt` counts from 0, and the seconds are what
 * the server asked for, or null if it named none.
 */
type Delay = (attempt: number, retryAfterSeconds: number | null) => number

type HoleLayoutOptions = {
  back?: string | null
  signal?: AbortSignal
  timeoutMs?: number
  delay?: Delay
}

export async function getHoleLayout(
  directoryId: string,
  { back, signal, timeoutMs = 300_000, delay = backoffDelay }: HoleLayoutOptions = {},
): Promise<DirectoryHoleLayout> {
  const address = holeLayoutAddress(directoryId, back)
  const deadline = Date.now() + timeoutMs
  // Subscribed before the first request, so that a build announced while a request is under way is
  // remembered and shortens the next wait.
  const waiter = createBuildWaiter(buildEventsUrl([directoryId, back]))
  try {
    for (let attempt = 0; ; attempt++) {
      const { body, retryAfterSeconds } = await authedFetch<
        DirectoryHoleLayout | { tracing: unknown; retryAfterSeconds?: number }
      >(address, { signal })
      // The mere presence of `tracing` marks an unfinished layout, whatever its value.
      if (!('tracing' in body)) return body
      // Looked at only after a reply, so at least one request is made even with a timeout of 0. A
      // wait is not trimmed to the deadline and may run past it.
      if (Date.now() >= deadline) {
        throw new Error('The hole layout is still being traced. Try again in a minute.')
      }
      // The header goes before the field in the body. `??` lets a 0 through, where `||` would drop
      // it.
      await waiter.wait(delay(attempt, retryAfterSeconds ?? body.retryAfterSeconds ?? null), signal)
    }
  } finally {
    // Runs on success, failure and cancellation alike; otherwise the listener would keep the
    // shared stream open.
    waiter.close()
  }
}

export async function getRuntimePackage(
  directoryId: string,
  back?: string | null,
  { signal }: { signal?: AbortSignal } = {},
): Promise<RuntimePackage> {
  const reply = await authedFetch<Partial<RuntimePackage>>(
    runtimePackageAddress(directoryId, back),
    { signal },
  )
  const retryAfterSeconds = reply.retryAfterSeconds ?? reply.body.retryAfterSeconds ?? null
  // Written after the spread, so that the merged value, a number or null, replaces whatever the
  // body held.
  return { ...reply.body, retryAfterSeconds }
}

type RuntimePackageOptions = {
  signal?: AbortSignal
  timeoutMs?: number
  /**
   * Called before each wait with the time since the start, but not after the poll that gives up.
   */
  onWait?: (waitedMs: number, retryAfterSeconds: number | null) => void
  delay?: Delay
}

export async function waitForRuntimePackage(
  directoryId: string,
  back?: string | null,
  { signal, timeoutMs = 900_000, onWait, delay = backoffDelay }: RuntimePackageOptions = {},
): Promise<RuntimePackage> {
  const start = Date.now()
  const waiter = createBuildWaiter(buildEventsUrl([directoryId, back]))
  try {
    for (let attempt = 0; ; attempt++) {
      const state = await getRuntimePackage(directoryId, back, { signal })
      // Anything but 'building' ends the wait, including a reply without a reason, so the caller
      // still has to look at `reason`.
      if (state.reason !== 'building') return state
      const waitedMs = Date.now() - start
      if (waitedMs > timeoutMs) {
        // Rounded down: 119 seconds read as 1 minute.
        const minutes = Math.floor(waitedMs / 60_000)
        throw new Error(
          `The server has been building this course's package for ${minutes} minutes. Try again later.`,
        )
      }
      onWait?.(waitedMs, state.retryAfterSeconds)
      await waiter.wait(delay(attempt, state.retryAfterSeconds), signal)
    }
  } finally {
    waiter.close()
  }
}
