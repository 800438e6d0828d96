/*
 * Filters out houses whose footprint lies at least four fifths in water, unless their tags say
 * they belong there. The water rings are first sorted into strips by x, and each probe point is
 * then tested only against the rings of its own strip. Houses and rings must therefore be in the
 * same projected coordinates.
 */
import { addTo } from '../../basics/add-to'
import { ringBounds, ringCentroid } from '../../geometry/canvas-geometry'
import { insideTest } from '../../geometry/inside-test'
import type { Point, Ring } from '../../geometry/point'
import type { HouseRecord } from './map-context'

const wetPart = 0.8
const waterBuildings = new Set(['boathouse', 'houseboat', 'pier'])

/** Footprints drawn into a lake are mostly mistakes; those built for it stay. */
export function dropHousesInWater<H extends Pick<HouseRecord, 'points' | 'tags'>>(
  houses: readonly H[],
  waterRings: readonly Ring[],
): H[] {
  const isInWater = waterTest(waterRings)
  return houses.filter(({ points, tags }) => {
    if (points.length < 3 || tags?.man_made === 'pier') return true
    if (waterBuildings.has(tags?.building ?? '')) return true
    // With five points and the centroid there are six probes and the limit is 4.8: five wet ones
    // drop the house, four keep it.
    const probes = [...points, ringCentroid(points)]
    return probes.filter(isInWater).length < probes.length * wetPart
  })
}

const stripWidthM = 100

/** Sorted into strips, so that a house is only held against the waters of its longitude. */
function waterTest(rings: readonly Ring[]): (point: Point) => boolean {
  const strips = new Map<number, ((point: Point) => boolean)[]>()
  for (const ring of rings) {
    if (ring.length < 3) continue
    const isInside = insideTest(ring)
    const { minX, maxX } = ringBounds(ring)
    // Rounding down also holds for negative x: a ring from -30 to 250 is entered in strips -1, 0,
    // 1 and 2, and a point at 240 looks in strip 2.
    const last = Math.floor(maxX / stripWidthM)
    for (let strip = Math.floor(minX / stripWidthM); strip <= last; strip++) {
      addTo(strips, strip, isInside)
    }
  }
  return point =>
    strips.get(Math.floor(point[0] / stripWidthM))?.some(isInside => isInside(point)) ?? false
}
