/*
 * Files each ring with its bounding box, so that a query counts a shape's points only in rings
 * whose box meets the shape's own.
 */
import { boxesMeet, ringBounds } from './canvas-geometry'
import type { AxisBox, Point, Ring } from './point'
import { pointInRing } from './point-in-ring'

/** Tells whether at least half of a shape's points lie inside one of the rings. */
export class MostlyInside {
  private readonly rings: { ring: Ring; box: AxisBox }[] = []

  constructor(rings: readonly Ring[] = []) {
    for (const ring of rings) this.add(ring)
  }

  add(ring: Ring): void {
    if (ring.length >= 3) this.rings.push({ ring, box: ringBounds(ring) })
  }

  holds(shape: readonly Point[]): boolean {
    if (shape.length === 0 || this.rings.length === 0) return false
    const own = ringBounds(shape)
    // The half must lie in a single ring: 5 of 10 points in one suffice, 4 in each of two do not.
    return this.rings.some(
      ({ ring, box }) =>
        boxesMeet(box, own) &&
        shape.filter(point => pointInRing(point, ring)).length >= shape.length / 2,
    )
  }
}
