import type { TelemetryInsights } from '../../../server/types/telemetry'

export type ActiveDay = TelemetryInsights['daily'][number]

const dayMs = 86_400_000

/** One entry a day up to today (UTC); a day the server left out had no use. */
export function dailySeries(
  daily: readonly ActiveDay[],
  days: number,
  now = Date.now(),
): ActiveDay[] {
  const known = new Map(daily.map(entry => [entry.day, entry]))
  return Array.from({ length: days }, (_, index) => {
    const day = new Date(now - (days - 1 - index) * dayMs).toISOString().slice(0, 10)
    return known.get(day) ?? { day, installs: 0, signedIn: 0, sessions: 0 }
  })
}
