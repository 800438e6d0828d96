/**
 * Turns decimal hours into a twelve-hour clock text, rounding to whole minutes before wrapping
 * them into one day.
 */
const dayMinutes = 24 * 60

/** 13.5 reads "1:30 PM". */
export function formatTimeOfDay(hours?: number | null): string {
  if (hours === null || hours === undefined || !Number.isFinite(hours)) return '--'
  // The remainder of a negative number is negative: -1 hours gives -60, and adding a day makes
  // 1380, which is 11:00 PM.
  const minutes = ((Math.round(hours * 60) % dayMinutes) + dayMinutes) % dayMinutes
  const hour = Math.floor(minutes / 60)
  const shownMinutes = String(minutes % 60).padStart(2, '0')
  return `${hour % 12 || 12}:${shownMinutes} ${hour < 12 ? 'AM' : 'PM'}`
}
