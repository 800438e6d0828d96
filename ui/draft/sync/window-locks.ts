/** What the windows of one browser agree on. A lock goes with the window that holds it. */

/** Resolves to the function that releases the lock, or to null if another window keeps it that long. */
export const holdLock = (name: string, withinMs: number) =>
  new Promise<(() => void) | null>(resolve => {
    const options = withinMs > 0 ? { signal: AbortSignal.timeout(withinMs) } : { ifAvailable: true }
    navigator.locks
      .request(name, options, lock =>
        lock ? new Promise<void>(release => resolve(release)) : resolve(null),
      )
      .catch(() => resolve(null))
  })

/** Only one window works at a time. Work that begins during other work of the same window joins it. */
export type Turns = <Reply>(work: () => Promise<Reply>) => Promise<Reply>

/** The work goes on after that: the other window may be waiting for a silent server. */
const patienceMs = 60_000

export function turnsOf(name: string): Turns {
  let underWay = 0
  let held = Promise.resolve<(() => void) | null>(null)
  return async work => {
    if (underWay++ === 0) held = holdLock(name, patienceMs)
    const release = await held
    try {
      return await work()
    } finally {
      if (--underWay === 0) release?.()
    }
  }
}
