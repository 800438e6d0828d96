import { ringSignedArea } from './canvas-geometry'
import type { Point } from './point'

/** Area of a ring in square metres, whichever way it runs. */
export function ringArea(ring: readonly Point[]): number {
  return ring.length < 3 ? 0 : Math.abs(ringSignedArea(ring))
}
