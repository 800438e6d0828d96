/**
 * Car parks on a slope are terraced, which the ground survey shows and the map does not. This
 * finds the flat tiers of one car park.
 */

import { openRing } from '../../geometry/canvas-geometry'
import type { Ring } from '../../geometry/point'
import { intersectPolygons, type Polygon } from '../../geometry/polygon-operations'
import { ringArea } from '../../geometry/ring-area'
import { roundMetres, roundPoint } from '../../geometry/round-metres'
import { simplifyRing } from '../../geometry/simplify-line'
import { type Ground, heightOn } from '../ground/height-plane'
import {
  type BankDistances,
  bankDirection,
  bankDistances,
  bankHalfWidths,
  shareOutCells,
  type TierOwners,
} from './tier-banks'
import { type TierCore, tierCoresOf } from './tier-cores'
import { runsToPolygons, type TierGrid, tierGridOf } from './tier-grid'

export interface ParkingTier {
  points: Ring
  heightM: number
}

interface TierSearch {
  /** The highest first. */
  tiers: ParkingTier[]
  /** The direction of the banks in radians, modulo a right angle. */
  bankAngle: number | null
}

const smallestCarParkM2 = 500
const smallestTierM2 = 250
const outlineToleranceM = 1.25
/** Ground this close to a tier's plane belongs to it a little nearer to the bank. */
const levelM = 0.12
const levelReachM = 1.5
const sameDirection = Math.sin((2 * Math.PI) / 180)

/** None for a car park on one level. */
export function parkingTiersOf(
  carPark: { outer: Ring; holes?: readonly Ring[] },
  ground: Ground,
): ParkingTier[] {
  const outer = openRing(carPark.outer)
  const holes = (carPark.holes ?? []).map(openRing).filter(hole => hole.length >= 3)
  if (ringArea(outer) < smallestCarParkM2) return []
  const angle = dominantAngle(outer)
  const { tiers, bankAngle } = findTiers(outer, holes, ground, angle)
  // Banks that cross the grid at a slant come out as stairs.
  const isAligned =
    bankAngle === null || Math.abs(Math.sin(2 * (bankAngle - angle))) < sameDirection
  return isAligned ? tiers : findTiers(outer, holes, ground, bankAngle).tiers
}

/** The direction of the ring's edges modulo a right angle, long ones counting more. */
function dominantAngle(ring: Ring): number {
  let sine = 0
  let cosine = 0
  for (const [index, [x, y]] of ring.entries()) {
    const [nextX, nextY] = ring[(index + 1) % ring.length]!
    const length = Math.hypot(nextX - x, nextY - y)
    const direction = Math.atan2(nextY - y, nextX - x)
    sine += length * Math.sin(4 * direction)
    cosine += length * Math.cos(4 * direction)
  }
  return Math.atan2(sine, cosine) / 4
}

function findTiers(outer: Ring, holes: readonly Ring[], ground: Ground, angle: number): TierSearch {
  const grid = tierGridOf(outer, holes, ground, angle)
  const cores = grid ? tierCoresOf(grid) : []
  if (!grid || cores.length < 2) return { tiers: [], bankAngle: null }

  const owners = shareOutCells(grid, cores)
  const bankAngle = bankDirection(grid, owners, angle)
  const halfWidths = bankHalfWidths(grid, owners)
  const banks = bankDistances(grid, owners)
  const tiers = cores.flatMap((core, index): ParkingTier[] => {
    const isTier = tierTest(grid, owners, banks, halfWidths, core, index)
    const points = tierOutline(grid, isTier, [outer, ...holes])
    return points ? [{ points, heightM: roundMetres(heightOn(core.plane, core.centre)) }] : []
  })
  if (tiers.length < 2) return { tiers: [], bankAngle }
  return { tiers: tiers.sort((a, b) => b.heightM - a.heightM), bankAngle }
}

/** Tells the cells of a core's tier from those on the banks around it. */
function tierTest(
  { w, heights }: TierGrid,
  { owner }: TierOwners,
  { distance, beyond }: BankDistances,
  halfWidthBetween: (a: number, b: number) => number,
  { plane }: TierCore,
  index: number,
): (cell: number) => boolean {
  return cell => {
    if (owner[cell] !== index) return false
    if (beyond[cell]! < 0) return true
    const halfWidth = halfWidthBetween(index, beyond[cell]!)
    if (distance[cell]! >= halfWidth) return true
    const height = heightOn(plane, [cell % w, Math.floor(cell / w)])
    return distance[cell]! >= halfWidth - levelReachM && Math.abs(heights[cell]! - height) <= levelM
  }
}

function tierOutline(
  { w, h, toCanvas }: TierGrid,
  isTier: (cell: number) => boolean,
  carPark: Polygon,
): Ring | undefined {
  const outline = largestOuter(runsToPolygons(isTier, w, h))
  if (!outline) return undefined
  const simplified = simplifyRing(outline, outlineToleranceM)
  if (simplified.length < 3) return undefined
  const drawn = simplified.map(([column, row]) => toCanvas(column, row))
  const clipped = largestOuter(intersectPolygons([drawn], carPark))?.map(roundPoint)
  return clipped && ringArea(clipped) >= smallestTierM2 ? clipped : undefined
}

function largestOuter(polygons: readonly Polygon[]): Ring | undefined {
  let largest: Ring | undefined
  for (const [outer] of polygons) {
    if (outer && (!largest || ringArea(outer) > ringArea(largest))) largest = outer
  }
  return largest && openRing(largest)
}
