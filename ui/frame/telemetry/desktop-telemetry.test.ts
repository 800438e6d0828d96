// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { Bridge } from '../../../bridge/operations'
import { saveSession } from '../session'
import { startDesktopTelemetry } from './desktop-telemetry'

test('the host learns each page once, and keeps the current login', async () => {
  vi.useFakeTimers()
  const telemetryTrack = vi.fn(async () => {})
  // Rejects at every call, to show that a failing host doesn't disturb the page.
  const telemetrySetAuth = vi.fn(async () => {
    throw new Error('the host is closing')
  })
  history.replaceState(null, '', '/#/app/rounds/1')
  startDesktopTelemetry({ telemetryTrack, telemetrySetAuth } as unknown as Bridge)
  // Also folds to `/app/rounds/:id`, so no second page view is sent.
  history.pushState(null, '', '/#/app/rounds/2')
  // Route changes are reported in a microtask; it has to run before the address changes again.
  await Promise.resolve()
  history.pushState(null, '', '/app/stats')
  await Promise.resolve()
  // Whichever input comes first removes both listeners, so the `pointerdown` after it goes
  // unreported.
  window.dispatchEvent(new Event('keydown'))
  window.dispatchEvent(new Event('pointerdown'))
  expect(telemetryTrack.mock.calls).toEqual([
    [{ name: 'page.view', target: '/app/rounds/:id' }],
    [{ name: 'page.view', target: '/app/stats' }],
    [{ name: 'ui.firstInput', value: expect.any(Number) }],
  ])

  expect(telemetrySetAuth).toHaveBeenLastCalledWith(null)
  saveSession({
    user: { id: 'a', email: '', displayName: '', role: '' },
    tokens: { accessToken: 'new-token' },
  })
  // Saving a session tells the host nothing by itself; the next one-minute refresh does.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(telemetrySetAuth).toHaveBeenLastCalledWith('new-token')
  vi.useRealTimers()
})
