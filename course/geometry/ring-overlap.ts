import { boxesMeet, ringBounds } from './canvas-geometry'
import type { Point } from './point'
import { pointInRing } from './point-in-ring'

/** Which side of the line p to q the point r lies on; 0 on the line. */
export function orientation(p: Point, q: Point, r: Point): number {
  return (q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0])
}

/** A proper crossing: touching and lying on each other do not count. */
export function segmentsCross(a1: Point, a2: Point, b1: Point, b2: Point): boolean {
  const opposite = (m: number, n: number) => (m > 0 && n < 0) || (m < 0 && n > 0)
  return (
    opposite(orientation(b1, b2, a1), orientation(b1, b2, a2)) &&
    opposite(orientation(a1, a2, b1), orientation(a1, a2, b2))
  )
}

export function ringsOverlap(a: readonly Point[], b: readonly Point[]): boolean {
  if (a.length < 3 || b.length < 3) return false
  if (!boxesMeet(ringBounds(a), ringBounds(b))) return false
  return (
    a.some(point => pointInRing(point, b)) ||
    b.some(point => pointInRing(point, a)) ||
    a.some((end, i) => b.some((other, j) => segmentsCross(a.at(i - 1)!, end, b.at(j - 1)!, other)))
  )
}
