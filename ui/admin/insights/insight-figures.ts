/** How the insights write their figures. */

const formats = new Map<number, Intl.NumberFormat>()

function formatOf(digits: number) {
  const known = formats.get(digits)
  if (known) return known
  const format = new Intl.NumberFormat(undefined, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
  formats.set(digits, format)
  return format
}

type Figure = number | null | undefined

export const formatCount = (value: Figure, digits = 0): string =>
  typeof value === 'number' && !Number.isNaN(value) ? formatOf(digits).format(value) : '—'

export const formatShare = (part: number, whole: number): string =>
  whole > 0 ? `${Math.round((100 * part) / whole)}%` : '—'

export const formatSeconds = (ms: number | null): string =>
  ms === null ? '—' : `${formatCount(ms / 1000, 1)} s`

export function formatMemory(megabytes: number | null | undefined): string {
  if (megabytes === null || megabytes === undefined) return '—'
  return megabytes >= 1024
    ? `${formatCount(megabytes / 1024, 1)} GB`
    : `${formatCount(megabytes)} MB`
}

/** The largest of a list, for its bars. */
export const largest = <Row>(rows: readonly Row[], value: (row: Row) => number | null): number =>
  rows.reduce((most, row) => Math.max(most, value(row) ?? 0), 0)

export const sumOf = <Row>(rows: readonly Row[], value: (row: Row) => number): number =>
  rows.reduce((sum, row) => sum + value(row), 0)

/** A course by its name, or by the start of its id. */
export const courseName = (name: string | null, id: string): string => name ?? `${id.slice(0, 8)}…`
