/** The weeks of events and challenges: Monday to Sunday, UTC. Days are written YYYY-MM-DD. */

import { writtenTime } from '../shared/written-time'

const dayMs = 86_400_000
const secondMs = 1000

const dayOf = (ms: number) => new Date(ms).toISOString().slice(0, 10)

/** An emptied date field says so to the writer, before anything is sent. */
export function startOfDayUtc(day: string): number {
  const start = Date.parse(`${day}T00:00:00.000Z`)
  if (Number.isNaN(start)) throw new Error('Pick a date.')
  return start
}

const lastSecondOf = (day: string, days: number) =>
  new Date(startOfDayUtc(day) + days * dayMs - secondMs).toISOString()

export const endOfDayUtc = (day: string): string => lastSecondOf(day, 1)

/** For a date field: it offers every seventh day, and this is a Monday. */
export const mondaysOnly = { min: '2001-01-01', step: 7 }

/** The first Monday after today. */
export function nextMondayUtc(now = Date.now()): string {
  const daysSinceMonday = (new Date(now).getUTCDay() + 6) % 7
  return dayOf(now + (7 - daysSinceMonday) * dayMs)
}

export const utcWeekWindow = (day: string): { opensAt: string; closesAt: string } => ({
  opensAt: new Date(startOfDayUtc(day)).toISOString(),
  closesAt: lastSecondOf(day, 7),
})

// Made once: years of weeks write thousands of days.
const shortDay = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  timeZone: 'UTC',
})

/** "Jan 12", as the tables of weeks write it. */
export const shortDayUtc = (time: string): string => writtenTime(shortDay, time)

const graceMs = 6 * 3_600_000

/** Rounds and runs under way at the close may still be finished. */
export const isGraceOver = (closesAt: string, now: number): boolean =>
  now - Date.parse(closesAt) > graceMs
