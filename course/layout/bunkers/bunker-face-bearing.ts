/** Which way a bunker's face looks: toward its green, else along the hole it lies on. */
import { pointSegmentDistance } from '../../geometry/canvas-geometry'
import type { Point } from '../../geometry/point'
import { distanceToRing } from '../../geometry/pole-of-inaccessibility'
import { openRingCentroid } from './bunker-variation'

const greenReachM = 35
const holeReachM = 60

// Outside a dogleg's corner both its segments are equally near, and the earlier one counts.
const rounding = 1e-9

const bearing = (from: Point, to: Point) =>
  (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI

/** Degrees clockwise from east on the canvas, or undefined when neither is near. */
export function bunkerFaceBearing(
  ring: readonly Point[],
  greens: readonly (readonly Point[])[],
  holeLines: readonly (readonly Point[])[],
): number | undefined {
  if (ring.length < 3) return undefined
  const centre = openRingCentroid(ring)

  let nearestGreen: { green: readonly Point[]; distance: number } | undefined
  for (const green of greens) {
    if (green.length < 3) continue
    const distance = distanceToRing(centre, green)
    if (
      distance <= greenReachM &&
      distance < (nearestGreen?.distance ?? Number.POSITIVE_INFINITY)
    ) {
      nearestGreen = { green, distance }
    }
  }
  if (nearestGreen) return bearing(centre, openRingCentroid(nearestGreen.green))

  let nearestSegment: { from: Point; to: Point; distance: number } | undefined
  for (const line of holeLines) {
    for (const [index, to] of line.entries()) {
      const from = line[index - 1]
      if (!from) continue
      const distance = pointSegmentDistance(centre, from, to)
      if (
        distance <= holeReachM &&
        distance < (nearestSegment?.distance ?? Number.POSITIVE_INFINITY) - rounding
      ) {
        nearestSegment = { from, to, distance }
      }
    }
  }
  return nearestSegment && bearing(nearestSegment.from, nearestSegment.to)
}
