import { ringBounds, ringCentroid } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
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
    const probes = [...points, ringCentroid(points)]
    return probes.filter(isInWater).length < probes.length * wetPart
  })
}

const stripWidthM = 100

/** Sorted into strips, so that a house is only held against the waters of its longitude. */
function waterTest(rings: readonly Ring[]): (point: Point) => boolean {
  const strips = new Map<number, { ring: Ring; minY: number; maxY: number }[]>()
  for (const ring of rings) {
    if (ring.length < 3) continue
    const { minX, maxX, minY, maxY } = ringBounds(ring)
    const last = Math.floor(maxX / stripWidthM)
    for (let strip = Math.floor(minX / stripWidthM); strip <= last; strip++) {
      const waters = strips.get(strip)
      if (waters) waters.push({ ring, minY, maxY })
      else strips.set(strip, [{ ring, minY, maxY }])
    }
  }
  return point => {
    const [x, y] = point
    const waters = strips.get(Math.floor(x / stripWidthM)) ?? []
    return waters.some(({ ring, minY, maxY }) => y >= minY && y <= maxY && pointInRing(point, ring))
  }
}
