import { expect, test } from 'vitest'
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
