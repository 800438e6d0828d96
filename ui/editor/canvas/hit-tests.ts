/** Whether a place on the map touches a line, a ring or a dot; distances are metres. */
import { squaredSegmentDistance } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'

export const pointDistance = (a: Readonly<Point>, b: Readonly<Point>) =>
  Math.hypot(b[0] - a[0], b[1] - a[1])

export function nearPolyline(point: Point, line: readonly Point[], distance: number): boolean {
  const reach = distance * distance
  for (let index = 1; index < line.length; index++) {
    if (squaredSegmentDistance(point, line[index - 1]!, line[index]!) <= reach) return true
  }
  return false
}

/** As for a line, with the edge from the last point back to the first. */
export function nearRing(point: Point, ring: readonly Point[], distance: number): boolean {
  if (ring.length < 2) return false
  return (
    nearPolyline(point, ring, distance) ||
    squaredSegmentDistance(point, ring.at(-1)!, ring[0]!) <= distance * distance
  )
}

export const nearCircle = (point: Point, centre: Point, radius: number, tolerance: number) =>
  pointDistance(point, centre) <= radius + tolerance
