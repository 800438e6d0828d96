/** The ground drawn or generated for a course: rough, deep rough, desert and pine straw. */

import { openRing } from '../../geometry/canvas-geometry'
import { subtractRingsOrKeep } from '../../geometry/hole-cutting'
import type { Projector, Ring } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import {
  ringLookOf,
  ringShapeOf,
  setRingCurve,
  setRingLook,
  setRingOsmRef,
  setRingShape,
} from '../document/shape-provenance'
import type { GolfShape } from '../golf/golf-shape'
import { groundKinds, isGroundShape } from '../golf/golf-surface-kinds'
import { type GolfCanvas, ringPlacer } from '../golf/place-golf-ring'
import type { GroundBandSource } from './map-context'

/**
 * Bands come out in painting order, lowest first. They are sorted by area before orderGroundBands
 * runs, and since array sorts are stable, size still decides between bands of equal layer and
 * rank: areas of 80, 500 and 200 come out as 500, 200, 80, so a small patch is not buried under a
 * large one.
 */
export function groundBandsFromShapes(
  shapes: readonly GolfShape[],
  project: Projector,
  projectGround: Projector,
  canvasKey?: string,
): GroundBandSource[] {
  const canvas: GolfCanvas = { project, projectGround, canvasKey }
  const bands = shapes.flatMap(shape => bandsOf(shape, canvas))
  const bySize = bands
    .map(band => ({ band, area: ringArea(band.points) }))
    .sort((a, b) => b.area - a.area)
  return orderGroundBands(bySize.map(({ band }) => band))
}

/**
 * A shape without an id, of a kind that is no ground, or with fewer than three points in its first
 * ring gives no band. The first ring is taken as the outline; of the others only those with the
 * role "inner" cut holes.
 */
function bandsOf(shape: GolfShape, canvas: GolfCanvas): GroundBandSource[] {
  const [first, ...others] = shape.rings
  if (!shape.id || !isGroundShape(shape) || !first || first.points.length < 3) return []
  const placer = ringPlacer(shape, canvas)
  const outer = openRing(placer.place(first))
  if (outer.length < 3) return []
  const holes = others
    .filter(ring => ring.role === 'inner' && ring.points.length >= 3)
    .map(ring => openRing(placer.project(ring.points)))
    .filter(hole => hole.length >= 3)

  const ref = {
    shapeId: shape.id,
    ring: 0,
    ...(shape.origin && { origin: shape.origin }),
    ...(shape.measured === 'lidar' && ({ surveyed: true } as const)),
    ...(shape.edited && ({ edited: true } as const)),
  }
  // The comparison is by identity: only when the very array passed in comes back is the outline
  // uncut. Then it takes the curve of the drawn ring; a cut piece no longer has those points and
  // gets its index as `piece` instead.
  return subtractRingsOrKeep(outer, holes).map((points, piece) => {
    const isWhole = points === outer
    if (isWhole) setRingCurve(points, placer.curveOf(first))
    setRingShape(points, isWhole ? ref : { ...ref, piece })
    setRingOsmRef(points, shape.sourceRef)
    setRingLook(points, shape.look)
    return {
      surface: groundKinds[shape.kind],
      points,
      // Bands are written out one by one and must not share a record.
      ...(!!shape.ground && { ground: structuredClone(shape.ground) }),
    }
  })
}

const generatedOrigins = new Set<string | undefined>(['generated', 'groundTile'])

/** Generated ground lies below what was drawn; within each the player's own order counts. */
export function orderGroundBands<Band extends { points: Ring }>(bands: readonly Band[]): Band[] {
  // The layer is compared before the rank, so generated ground of rank 5 still lies below drawn
  // ground of rank 0. Generated ground that was edited counts as drawn, and a missing rank counts
  // as 0.
  return bands
    .map(band => {
      const shape = ringShapeOf(band.points)
      const rank = ringLookOf(band.points)?.paintRank
      const isGenerated = generatedOrigins.has(shape?.origin) && !shape?.edited
      return { band, layer: isGenerated ? 0 : 1, rank: typeof rank === 'number' ? rank : 0 }
    })
    .sort((a, b) => a.layer - b.layer || a.rank - b.rank)
    .map(({ band }) => band)
}
