/** Reads a number whose decimal sign may be a comma: "2,5" is 2.5. */
export function parseLocaleNumber(text: string): number {
  return Number(text.replace(',', '.'))
}

/** "5,280" may be 5280 as well as 5.28; "0,125" can't. */
export const mayMeanThousands = (text: string) => /[1-9]\d*,\d{3}/.test(text)

/** NaN where thousands may be meant. */
export const parseCertainNumber = (text: string): number =>
  mayMeanThousands(text) ? Number.NaN : parseLocaleNumber(text)
