export const countNoun = (count: number, singular: string, plural = `${singular}s`) =>
  `${count} ${count === 1 ? singular : plural}`

export const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** What a value was and is, as far as each is known. */
export function fromToText({ from, to }: { from?: string | null; to?: string | null }): string {
  return (to ?? null) === null ? '' : (from ?? null) === null ? to! : `${from} → ${to}`
}
