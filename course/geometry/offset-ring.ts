/*
 * Builds each new corner where the two adjoining edges, shifted along their outward normals, meet
 * again. The signed area comes first, since its sign decides which side is outward; corners
 * without a usable meeting point are moved straight out instead.
 */
import { ringSignedArea } from './canvas-geometry'
import type { Point, Ring } from './point'

const epsilon = 1e-6
/** Sharp corners reach at most this many times the distance. */
const mitreLimit = 4

/**
 * Moves every edge outward by the distance, or inward when it is negative. The result has as
 * many points as the ring; there is none for a ring without area.
 */
export function offsetRing(ring: Ring, distance: number): Ring | undefined {
  if (ring.length < 3) return undefined
  // The ring itself comes back here, not a copy.
  if (Math.abs(distance) <= epsilon) return ring
  const area = ringSignedArea(ring)
  if (Math.abs(area) <= epsilon) return undefined
  const side = area >= 0 ? 1 : -1

  const outwardNormal = (from: Point, to: Point): Point | undefined => {
    const length = Math.hypot(to[0] - from[0], to[1] - from[1])
    if (length <= epsilon) return undefined
    return [(side * (to[1] - from[1])) / length, (-side * (to[0] - from[0])) / length]
  }
  // Passes over repeated points, which would give an edge without direction. In a closed ring the
  // first and last corner thus find the same neighbours and stay equal.
  const distinctNeighbour = (index: number, step: 1 | -1): Point => {
    const point = ring[index]!
    for (let walked = 1; walked < ring.length; walked++) {
      const other = ring[(index + step * walked + ring.length) % ring.length]!
      if (Math.hypot(other[0] - point[0], other[1] - point[1]) > epsilon) return other
    }
    return point
  }

  return ring.map((corner, index): Point => {
    const previous = distinctNeighbour(index, -1)
    const next = distinctNeighbour(index, 1)
    const before = outwardNormal(previous, corner)
    const after = outwardNormal(corner, next)
    if (!before || !after) return [corner[0], corner[1]]
    const moved = (point: Point, normal: Point): Point => [
      point[0] + normal[0] * distance,
      point[1] + normal[1] * distance,
    ]
    const meeting = lineIntersection(
      moved(previous, before),
      moved(corner, before),
      moved(corner, after),
      moved(next, after),
    )
    if (meeting) {
      const reach = Math.hypot(meeting[0] - corner[0], meeting[1] - corner[1])
      // At a right angle the meeting point lies about 1.41 distances from the corner and passes;
      // corners sharper than about 29 degrees reach beyond 4.
      if (reach <= mitreLimit * Math.abs(distance)) return meeting
    }
    // Parallel edges and overlong tips end here, moved by exactly the distance along the mean
    // normal. On a straight run two normals [0, -1] sum to [0, -2], which is scaled back to [0,
    // -1]; where the ring doubles back they cancel and the later normal serves.
    const sum: Point = [before[0] + after[0], before[1] + after[1]]
    const length = Math.hypot(...sum)
    return moved(corner, length > epsilon ? [sum[0] / length, sum[1] / length] : after)
  })
}

function lineIntersection(a1: Point, a2: Point, b1: Point, b2: Point): Point | undefined {
  const ax = a2[0] - a1[0]
  const ay = a2[1] - a1[1]
  const bx = b2[0] - b1[0]
  const by = b2[1] - b1[1]
  const determinant = ax * by - ay * bx
  if (Math.abs(determinant) <= epsilon) return undefined
  const t = ((b1[0] - a1[0]) * by - (b1[1] - a1[1]) * bx) / determinant
  return [a1[0] + ax * t, a1[1] + ay * t]
}
