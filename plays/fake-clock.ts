/**
 * Gives a play its own clock and random numbers: played again, it goes the same way, and nobody waits for it.
 */
import crypto from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { seededRandom } from '../course/geometry/seeded-random'

const began = Date.parse('2030-06-01T10:00Z')
const mostMs = 24 * 3_600_000

type Timer = { at: number; run(): void; everyMs?: number }

/**
 * Does the work while nothing else runs. Whenever all of it waits, time goes on to the next timer. With the same
 * `chance`, new things get the same names each time.
 */
export async function withFakeClock<Result>(
  work: () => Promise<Result>,
  chance = 1,
): Promise<Result> {
  const { setTimeout, clearTimeout, setInterval, clearInterval, setImmediate, localStorage } =
    globalThis
  const [now, random, { randomUUID }] = [Date.now, Math.random, crypto]
  const timers = new Map<number, Timer>()
  let time = began
  let count = 0

  const start = (run: () => void, ms = 0, everyMs?: number) => {
    timers.set(++count, { at: time + ms, run, everyMs })
    return count
  }
  const stop = (id: number) => void timers.delete(id)
  Object.assign(globalThis, {
    setTimeout: (run: () => void, ms?: number) => start(run, ms),
    setInterval: (run: () => void, ms?: number) => start(run, ms, ms),
    clearTimeout: stop,
    clearInterval: stop,
    localStorage: ownStorage(),
  })
  // No two things happen at one moment.
  Date.now = () => ++time
  Math.random = seededRandom(chance)
  setRandomId(ownId)

  function passTime() {
    const [next] = [...timers].sort(([, a], [, b]) => a.at - b.at)
    if (!next || time > began + mostMs) throw new Error('Everything waits, and for nothing')
    const [id, timer] = next
    time = Math.max(time, timer.at)
    if (timer.everyMs) timers.set(id, { ...timer, at: time + timer.everyMs })
    else timers.delete(id)
    timer.run()
  }

  try {
    let isDone = false
    const note = () => void (isDone = true)
    const result = work()
    result.then(note, note)
    for (;;) {
      // By then, all is over that follows from what has happened so far.
      await new Promise(resolve => setImmediate(resolve))
      if (isDone) return await result
      passTime()
    }
  } finally {
    Object.assign(globalThis, {
      setTimeout,
      clearTimeout,
      setInterval,
      clearInterval,
      localStorage,
    })
    Date.now = now
    Math.random = random
    setRandomId(randomUUID)
  }
}

function setRandomId(randomUUID: typeof crypto.randomUUID) {
  crypto.randomUUID = globalThis.crypto.randomUUID = randomUUID
  syncBuiltinESMExports()
}

function ownStorage() {
  const texts = new Map<string, string>()
  return {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
  }
}

function ownId() {
  const digits = (length: number) =>
    Array.from({ length }, () => Math.floor(Math.random() * 16).toString(16)).join('')
  return `${digits(8)}-${digits(4)}-4${digits(3)}-8${digits(3)}-${digits(12)}` as const
}
