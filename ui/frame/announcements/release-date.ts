export function releaseDate(received: string): string {
  // A plain calendar date would be read as UTC midnight: the day before, west of Greenwich.
  const isPlainDate = /^\d{4}-\d{2}-\d{2}$/.test(received)
  const date = new Date(isPlainDate ? `${received}T00:00:00` : received)
  if (Number.isNaN(date.getTime())) return received
  return date.toLocaleDateString('en-US', { month: 'long', day: 'numeric', year: 'numeric' })
}
