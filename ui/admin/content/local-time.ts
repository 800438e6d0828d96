/** The text of a local date-time field and the moment it stands for. */

const minuteMs = 60_000

export const toIsoOrNull = (local: string): string | null =>
  local ? new Date(local).toISOString() : null

export function toLocalInputValue(stored: string | null | undefined): string {
  const moment = new Date(stored ?? '')
  if (Number.isNaN(moment.getTime())) return ''
  const wall = new Date(moment.getTime() - moment.getTimezoneOffset() * minuteMs)
  return wall.toISOString().slice(0, 16)
}

/**
 * A field nobody touched sends its stored moment, cut to the minute. Its text would
 * not do: when the clocks go back, two moments an hour apart read the same.
 */
export function scheduleToSend(local: string, stored: string | null | undefined): string | null {
  if (!local || !stored || local !== toLocalInputValue(stored)) return toIsoOrNull(local)
  return new Date(Math.floor(Date.parse(stored) / minuteMs) * minuteMs).toISOString()
}
