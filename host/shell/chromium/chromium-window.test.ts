import { expect, test, vi } from 'vitest'
import { ChromiumWindow, type WindowSetup } from './chromium-window'

test('the bridge’s key stays out of what the browser says about a lost connection', () => {
  const window = new ChromiumWindow({} as WindowSetup)
  const told: unknown[] = []
  window.on('console', (...message) => told.push(message))
  const address = 'ws://127.0.0.1:4000/bridge?key=secret'
  window.receive({
    method: 'Log.entryAdded',
    params: {
      entry: { level: 'error', text: `WebSocket connection to '${address}' failed`, url: address },
    },
  })
  expect(told).toHaveLength(1)
  expect(JSON.stringify(told)).toContain('127.0.0.1:4000')
  expect(JSON.stringify(told)).not.toContain('secret')
})

test.each([
  { windowState: 'minimized', restored: 1 },
  { windowState: 'maximized', restored: 0 },
])('a $windowState window that is asked for', async ({ windowState, restored }) => {
  const asked: string[] = []
  const pipe = {
    async send(method: string) {
      asked.push(method)
      return { windowId: 1, bounds: { windowState } }
    },
  }
  await new ChromiumWindow({ pipe } as unknown as WindowSetup).focus()
  expect(asked.filter(method => method === 'Browser.setWindowBounds')).toHaveLength(restored)
  expect(asked).toContain('Page.bringToFront')
})

test.each([
  { last: [800, 400], screen: [0, 0, 1920, 1040], opens: [480, 140, 1440, 900] },
  { last: [10, 10], screen: [0, 0, 1536, 816], opens: [10, 0, 1440, 816] },
  { last: [-400, 50], screen: [-1920, 25, 1920, 1055], opens: [-1440, 50, 1440, 900] },
])('a window opens on the screen: $opens', async ({ last, screen, opens }) => {
  const [left, top] = last
  const bounds = { left, top, width: 1440, height: 900, windowState: 'normal' }
  const answers: Record<string, unknown> = {
    'Page.getFrameTree': { frameTree: { frame: { id: 'main' } } },
    'Browser.getWindowForTarget': { windowId: 1, bounds },
    'Runtime.evaluate': { result: { value: screen } },
  }
  const send = vi.fn(async (method: string, _params: unknown) => answers[method] ?? {})
  const setup = { pipe: { send }, options: {}, requestHeaders: [], responseHeaders: [] }
  await new ChromiumWindow(setup as unknown as WindowSetup).load()
  const [, params] = send.mock.calls.find(([method]) => method === 'Browser.setWindowBounds')!
  expect(Object.values((params as { bounds: object }).bounds)).toEqual(opens)
})
