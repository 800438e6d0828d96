/** Formats a time. Any other text is shown as it was sent: a formatter would throw, and the page with it. */
export const writtenTime = (format: Intl.DateTimeFormat, time: string): string =>
  Number.isNaN(Date.parse(time)) ? time : format.format(new Date(time))
