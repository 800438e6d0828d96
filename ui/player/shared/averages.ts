export const sumOf = (values: readonly number[]): number =>
  values.reduce((sum, value) => sum + value, 0)

export const meanOf = (values: readonly number[]): number | null =>
  values.length === 0 ? null : sumOf(values) / values.length

/** Null below two values: one shot has no spread. */
export function sampleDeviation(values: readonly number[]): number | null {
  const mean = meanOf(values)
  if (mean === null || values.length < 2) return null
  return Math.sqrt(sumOf(values.map(value => (value - mean) ** 2)) / (values.length - 1))
}

/** 0 for no values. */
export function medianOf(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  const middle = sorted.length >> 1
  if (sorted.length === 0) return 0
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** How far from the median the values lie, unmoved by a few wild ones. */
export function medianAbsoluteDeviation(values: readonly number[]): number {
  if (values.length < 2) return 0
  const median = medianOf(values)
  return medianOf(values.map(value => Math.abs(value - median)))
}

/** Makes the median deviation of normally spread values their standard deviation. */
export const madSigmaFactor = 1.4826
