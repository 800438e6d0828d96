/** A point of a plane; values after the second (a height, a width) are not looked at. */
export type PlanePoint = readonly [x: number, y: number, ...more: number[]]

/** Even-odd test; the ring may be closed or open. */
export function pointInRing(point: PlanePoint, ring: readonly PlanePoint[]): boolean {
  let previous = ring.at(-1)
  let inside = false
  for (const current of ring) {
    if (isEdgeCounted(point, previous!, current)) inside = !inside
    previous = current
  }
  return inside
}

/** An odd number of counted edges means that the point lies inside. */
export function isEdgeCounted(point: PlanePoint, from: PlanePoint, to: PlanePoint): boolean {
  // Read by index: this runs for every edge of every shape, where destructuring is slow.
  const y = point[1]
  const y1 = from[1]
  const y2 = to[1]
  if (y2 > y === y1 > y) return false
  // The tiny addend keeps the answer at a border identical to that of stored results.
  return point[0] < ((from[0] - to[0]) * (y - y2)) / (y1 - y2 + 1e-12) + to[0]
}
