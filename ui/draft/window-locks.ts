/** What the windows of one browser agree on. A lock goes with the window that holds it. */

/** Resolves to what releases the lock, or to null when another window has kept it all that time. */
export const holdLock = (name: string, withinMs: number) =>
  new Promise<(() => void) | null>(resolve => {
    const options = withinMs > 0 ? { signal: AbortSignal.timeout(withinMs) } : { ifAvailable: true }
    navigator.locks
      .request(name, options, lock =>
        lock ? new Promise<void>(release => resolve(release)) : resolve(null),
      )
      .catch(() => resolve(null))
  })

/** Does the work while no other window does any. What is done within other work of this one joins it. */
export type Turns = <Reply>(work: () => Promise<Reply>) => Promise<Reply>

/** Another window may wait for a server that says nothing. */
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
