/** A release date is a calendar day, whatever time and zone it was sent with. */
export const releaseDay = (received: string): string => received.slice(0, 10)

const longDate = { month: 'long', day: 'numeric', year: 'numeric' } as const
// Made once: years of notes write thousands of days.
const longDay = new Intl.DateTimeFormat('en-US', { ...longDate, timeZone: 'UTC' })

export function formatReleaseDate(received: string): string {
  const startsWithDay = /^\d{4}-\d{2}-\d{2}([T ]|$)/.test(received)
  const date = new Date(startsWithDay ? releaseDay(received) : received)
  if (Number.isNaN(date.getTime())) return received
  return startsWithDay ? longDay.format(date) : date.toLocaleDateString('en-US', longDate)
}
