/**
 * Shapes that take their look from one another, so that one of them alone would come out
 * otherwise: power lines hang on their towers, cart paths are built of what most of them are, the
 * clubhouse is the largest house near the tees, and ramps join the tiers of a car park.
 */

import { isCartPath } from '../catalogs/buildings/osm-tags'
import { isPlainObject } from '../catalogs/json-value'
import type { OsmTags } from '../catalogs/osm-element'
import { ringCentroid } from '../geometry/canvas-geometry'
import type { Point } from '../geometry/point'
import type { PreparedSources, SourceUnit } from '../sources/document/document'
import { pointListRefsOf } from '../sources/document/source-refs'
import { isOpenCarPark } from './areas/landcover-layer'
import { isParkingAisle } from './parking/parking-ramps'

type MemberTest = (unit: SourceUnit) => boolean

const fieldsOf = ({ value }: SourceUnit) => (isPlainObject(value) ? value : {})
const tagsOf = (unit: SourceUnit) => fieldsOf(unit).tags as OsmTags | undefined

export const isPowerPart: MemberTest = unit =>
  (unit.slot === 'osmCtx.landmarks' && fieldsOf(unit).type === 'power_tower') ||
  (unit.slot === 'osmCtx.infrastructureLines' && fieldsOf(unit).surface === 'power_line')

const isCartPathUnit: MemberTest = unit =>
  unit.slot === 'osmGolf.pathLines' ||
  (unit.slot === 'osmCtx.roadLines' && isCartPath(tagsOf(unit)))

/** Houses farther from the tees have no part in the choice of the clubhouse. */
const teeReachM = 150

function housesNearTees({ units, pointLists }: PreparedSources): MemberTest {
  let lists: Map<string, Point[]> | undefined
  const centreOf = (unit: SourceUnit): Point => {
    lists ??= new Map(pointLists.map(({ id, points }) => [id, points]))
    return ringCentroid(lists.get(pointListRefsOf(unit.value)[0] ?? '') ?? [])
  }
  let tees: Point[] | undefined
  return unit => {
    if (unit.slot !== 'osmCtx.houseRings') return false
    if (fieldsOf(unit).type === 'clubhouse') return true
    tees ??= units.filter(({ slot }) => slot === 'osmGolf.tees').map(centreOf)
    const [x, y] = centreOf(unit)
    return tees.some(tee => Math.hypot(tee[0] - x, tee[1] - y) <= teeReachM)
  }
}

/** Ramps that were drawn need nothing of their surroundings. */
function partsOfRampedCarParks({ units }: PreparedSources): MemberTest {
  let hasRampsToFind: boolean | undefined
  return unit => {
    const isPart =
      unit.slot === 'parkingTiers' ||
      (unit.slot === 'osmCtx.landcoverRings' && isOpenCarPark(tagsOf(unit))) ||
      (unit.slot === 'osmCtx.roadLines' && isParkingAisle(tagsOf(unit)))
    if (!isPart) return false
    if (hasRampsToFind === undefined) {
      const tiers = units.filter(({ slot }) => slot === 'parkingTiers')
      hasRampsToFind = tiers.length > 1 && !tiers.some(tier => fieldsOf(tier).ramp)
    }
    return hasRampsToFind
  }
}

const groups: readonly ((sources: PreparedSources) => MemberTest)[] = [
  () => isPowerPart,
  () => isCartPathUnit,
  housesNearTees,
  partsOfRampedCarParks,
]

/** All that have to be drawn again with the changed ones. */
export function drawnTogether(
  before: PreparedSources,
  after: PreparedSources,
  changedBefore: readonly SourceUnit[],
  changedNow: readonly SourceUnit[],
): SourceUnit[] {
  return groups.flatMap(group => {
    const isMember = group(after)
    const isReached = changedNow.some(isMember) || changedBefore.some(group(before))
    return isReached ? after.units.filter(isMember) : []
  })
}
