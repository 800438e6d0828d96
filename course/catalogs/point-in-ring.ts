/** A point of a plane; values after the second (a height, a width) are not looked at. */
export type PlanePoint = readonly [x: number, y: number, ...more: number[]]

/** Even-odd test; the ring may be closed or open. */
export function pointInRing(point: PlanePoint, ring: readonly PlanePoint[]): boolean {
  const [x, y] = point
  let previous = ring.at(-1)
  let inside = false
  for (const current of ring) {
    const [x1, y1] = previous!
    const [x2, y2] = current
    // The tiny addend keeps the answer at a border identical to that of stored results.
    if (y2 > y !== y1 > y && x < ((x1 - x2) * (y - y2)) / (y1 - y2 + 1e-12) + x2) inside = !inside
    previous = current
  }
  return inside
}
