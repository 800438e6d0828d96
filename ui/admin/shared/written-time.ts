/** A time as its writer sent it, when that is none: formatters throw, and would take the page along. */
export const writtenTime = (format: Intl.DateTimeFormat, time: string): string =>
  Number.isNaN(Date.parse(time)) ? time : format.format(new Date(time))
