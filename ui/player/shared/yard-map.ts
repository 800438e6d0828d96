/**
 * Shots seen from behind the tee, in yards: x is how far offline a ball landed,
 * y is minus how far it flew, so that longer shots lie higher in the picture.
 */

export const distanceRingsYards = [25, 50, 100, 150, 200, 250, 300] as const

export type Landing = { x: number; y: number }
export type Bounds = { minX: number; maxX: number; minY: number; maxY: number }

const noBounds: Bounds = {
  minX: Number.POSITIVE_INFINITY,
  maxX: Number.NEGATIVE_INFINITY,
  minY: Number.POSITIVE_INFINITY,
  maxY: Number.NEGATIVE_INFINITY,
}

export function boundsOf(landings: readonly Landing[], start = noBounds): Bounds {
  const bounds = { ...start }
  for (const { x, y } of landings) {
    bounds.minX = Math.min(bounds.minX, x)
    bounds.maxX = Math.max(bounds.maxX, x)
    bounds.minY = Math.min(bounds.minY, y)
    bounds.maxY = Math.max(bounds.maxY, y)
  }
  return bounds
}

/** So that two clubs with tight patterns are not drawn as if they sprayed the ball. */
export function atLeastSpan({ minX, maxX, minY, maxY }: Bounds, span: number): Bounds {
  const x = Math.max(0, span - (maxX - minX)) / 2
  const y = Math.max(0, span - (maxY - minY)) / 2
  return { minX: minX - x, maxX: maxX + x, minY: minY - y, maxY: maxY + y }
}

export type YardView = {
  left: number
  top: number
  width: number
  height: number
  rings: number[]
  /** Sizes of what is drawn, in yards. */
  dot: number
  line: number
  text: number
}

export function yardView(bounds: Bounds, longestCarry: number): YardView {
  const spanX = bounds.maxX - bounds.minX || 100
  const spanY = bounds.maxY - bounds.minY || 100
  const margin = 0.15 * Math.max(spanX, spanY)
  const height = spanY + 2 * margin
  const fitted = spanX + 2 * margin
  const width = Math.max(fitted, 0.7 * height)
  const size = Math.max(width, height)
  return {
    left: bounds.minX - margin - (width - fitted) / 2,
    top: bounds.minY - margin,
    width,
    height,
    rings: distanceRingsYards.filter(ring => ring <= Math.max(0, longestCarry) + 50),
    dot: 0.008 * size,
    line: 0.0025 * size,
    text: 0.018 * size,
  }
}
