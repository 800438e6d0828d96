/*
 * Splits a surface at a plane into two lists, in front and behind, either of which stays empty if
 * the plane misses it. Heights above the plane are worked out once per point and decide whether a
 * triangle goes over whole or is cut in two. Both halves are left open along the cut.
 */
import { cross, dot, minus, onSide, type Point } from './convex-hull'
import { edgeNumbers, type Triangle } from './surface'

export type Plane = { normal: Point; offset: number }

/** What lies in front of the plane, and what behind it. */
export function cutSurface(triangles: Triangle[], { normal, offset }: Plane): Triangle[][] {
  const heights = new Map<Point, number>()
  const heightOf = (point: Point) => {
    let height = heights.get(point)
    if (height === undefined) {
      height = dot(normal, point) - offset
      // Corners this near count as on the plane, so no slivers are cut off beside them.
      if (Math.abs(height) <= onSide) height = 0
      heights.set(point, height)
    }
    return height
  }
  // Neighbours have their common edge cut at the same point.
  const numberOf = edgeNumbers()
  const cuts = new Map<number, Point>()
  const cutBetween = (a: Point, b: Point): Point => {
    const { edge } = numberOf([a, b])
    const known = cuts.get(edge)
    if (known) return known
    // Heights of 3 and -1 give 3 / 4, so the cut lies three quarters of the way from a to b.
    const share = heightOf(a) / (heightOf(a) - heightOf(b))
    const cut: Point = [
      a[0] + (b[0] - a[0]) * share,
      a[1] + (b[1] - a[1]) * share,
      a[2] + (b[2] - a[2]) * share,
    ]
    heights.set(cut, 0)
    cuts.set(edge, cut)
    return cut
  }

  const [front, behind]: Triangle[][] = [[], []]
  for (const triangle of triangles) {
    const { corners, isCap } = triangle
    const [least, most] = [Math.min, Math.max].map(of => of(...corners.map(heightOf)))
    if (least === 0 && most === 0) {
      // It covers what lies behind it.
      const [a, b, c] = corners
      const faces = dot(cross(minus(b, a), minus(c, a)), normal)
      ;(faces > 0 ? behind! : front!).push(triangle)
    } else if (least! >= 0) front!.push(triangle)
    else if (most! <= 0) behind!.push(triangle)
    else {
      for (const [side, way] of [
        [front!, 1],
        [behind!, -1],
      ] as const) {
        // Keeps the order of the corners, and so the way the triangle faces. Heights 2, -1, -1
        // leave three points in front and four behind, hence one triangle and two.
        const outline = corners.flatMap((from, index) => {
          const to = corners[(index + 1) % 3]!
          const isCrossed = heightOf(from) * heightOf(to) < 0
          return [
            ...(heightOf(from) * way >= 0 ? [from] : []),
            ...(isCrossed ? [cutBetween(from, to)] : []),
          ]
        })
        for (let at = 2; at < outline.length; at++) {
          side.push({ corners: [outline[0]!, outline[at - 1]!, outline[at]!], isCap })
        }
      }
    }
  }
  return [front!, behind!]
}
