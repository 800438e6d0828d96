/** A release date is a calendar day, whatever time and zone it was sent with. */
export const releaseDay = (received: string): string => received.slice(0, 10)

export function formatReleaseDate(received: string): string {
  const startsWithDay = /^\d{4}-\d{2}-\d{2}([T ]|$)/.test(received)
  const date = new Date(startsWithDay ? `${releaseDay(received)}T00:00:00` : received)
  if (Number.isNaN(date.getTime())) return received
  return date.toLocaleDateString('en-US', { month: 'long', day: 'numeric', year: 'numeric' })
}
