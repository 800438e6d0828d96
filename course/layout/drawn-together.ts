/**
 * Shapes whose look depends on others, so that none can be built alone: power lines hang on their towers, cart
 * paths are built of what most of them are, the clubhouse is the largest house near the tees, out-of-bounds
 * lines run along fences, ramps join the tiers of a car park, and a lake has islands.
 */

import { byId } from '../basics/by-id'
import { isCartPath } from '../catalogs/buildings/osm-tags'
import { isPlainObject } from '../catalogs/json-value'
import type { OsmTags } from '../catalogs/osm-element'
import { closeRing, ringBounds, ringCentroid } from '../geometry/canvas-geometry'
import { SegmentGrid } from '../geometry/segment-grid'
import { once } from '../once'
import type { PreparedSources, SourceUnit } from '../sources/document/prepared-sources'
import { pointListRefsOf } from '../sources/document/source-refs'
import { clubhouse } from './areas/clubhouse-types'
import { isOpenCarPark } from './areas/landcover-layer'
import { fenceReachM } from './ground/out-of-bounds-layer'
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

function housesNearTees({ units, pointLists }: PreparedSources): MemberTest {
  const known = once(() => {
    const lists = byId(pointLists)
    const centreOf = ({ value }: SourceUnit) =>
      ringCentroid(lists.get(pointListRefsOf(value)[0] ?? '')?.points ?? [])
    const tees = units.filter(({ slot }) => slot === 'osmGolf.tees').map(centreOf)
    return { centreOf, tees }
  })
  return unit => {
    if (unit.slot !== 'osmCtx.houseRings') return false
    if (fieldsOf(unit).type === 'clubhouse') return true
    const { centreOf, tees } = known()
    const [x, y] = centreOf(unit)
    return tees.some(tee => Math.hypot(tee[0] - x, tee[1] - y) <= clubhouse.teeDistance)
  }
}

/** Out-of-bounds lines, and the fences that they may run along. */
function boundariesAndFences({ units, pointLists }: PreparedSources): MemberTest {
  const isBoundary = ({ slot }: SourceUnit) =>
    slot === 'osmGolf.courseBoundary' || slot === 'osmGolf.otherBoundaries'
  const known = once(() => {
    const lists = byId(pointLists)
    const rings = units.filter(isBoundary).flatMap(unit => pointListRefsOf(unit.value))
    const grid = new SegmentGrid(
      rings.map(id => closeRing(lists.get(id)?.points ?? [])),
      fenceReachM,
    )
    return { lists, grid }
  })
  return unit => {
    if (isBoundary(unit)) return true
    if (unit.slot !== 'osmCtx.infrastructureLines') return false
    const { lists, grid } = known()
    const { minX, minY, maxX, maxY } = ringBounds(
      lists.get(pointListRefsOf(unit.value)[0]!)?.points ?? [],
    )
    return grid.near([minX, minY], [maxX, maxY]).length > 0
  }
}

/** Ramps that were drawn need nothing of their surroundings. */
function partsOfRampedCarParks({ units }: PreparedSources): MemberTest {
  const hasRampsToFind = once(() => {
    const tiers = units.filter(({ slot }) => slot === 'parkingTiers')
    return tiers.length > 1 && !tiers.some(tier => fieldsOf(tier).ramp)
  })
  return unit => {
    const isPart =
      unit.slot === 'parkingTiers' ||
      (unit.slot === 'osmCtx.landcoverRings' && isOpenCarPark(tagsOf(unit))) ||
      (unit.slot === 'osmCtx.roadLines' && isParkingAisle(tagsOf(unit)))
    return isPart && hasRampsToFind()
  }
}

/** The penalty area of a lake is cut out round its islands. */
function lakesWithIslands({ units, pointLists }: PreparedSources): MemberTest {
  const known = once(() => {
    const lists = byId(pointLists)
    const waterOf = ({ value }: SourceUnit) => lists.get(pointListRefsOf(value)[0] ?? '')?.water
    const islands = units.filter(({ slot }) => slot === 'osmCtx.waterIslandRings')
    return { waterOf, keys: new Set(islands.map(island => waterOf(island)?.key)) }
  })
  return unit => {
    if (unit.slot === 'osmCtx.waterIslandRings') return true
    if (unit.slot !== 'osmCtx.waterRings') return false
    const { waterOf, keys } = known()
    const water = waterOf(unit)
    return water !== undefined && keys.has(water.key)
  }
}

const groups: readonly ((sources: PreparedSources) => MemberTest)[] = [
  () => isPowerPart,
  () => isCartPathUnit,
  housesNearTees,
  boundariesAndFences,
  partsOfRampedCarParks,
  lakesWithIslands,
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
