/*
 * Proposes the next calendar year as a new season.
 */
import type { SeasonRecord } from '../../../server/types/tournaments'

export function newSeason(now = new Date()): SeasonRecord {
  // Counted in UTC: any moment in 2030 gives 2031.
  const year = now.getUTCFullYear() + 1
  return { year, name: `${year} Season`, startsOn: `${year}-01-01`, endsOn: `${year}-12-31` }
}
