/** Reads a number whose decimal sign may be a comma: "2,5" is 2.5. */
export function parseLocaleNumber(text: string): number {
  return Number(text.replace(',', '.'))
}
