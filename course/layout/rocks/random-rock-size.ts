import { roundMetres } from '../../geometry/round-metres'
import type { CanvasRock } from '../../sources/trace/canvas-rock'

/** A size for a rock that is placed without choosing one, from two random numbers. */
export function randomRockSize(r1: number, r2: number): Pick<CanvasRock, 'diameterM' | 'heightM'> {
  // Most rocks are small.
  const diameter = 0.5 + 3 * Math.min(1, 0.5 * r1 ** 4)
  return {
    diameterM: roundMetres(diameter),
    heightM: roundMetres(diameter * (0.45 + 0.3 * r2)),
  }
}
