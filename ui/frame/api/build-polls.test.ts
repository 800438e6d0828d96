// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveSession } from '../session'
import { buildEventsUrl, subscribeBuildEvents } from './build-events'
import { getHoleLayout, waitForRuntimePackage } from './build-polls'
import { createBuildWaiter } from './build-waiter'

/** An event stream that the test speaks through. */
class FakeStream {
  /**
   * Holds the streams in the order they were opened. It is static because the code under test
   * creates the streams itself, and the tests can reach them only through the class.
   */
  static opened: FakeStream[] = []
  closed = false
  #listeners = new Map<string, () => void>()

  constructor(readonly url: string) {
    FakeStream.opened.push(this)
  }
  addEventListener(name: string, listener: () => void) {
    // One listener per name is enough: `open` registers a single 'build' and a single 'ready' on
    // each stream and fans out to its own listeners.
    this.#listeners.set(name, listener)
  }
  say(name: 'build' | 'ready') {
    this.#listeners.get(name)?.()
  }
  close() {
    this.closed = true
  }
}

const openStream = (url: string) => new FakeStream(url)
const fetchMock = vi.fn<typeof fetch>()

beforeEach(() => {
  vi.useFakeTimers()
  // A fresh array, so that `opened[0]` is the first stream of the current test.
  FakeStream.opened = []
  // The polls pass no factory, so `subscribeBuildEvents` looks up the global `EventSource` at each
  // call and finds this class.
  vi.stubGlobal('EventSource', FakeStream)
  vi.stubGlobal('fetch', fetchMock)
  fetchMock.mockReset()
  // Without a session `authedFetch` throws before it reaches `fetch`.
  saveSession({
    user: { id: 'a', email: '', displayName: '', role: '' },
    tokens: { accessToken: 't' },
  })
})
afterEach(() => vi.useRealTimers())

/** How long a wait takes; `during` runs once it has begun. */
async function duration(wait: Promise<unknown>, during = async () => {}) {
  const start = Date.now()
  let end = Number.NaN
  // The end is noted when the wait resolves, so the full minute that the clock is moved below does
  // not count.
  const ended = wait.then(() => (end = Date.now()))
  await during()
  // Longer than the longest wait measured here, 16 seconds.
  await vi.advanceTimersByTimeAsync(60_000)
  await ended
  return end - start
}

test('listeners of the same courses share a stream until the last one leaves', () => {
  // Null and the empty string drop out. The space is encoded, while the comma between the ids
  // stays plain.
  const url = buildEventsUrl(['a b', null, '', 'c'])
  expect(url).toBe('/api/directory/builds/events?courses=a%20b,c')
  const heard: string[] = []
  const leave = subscribeBuildEvents(url, () => heard.push('one'), openStream)
  const leaveToo = subscribeBuildEvents(url, () => heard.push('two'), openStream)
  const [stream] = FakeStream.opened
  expect(FakeStream.opened).toHaveLength(1)

  // The first 'ready' only marks the connection as made. The second means a reconnection, so it
  // wakes both listeners just as 'build' does.
  stream!.say('ready')
  expect(heard).toEqual([])
  stream!.say('ready')
  stream!.say('build')
  expect(heard).toEqual(['one', 'two', 'one', 'two'])

  leave()
  // Leaving twice must not count for the other listener: the second call finds its wrapper gone
  // and one listener left, so the stream stays open.
  leave()
  expect(stream!.closed).toBe(false)
  leaveToo()
  expect(stream!.closed).toBe(true)
  // The last one to leave also removed the entry, so the same address now opens a second stream.
  subscribeBuildEvents(url, () => {}, openStream)()
  expect(FakeStream.opened).toHaveLength(2)
})

test('an event cuts a wait short, but never below the minimum', async () => {
  const waiter = createBuildWaiter('/events', openStream)
  const stream = FakeStream.opened[0]!
  const eventAfter = (ms: number) => async () => {
    await vi.advanceTimersByTimeAsync(ms)
    stream.say('build')
  }
  expect(await duration(waiter.wait(16_000))).toBe(16_000)
  // The event at 200 ms ends the long sleep, and the remaining 800 ms of the one-second minimum
  // are slept after it. At 2000 ms nothing of the minimum is left.
  expect(await duration(waiter.wait(16_000), eventAfter(200))).toBe(1000)
  expect(await duration(waiter.wait(16_000), eventAfter(2000))).toBe(2000)
  // The minimum is never longer than the wait itself: min(500, 1000) leaves 400 ms to sleep after
  // the event.
  expect(await duration(waiter.wait(500), eventAfter(100))).toBe(500)

  // Nobody is waiting, so the event is remembered. The next wait uses it up and lasts the minimum;
  // the one after that runs in full.
  stream.say('build')
  expect(await duration(waiter.wait(16_000))).toBe(1000)
  expect(await duration(waiter.wait(16_000))).toBe(16_000)
  waiter.close()
})

test('a second event during the minimum shortens the next wait', async () => {
  const waiter = createBuildWaiter('/events', openStream)
  const stream = FakeStream.opened[0]!
  const wait = waiter.wait(16_000)
  stream.say('build')
  await vi.advanceTimersByTimeAsync(500)
  // The first event has already ended the long sleep, so this one arrives during the rest of the
  // minimum and is kept for the next wait.
  stream.say('build')
  await vi.advanceTimersByTimeAsync(500)
  await wait
  expect(await duration(waiter.wait(16_000))).toBe(1000)
  waiter.close()
})

test('the hole layout is asked for until it is traced', async () => {
  fetchMock
    .mockResolvedValueOnce(Response.json({ tracing: true, retryAfterSeconds: 7 }))
    .mockResolvedValueOnce(Response.json({ holes: [] }))
  // The reply has no Retry-After header, so the 7 in the body is what reaches `delay`, with
  // attempt 0.
  const delay = vi.fn(() => 3000)
  expect(await duration(getHoleLayout('a', { back: 'b', delay }))).toBe(3000)
  expect(delay.mock.calls).toEqual([[0, 7]])
  expect(fetchMock.mock.lastCall![0]).toBe('/api/directory/a/hole-layout?back=b')
  expect(FakeStream.opened[0]!.closed).toBe(true)

  // With no time allowed the deadline has passed by the first reply, so it throws without waiting.
  fetchMock.mockResolvedValueOnce(Response.json({ tracing: true }))
  await expect(getHoleLayout('a', { timeoutMs: 0 })).rejects.toThrow('still being traced')
})

test('the game package is awaited, given up in time, and cancelled at once', async () => {
  // Builds a new reply for each call, because a response body can be read only once.
  fetchMock.mockImplementation(async () =>
    Response.json({ reason: 'building' }, { headers: { 'Retry-After': '60' } }),
  )
  const onWait = vi.fn()
  const delay = () => 60_000
  const late = waitForRuntimePackage('a', null, { timeoutMs: 100_000, onWait, delay })
  // The expectation is attached before the clock moves, so that the rejection never goes
  // unhandled. Polls run at 0, 60 and 120 seconds; only the last is past the limit of 100, which
  // makes 2 minutes.
  const failure = expect(late).rejects.toThrow("this course's package for 2 minutes")
  await vi.advanceTimersByTimeAsync(120_000)
  await failure
  // The third poll throws before `onWait`, so two calls remain.
  expect(onWait.mock.calls).toEqual([
    [0, 60],
    [60_000, 60],
  ])

  const cancel = new AbortController()
  const stopped = waitForRuntimePackage('a', null, { signal: cancel.signal })
  const cancelled = expect(stopped).rejects.toMatchObject({ name: 'AbortError' })
  // Gives the first reply time to arrive before the abort.
  await vi.advanceTimersByTimeAsync(10)
  cancel.abort()
  await cancelled
  expect(FakeStream.opened.every(stream => stream.closed)).toBe(true)
})
