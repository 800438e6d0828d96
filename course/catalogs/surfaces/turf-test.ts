import { isInBox, ringBounds } from '../../geometry/canvas-geometry'
import { insideTest } from '../../geometry/inside-test'
import type { PlanePoint } from '../../geometry/point-in-ring'
import { turfSurfaces } from '../look/look-choices'
import type { MixShare } from '../trees/regional-planting-mixes'
import { isDesertShrub } from '../trees/tree-species-choice'

/** What the test reads of a layout feature. */
export interface TurfFeature {
  surface: string
  /** Missing counts as a polygon. */
  renderType?: 'polygon' | 'line' | 'point'
  points: readonly PlanePoint[]
}

export type TurfTest = (point: PlanePoint) => boolean

const turf = new Set<string>(turfSurfaces.map(surface => surface.id))

/**
 * Tells whether a tree stands on turf, where no desert shrub may grow. A mix
 * without desert shrubs needs no test: null.
 */
export function onTurfTest(
  features: readonly TurfFeature[],
  mix: readonly Readonly<MixShare>[],
): TurfTest | null {
  if (!mix.some(entry => entry.weight > 0 && isDesertShrub(entry.species))) return null
  const polygons = features.filter(
    ({ renderType = 'polygon', points }) => renderType === 'polygon' && points.length >= 3,
  )
  const inDesert = insideAny(polygons.filter(({ surface }) => surface === 'desert'))
  const inTurf = insideAny(polygons.filter(({ surface }) => turf.has(surface)))
  return point => !inDesert(point) && inTurf(point)
}

function insideAny(features: readonly TurfFeature[]): TurfTest {
  const shapes = features.map(({ points }) => {
    let isInside: TurfTest | undefined
    return {
      box: ringBounds(points),
      // Most shapes have no tree near them, and need no test.
      holds: (point: PlanePoint) => (isInside ??= insideTest(points))(point),
    }
  })
  return point => shapes.some(({ box, holds }) => isInBox(point, box) && holds(point))
}
