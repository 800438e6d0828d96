import type { LauncherSettings } from '../../bridge/types/settings'
import { getBridge } from './bridge'

export type Position = { lat: number; lon: number }

const longestWaitMs = 8000
const oldestCachedMs = 3_600_000
const oldestRememberedMs = 30 * 24 * 3_600_000

/** Where the browser believes the player is, or null when it cannot or may not say. */
export function locateUser(): Promise<Position | null> {
  return new Promise(resolve => {
    if (!navigator.geolocation) return resolve(null)
    // The service's own limit only starts once the player has given permission.
    const timer = setTimeout(() => resolve(null), longestWaitMs)
    const settle = (position: Position | null) => {
      clearTimeout(timer)
      resolve(position)
    }
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => settle({ lat: coords.latitude, lon: coords.longitude }),
      () => settle(null),
      { timeout: longestWaitMs, maximumAge: oldestCachedMs },
    )
  })
}

export async function rememberLastKnownPosition({ lat, lon }: Position): Promise<void> {
  const lastKnownAt = new Date().toISOString()
  await getBridge()
    ?.setSettings({ lastKnownLat: lat, lastKnownLon: lon, lastKnownAt })
    .catch(() => {})
}

export function lastKnownPosition(
  { lastKnownLat: lat, lastKnownLon: lon, lastKnownAt }: Partial<LauncherSettings>,
  now = Date.now(),
): Position | null {
  const age = now - Date.parse(lastKnownAt ?? '')
  if (typeof lat !== 'number' || typeof lon !== 'number' || !(age < oldestRememberedMs)) return null
  return { lat, lon }
}
