/** Finds the clubhouse and the starters' shacks among the buildings near the tees. */
import { openRing, ringCentroid } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import { ringsOverlap } from '../../geometry/ring-overlap'

export const clubhouse = {
  from: new Set(['house', 'other', 'commercial', 'public']),
  smallestArea: 250,
  teeDistance: 150,
}
const starterShack = {
  from: new Set(['house', 'other', 'shed']),
  largestArea: 80,
  teeDistance: 40,
}

export function assignClubhouseTypes<B extends { points: Ring; type: string }>(
  buildings: readonly B[],
  teeRings: readonly Ring[],
  golfRings: readonly Ring[] = [],
): (B | (Omit<B, 'type'> & { type: 'clubhouse' | 'starter_shack' }))[] {
  // A building is closed once it is submitted, and stands where it stood.
  const centreOf = (ring: Ring) => ringCentroid(openRing(ring))
  const tees = teeRings.filter(ring => ring.length >= 3).map(centreOf)
  if (tees.length === 0) return [...buildings]
  const centres = buildings.map(({ points }) => centreOf(points))
  const teeDistances = centres.map(centre => Math.sqrt(nearestSquared(centre, tees)))
  const isOnGolfGround = (building: B) =>
    golfRings.some(ring => ringsOverlap(building.points, ring))

  let clubhouseIndex = -1
  if (!buildings.some(building => building.type === 'clubhouse')) {
    let largestArea = 0
    for (const [index, building] of buildings.entries()) {
      if (!clubhouse.from.has(building.type)) continue
      if (teeDistances[index]! > clubhouse.teeDistance) continue
      const area = ringArea(building.points)
      if (area < clubhouse.smallestArea || area <= largestArea) continue
      if (isOnGolfGround(building)) continue
      clubhouseIndex = index
      largestArea = area
    }
  }

  const isStarterShack = (building: B, index: number) => {
    const teeDistance = teeDistances[index]!
    return (
      starterShack.from.has(building.type) &&
      teeDistance <= starterShack.teeDistance &&
      ringArea(building.points) <= starterShack.largestArea &&
      // A shed beside a house belongs to the house.
      centres.every(
        (centre, other) =>
          other === index || squaredDistance(centre, centres[index]!) >= teeDistance ** 2,
      ) &&
      !isOnGolfGround(building)
    )
  }
  return buildings.map((building, index) => {
    if (index === clubhouseIndex) return { ...building, type: 'clubhouse' as const }
    if (isStarterShack(building, index)) return { ...building, type: 'starter_shack' as const }
    return building
  })
}

function squaredDistance(a: Point, b: Point): number {
  return (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2
}

function nearestSquared(point: Point, others: readonly Point[]): number {
  return others.reduce((least, other) => Math.min(least, squaredDistance(point, other)), Infinity)
}
