/** Rings with holes, turned into rings without: most shapes of a course are one ring each. */

import { boxRing, closeRing, isInBox, openRing, ringBounds } from './canvas-geometry'
import { cleanRing } from './clean-ring'
import type { AxisBox, Point, Ring } from './point'
import { pointInRing } from './point-in-ring'
import { intersectPolygons, type Polygon, unionPolygons } from './polygon-operations'
import { ringArea } from './ring-area'

/** Per outer ring its holes: each hole belongs to the smallest ring around its first point. */
export function assignHolesToOuters(outers: readonly Ring[], holes: readonly Ring[]): Ring[][] {
  const assigned: Ring[][] = outers.map(() => [])
  const bySize = outers
    .map((ring, index) => ({ ring, index, area: ringArea(ring), box: ringBounds(ring) }))
    .sort((a, b) => a.area - b.area)
  for (const hole of holes) {
    const [first] = hole
    const owner =
      first && bySize.find(({ ring, box }) => isInBox(first, box) && pointInRing(first, ring))
    if (owner) assigned[owner.index]!.push(hole)
  }
  return assigned
}

/**
 * The hole-free pieces of a ring, or the very ring itself when it has no holes or the cutting
 * failed. Callers tell by identity.
 */
export function subtractRingsOrKeep(
  ring: Ring,
  holes: readonly Ring[],
  box?: AxisBox | null,
): Ring[] {
  if (holes.length === 0) return [ring]
  try {
    return cutRingWithHoles(ring, holes, box)
  } catch {
    return [ring]
  }
}

export function cutRingWithHoles(ring: Ring, holes: readonly Ring[], box?: AxisBox | null): Ring[] {
  const polygon = [closeRing(ring), ...holes.filter(hole => hole.length >= 3).map(closeRing)]
  const polygons = box ? intersectPolygons(polygon, [boxRing(box)]) : unionPolygons(polygon)
  return polygons.flatMap(part =>
    part.length > 1 ? cutAcrossHoles(part) : isSurface(part[0]!) ? [openRing(part[0]!)] : [],
  )
}

function isSurface(closedRing: Ring): boolean {
  return closedRing.length >= 4 && ringArea(closedRing) > 0
}

/** How far the slabs reach past the ring. */
const slabMargin = 1

/** Cuts across the longer side through the middle of every hole, halving the list of cuts. */
function cutAcrossHoles(polygon: Polygon): Ring[] {
  const [outer, ...holes] = polygon
  const bounds = ringBounds(outer!)
  const axis = bounds.maxX - bounds.minX > bounds.maxY - bounds.minY ? 0 : 1
  const centres = holes.map(hole => {
    const { minX, minY, maxX, maxY } = ringBounds(hole)
    return axis === 0 ? (minX + maxX) / 2 : (minY + maxY) / 2
  })
  const cuts = [...new Set(centres)].sort((a, b) => a - b)

  const slab = (low: number, high: number): Polygon => [
    boxRing(
      axis === 0
        ? { minX: low, maxX: high, minY: bounds.minY - slabMargin, maxY: bounds.maxY + slabMargin }
        : { minX: bounds.minX - slabMargin, maxX: bounds.maxX + slabMargin, minY: low, maxY: high },
    ),
  ]
  const cut = (parts: Polygon[], low: number, high: number, first: number, end: number): Ring[] => {
    if (parts.length === 0) return []
    if (first === end) {
      return parts
        .filter(part => isSurface(part[0]!))
        .map(part => cleanRing(part[0]!.map(point => snapToCut(point, axis, cuts))))
        .filter(ring => ring.length >= 3)
    }
    const middle = Math.floor((first + end) / 2)
    const at = cuts[middle]!
    return [
      ...cut(intersectPolygons(parts, slab(low, at)), low, at, first, middle),
      ...cut(intersectPolygons(parts, slab(at, high)), at, high, middle + 1, end),
    ]
  }
  const low = (axis === 0 ? bounds.minX : bounds.minY) - slabMargin
  const high = (axis === 0 ? bounds.maxX : bounds.maxY) + slabMargin
  return cut([polygon], low, high, 0, cuts.length)
}

const cutTolerance = 1e-6
const stepsPerMetre = 10000

// Both pieces beside a cut must end on exactly the same points.
function snapToCut(point: Point, axis: 0 | 1, cuts: readonly number[]): Point {
  const value = point[axis]
  let low = 0
  let high = cuts.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (cuts[middle]! < value - cutTolerance) low = middle + 1
    else high = middle
  }
  const cut = cuts[low]
  if (cut === undefined || cut > value + cutTolerance) return point
  const along = Math.round(point[1 - axis]! * stepsPerMetre) / stepsPerMetre
  return axis === 0 ? [cut, along] : [along, cut]
}
