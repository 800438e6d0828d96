/** Bands of rough and native ground around the course, by distance from its surfaces. */

import { pointInAnyRing } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { outerContours } from './contours'
import { ringNearAny } from './course-area'
import { farDistance } from './distance-field'
import { type RasterGrid, ringRasterGrid } from './raster-grid'
import { cleanRings, distanceToRings } from './ring-buffers'
import { simplifyRingsSharingEdges } from './simplify-rings-sharing-edges'

export interface GroundBand {
  points: Ring
  surface: 'rough' | 'deep_rough' | 'desert'
  band: 'rough' | 'native'
  /** What grows on a desert band. */
  ground?: 'scrub' | 'bare'
}

type TracedBand = Omit<GroundBand, 'points'> & { ring: Ring }

/** The surface of the native band, and of the ground left between it and the course. */
export function groundBandKinds(nativeGround?: string): {
  band: GroundBand['surface']
  near: GroundBand['surface']
} {
  return nativeGround === 'desert'
    ? { band: 'desert', near: 'desert' }
    : { band: 'deep_rough', near: 'rough' }
}

/** Simplifies bands together, so that neighbours keep one border; larger bands come first. */
export function finishBands(grid: RasterGrid, items: readonly TracedBand[]): GroundBand[] {
  const simplified = simplifyRingsSharingEdges(
    items.map(({ ring }) => ring),
    1.5 * grid.cell,
  )
  return items
    .map(({ surface, band, ground }, index) => {
      const points = simplified[index]!
      const isDesert = surface === 'desert' && ground
      return {
        area: ringArea(points),
        band: { points, surface, band, ...(isDesert && { ground }) },
      }
    })
    .sort((a, b) => b.area - a.area)
    .map(({ band }) => band)
}

export function distanceBands(
  courseArea: readonly Ring[],
  mappedRoughs: readonly Ring[],
  outerReach: number,
  roughWidth: number,
  hasNativeBand: boolean,
  nativeGround?: string,
): GroundBand[] {
  const course = cleanRings(courseArea)
  if (course.length === 0) return []
  const roughs = cleanRings(mappedRoughs)
  const bare = course.filter(
    ring =>
      !ring.some(point => pointInAnyRing(point, roughs)) && !ringNearAny(ring, roughs, roughWidth),
  )
  const grid = ringRasterGrid(course, outerReach)
  const fromCourse = distanceToRings(grid, course)
  const fromBare = bare.length === course.length ? fromCourse : distanceToRings(grid, bare)

  const rough = new Float32Array(fromCourse.length)
  const native = new Float32Array(fromCourse.length)
  const near = new Float32Array(fromCourse.length)
  for (let index = 0; index < rough.length; index++) {
    const distance = fromCourse[index]!
    const inRough = fromBare[index]! - roughWidth
    const inNative = hasNativeBand
      ? Math.max(roughWidth - distance, distance - outerReach)
      : farDistance
    rough[index] = inRough
    native[index] = Math.max(inNative, -inRough)
    near[index] = Math.max(-inNative, -inRough)
  }
  // Beyond the native band lies "near" ground too; it must end somewhere to be traced.
  closeBorder(grid, near)
  const beyond: Point = [grid.originX + grid.cell, grid.originY + grid.cell]

  const kinds = groundBandKinds(nativeGround)
  const bandsOf = (field: Float32Array, kind: Omit<TracedBand, 'ring'>) =>
    outerContours(grid, field).map(ring => ({ ring, ...kind }))
  return finishBands(grid, [
    ...bandsOf(rough, { surface: 'rough', band: 'rough' }),
    ...bandsOf(native, { surface: kinds.band, band: 'native', ground: 'scrub' }),
    ...bandsOf(near, { surface: kinds.near, band: 'native', ground: 'bare' }).filter(
      ({ ring }) => !pointInRing(beyond, ring),
    ),
  ])
}

function closeBorder({ w, h }: RasterGrid, field: Float32Array): void {
  field.fill(1, 0, w)
  field.fill(1, (h - 1) * w)
  for (let row = 0; row < h; row++) {
    field[row * w] = 1
    field[row * w + w - 1] = 1
  }
}
