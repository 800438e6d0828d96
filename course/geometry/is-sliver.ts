import { memoizePerRecord } from '../basics/memoize-per-record'
import { ringBounds } from './canvas-geometry'
import { convexHull } from './convex-hull'
import type { Point } from './point'
import { ringArea } from './ring-area'

const sliverWidth = 2

/** True when the ring fits between two parallel lines less than two metres apart. */
export const isSliver = memoizePerRecord((ring: readonly Point[]): boolean => {
  const hull = ring.length < 3 ? [] : convexHull(ring)
  if (hull.length < 3) return true
  // No ring is narrower than its hull's area over its greatest length. This spares round
  // rings of very many points the search below.
  const { minX, minY, maxX, maxY } = ringBounds(hull)
  if (ringArea(hull) > sliverWidth * Math.hypot(maxX - minX, maxY - minY)) return false
  let smallestArea = Infinity
  let shorterSide = 0
  for (const [index, from] of hull.entries()) {
    const to = hull[(index + 1) % hull.length]!
    const length = Math.hypot(to[0] - from[0], to[1] - from[1])
    if (length < 1e-6) continue
    const ux = (to[0] - from[0]) / length
    const uy = (to[1] - from[1]) / length
    const along = rangeOf(hull.map(([x, y]) => x * ux + y * uy))
    const across = rangeOf(hull.map(([x, y]) => y * ux - x * uy))
    if (along * across < smallestArea) {
      smallestArea = along * across
      shorterSide = Math.min(along, across)
    }
  }
  return shorterSide < sliverWidth
})

function rangeOf(values: number[]): number {
  return Math.max(...values) - Math.min(...values)
}
