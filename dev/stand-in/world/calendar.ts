/** The world's days count back from today, so that what is under way stays so. */
const dayMs = 86_400_000
const today = Math.floor(Date.now() / dayMs) * dayMs

/** ISO text of a moment so many days from today's first hour, in world time. */
export const onDay = (days: number, hour = 0, minute = 0) =>
  new Date(today + days * dayMs + (hour * 60 + minute) * 60_000).toISOString()

export const daysAgo = (days: number, hour = 12, minute = 0) => onDay(-days, hour, minute)

export const dateOnly = (moment: string) => moment.slice(0, 10)
