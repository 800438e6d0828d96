// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

type Batch = {
  session?: object
  sessionEnd?: object
  events?: { target?: string }[]
  lines?: { message: string }[]
}

const fetchMock = vi.fn<typeof fetch>()
let visibility = 'visible'
/**
 * Copied before beforeEach silences warn and error, so that afterEach can put the methods back.
 */
const nativeConsole = { ...console }

// The fake clock must stand before startWebTelemetry calls setInterval, or advancing it would
// never reach a flush. The modules are reset so that the import starts with fresh module state.
// Advancing by 0 ms lets the first post settle.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  vi.stubGlobal('fetch', fetchMock)
  fetchMock.mockReset().mockImplementation(async () => new Response(null, { status: 204 }))
  Object.defineProperty(document, 'visibilityState', { get: () => visibility, configurable: true })
  console.warn = console.error = () => {}
  history.replaceState(null, '', '/app/play')
  const { startWebTelemetry } = await import('./web-telemetry')
  startWebTelemetry()
  await vi.advanceTimersByTimeAsync(0)
})
afterEach(() => {
  // Nothing takes the pagehide listener off the window, so this last flush sets isOver and keeps
  // the tracker silent during later tests.
  window.dispatchEvent(new Event('pagehide'))
  vi.useRealTimers()
  Object.assign(console, nativeConsole)
})

/** What was sent since the last look, in order. */
function sent() {
  const calls = fetchMock.mock.calls.map(([address, init]) => ({
    to: String(address).split('/').at(-1),
    keepalive: init?.keepalive,
    bytes: new TextEncoder().encode(String(init?.body)).length,
    ...(JSON.parse(String(init?.body)) as Batch),
  }))
  fetchMock.mockClear()
  return calls
}
const minute = () => vi.advanceTimersByTimeAsync(60_000)
const routes = (batch?: Batch) => batch?.events?.map(event => event.target)

test('an unsent batch comes again, a refused one does not', async () => {
  const [first] = sent()
  expect(first).toMatchObject({ to: 'batch', session: { app: 'web' } })
  expect(routes(first)).toEqual(['/app/play'])

  // A 503 makes post return false, and flush puts the event back in front: the next batch has the
  // round before the stats.
  fetchMock.mockResolvedValueOnce(new Response(null, { status: 503 }))
  history.pushState(null, '', '/app/rounds/1')
  history.pushState(null, '', '/app/rounds/2')
  await minute()
  expect(routes(sent()[0])).toEqual(['/app/rounds/:id'])

  // A 400 counts as delivered, so nothing is put back. The flush after it has no events and omits
  // the key, hence undefined rather than an empty list.
  fetchMock.mockResolvedValueOnce(new Response(null, { status: 400 }))
  history.pushState(null, '', '/app/stats')
  await minute()
  const [again] = sent()
  expect(routes(again)).toEqual(['/app/rounds/:id', '/app/stats'])
  expect(again!.session).toBeUndefined()

  await minute()
  expect(routes(sent()[0])).toBeUndefined()
})

test('a hidden page is silent until it ends, and then for good', async () => {
  sent()
  visibility = 'hidden'
  await minute()
  expect(sent()).toEqual([])
  window.dispatchEvent(new Event('pagehide'))
  expect(sent()).toMatchObject([
    { to: 'batch', keepalive: true, sessionEnd: { endReason: 'quit' } },
  ])
  // With the page visible the interval calls flush again, so only isOver can keep it quiet. Later
  // tests need this value too, as beforeEach does not reset it.
  visibility = 'visible'
  await minute()
  window.dispatchEvent(new Event('pagehide'))
  expect(sent()).toEqual([])
})

test('console lines are counted when they repeat', async () => {
  // It has no toString, and its cycle makes JSON.stringify throw, so both usual ways to text fail.
  const circular: Record<string, unknown> = Object.create(null)
  circular.self = circular
  for (const value of ['a', 'a', 'a', 'b', 'a']) console.error('failed', value)
  expect(() => console.warn(circular)).not.toThrow()
  sent()
  await minute()
  const [logs, batch] = sent()
  expect(logs!.lines!.map(line => line.message)).toEqual([
    'failed a (×3)',
    'failed b',
    'failed a',
    '[object Object]',
  ])
  expect(batch!.to).toBe('batch')
})

test('what is sent at the end fits the 64 KiB a browser lets outlive the page', async () => {
  // Each ü takes 2 bytes in UTF-8, so a line has over 7,980 and at most 8 fit into 63 * 1024 =
  // 64,512, even before the events take their share.
  for (let line = 0; line < 50; line++) console.error(`${line} ${'ü'.repeat(3990)}`)
  for (let page = 0; page < 100; page++) {
    history.pushState(null, '', `/app/page-${page}`)
    await Promise.resolve()
  }
  sent()
  window.dispatchEvent(new Event('pagehide'))
  const [logs, batch] = sent()
  expect(batch).toMatchObject({ to: 'batch', sessionEnd: {} })
  expect(batch!.events).toHaveLength(100)
  expect(logs!.lines!.length).toBeGreaterThan(3)
  expect(logs!.bytes + batch!.bytes).toBeLessThanOrEqual(64 * 1024)
})

test('a long backlog of events does not cost the end of the session', async () => {
  // From page 100 on, the repeated part is 6 * 30 = 180 characters, so those 400 addresses alone
  // pass 72,000 bytes and the list has to be cut.
  for (let page = 0; page < 500; page++) {
    history.pushState(null, '', `/app/${`${page}-x/`.repeat(30)}`)
    await Promise.resolve()
  }
  sent()
  window.dispatchEvent(new Event('pagehide'))
  const [batch] = sent()
  expect(batch).toMatchObject({ sessionEnd: {} })
  expect(batch!.events!.length).toBeGreaterThan(100)
  expect(batch!.bytes).toBeLessThanOrEqual(64 * 1024)
})
