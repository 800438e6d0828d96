import type { Point } from './point'

/** One side of the hull, without its last point, which the other side begins with. */
function chain(sorted: readonly Point[]): Point[] {
  const line: Point[] = []
  for (const point of sorted) {
    while (line.length >= 2) {
      const [ax, ay] = line.at(-2)!
      const [bx, by] = line.at(-1)!
      if ((bx - ax) * (point[1] - ay) - (by - ay) * (point[0] - ax) > 0) break
      line.pop()
    }
    line.push(point)
  }
  line.pop()
  return line
}

/**
 * The hull's corners, without points on its straight sides. Their order is fixed
 * (from the least x on, the lower chain first): the ridge of a square building
 * follows the first side.
 */
export function convexHull(points: readonly Point[]): Point[] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1])
  if (sorted.length < 3) return sorted
  return [...chain(sorted), ...chain(sorted.reverse())]
}
