/** Which of the boundaries drawn around and near a course are its own. */

import { ringCentroid } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { isInnerBoundary, isPlayerBoundary, ringBoundaryOrigin } from '../document/shape-provenance'
import type { OsmGolf } from '../map/map-context'

/** The player's word counts before the map's, and the map's before what was made up. */
function rankOf(ring: Ring): number {
  // A ring without a recorded origin ranks 0, level with one that the player drew; lower ranks
  // win.
  const origin = ringBoundaryOrigin(ring)
  if (!origin || isPlayerBoundary(ring)) return 0
  return origin === 'osm' ? 1 : 2
}

/**
 * Splits the boundaries in two: an outer ring is kept when it holds at least one place and no ring
 * of a lower rank holds that place too. Rings of equal rank are kept together. The others move to
 * `otherBoundaries`.
 */
export function choosePlayedBoundary(golf: OsmGolf, canvasSize: number): OsmGolf {
  const { courseBoundary: boundaries, ...others } = golf
  if (!boundaries) return golf
  const holePoints = golf.holes.flatMap(({ line }) => line)
  // Without hole points the centre of the canvas is the one place to test, so this list is never
  // empty.
  const places: Point[] = holePoints.length > 0 ? holePoints : [[canvasSize / 2, canvasSize / 2]]

  const candidates = boundaries
    .filter(ring => !isInnerBoundary(ring))
    .map(ring => ({ ring, rank: rankOf(ring), holds: places.map(at => pointInRing(at, ring)) }))
  // A place that two rings of ranks 0 and 1 hold gets 0, so the second ring needs another place to
  // be kept. Where no ring holds the place, the minimum of nothing is Infinity, which does no harm
  // because `held` is tested as well.
  const bestRanks = places.map((_, place) =>
    Math.min(...candidates.filter(({ holds }) => holds[place]).map(({ rank }) => rank)),
  )
  const outers = candidates
    .filter(({ holds, rank }) => holds.some((held, place) => held && rank === bestRanks[place]))
    .map(({ ring }) => ring)
  // An inner ring need not hold a hole point: lying with its centroid in a chosen outer ring is
  // enough. This has to run after `outers` is settled.
  const inners = boundaries.filter(
    ring =>
      isInnerBoundary(ring) &&
      (places.some(at => pointInRing(at, ring)) ||
        outers.some(outer => pointInRing(ringCentroid(ring), outer))),
  )
  const played = [...outers, ...inners]
  // Compares by identity, so the chosen rings must stay the same arrays as in `boundaries`, not
  // copies.
  const unplayed = boundaries.filter(ring => !played.includes(ring))
  return {
    ...others,
    ...(played.length > 0 && { courseBoundary: played }),
    ...(unplayed.length > 0 && { otherBoundaries: unplayed }),
  }
}
