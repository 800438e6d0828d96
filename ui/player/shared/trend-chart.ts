/** The look and the sums of small line charts. Lengths are units of the plot. */
export const trendChartStyle = {
  colour: '#2b9fd9',
  width: 320,
  height: 120,
  sideInset: 8,
  endInset: 10,
} as const

const { width, height, sideInset, endInset } = trendChartStyle
const reach = width - 2 * sideInset

/** The nearest multiples of the step around the values. */
export function axisBounds(values: readonly number[], step: number): [lo: number, hi: number] {
  const lo = Math.floor(Math.min(...values) / step) * step
  const hi = Math.ceil(Math.max(...values) / step) * step
  return hi > lo ? [lo, hi] : [lo - step, hi + step]
}

export const trendX = (index: number, count: number): number =>
  count === 1 ? width / 2 : sideInset + (index * reach) / (count - 1)

export const trendY = (value: number, [lo, hi]: readonly [number, number]): number =>
  endInset + ((hi - value) * (height - 2 * endInset)) / (hi - lo)

/** Which point lies nearest to a place across the plot, given as a share of its width. */
export function nearestPoint(share: number, count: number): number {
  if (count === 1) return 0
  const index = Math.round(((share * width - sideInset) / reach) * (count - 1))
  return Math.min(count - 1, Math.max(0, index))
}
