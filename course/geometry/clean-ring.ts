import type { Point } from './point'

/**
 * The ring as a new, open list: no closing repeat of its first point and no
 * equal neighbours. Points within the tolerance of each other count as equal.
 *
 * Points on a straight run stay: saved curves count a ring's points, and
 * neighbouring shapes find their common border by exact coordinates.
 */
export function cleanRing(ring: readonly Point[], tolerance = 0): Point[] {
  const same = (a: Point, b: Point) =>
    (a[0] === b[0] && a[1] === b[1]) ||
    (tolerance > 0 && Math.hypot(a[0] - b[0], a[1] - b[1]) <= tolerance)
  const cleaned: Point[] = []
  for (const point of ring) {
    const previous = cleaned.at(-1)
    if (!previous || !same(previous, point)) cleaned.push(point)
  }
  while (cleaned.length > 1 && same(cleaned[0]!, cleaned.at(-1)!)) cleaned.pop()
  return cleaned
}
