// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { lastKnownPosition, locateUser } from './user-position'

afterEach(() => void vi.useRealTimers())

test('a position service that never answers is given up after 8 seconds', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition() {} } })
  const position = locateUser()
  await vi.advanceTimersByTimeAsync(8000)
  expect(await position).toBeNull()
})

test('a remembered position serves for 30 days', () => {
  const at = (day: string) => ({ lastKnownLat: 0, lastKnownLon: 7, lastKnownAt: day })
  const now = Date.parse('2026-05-31')
  expect(lastKnownPosition(at('2026-05-02'), now)).toEqual({ lat: 0, lon: 7 })
  expect(lastKnownPosition(at('2026-04-30'), now)).toBeNull()
  expect(lastKnownPosition({ lastKnownLat: 0, lastKnownLon: 7 }, now)).toBeNull()
})
