/** Moves prepared sources onto another canvas, or to another alignment with the map. */

import { isPlainObject, type JsonRecord, mapRecord } from '../../catalogs/json-value'
import { canvasBox } from '../../geometry/canvas-geometry'
import { sameFrame } from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import type { Point } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { type CanvasDatum, datumConverter } from '../trace/canvas-datum'
import {
  landmarkDatum,
  landmarksSlot,
  parkingSlot,
  pointSlotDatum,
  projectPoints,
  withSlotPoint,
} from '../trace/slot-datum'
import type { PreparedSources, SourceUnit } from './prepared-sources'
import { collectPointListRefs, pointsIdOf } from './source-refs'

const waterwaySlot = 'osmCtx.waterwayLines'
const islandGroups = ['fairways', 'tees', 'bunkers', 'fringes', 'greens'] as const

type Transform = (point: Point) => Point

/** Entries that come from the player or the ground, and so never follow the map's offset. */
export type GroundIds = { pointLists: ReadonlySet<string>; units: ReadonlySet<string> }

/** What players drew or placed, and what was measured on the ground itself. */
export function groundIdsOf({ units, pointLists }: PreparedSources): GroundIds {
  const parking = units.filter(({ slot }) => slot === parkingSlot)
  const groundLists = collectPointListRefs(parking.map(({ value }) => value))
  for (const { id, shape } of pointLists) {
    if (shape?.origin === 'player' || shape?.surveyed) groundLists.add(id)
  }
  for (const id of islandsWithin(groundLists, { units, pointLists })) groundLists.add(id)
  const isOnGround = ({ slot, value }: SourceUnit) => {
    if (slot === 'referenceImages') return true
    if (slot === landmarksSlot) return landmarkDatum(value) === 'ground'
    const lists = [...collectPointListRefs(value)]
    return lists.length > 0 && lists.every(id => groundLists.has(id))
  }
  return {
    pointLists: groundLists,
    units: new Set(units.filter(isOnGround).map(({ id }) => id)),
  }
}

/** An island drawn in one line with its surface does not know its shape, but must not leave it. */
function islandsWithin(
  surfaceIds: ReadonlySet<string>,
  { units, pointLists }: Pick<PreparedSources, 'units' | 'pointLists'>,
): string[] {
  const lists = new Map(pointLists.map(list => [list.id, list]))
  const ringsIn = (slot: string) =>
    units.flatMap(unit => (unit.slot === slot && lists.get(pointsIdOf(unit.value) ?? '')) || [])
  return islandGroups.flatMap(group => {
    const islands = ringsIn(`osmGolf.islands.${group}`).filter(({ shape }) => !shape)
    if (islands.length === 0) return []
    const surfaces = ringsIn(`osmGolf.${group}`).filter(({ id }) => surfaceIds.has(id))
    return islands
      .filter(
        ({ points: [start] }) => start && surfaces.some(({ points }) => pointInRing(start, points)),
      )
      .map(({ id }) => id)
  })
}

function frameTransforms(from: Frame, to: Frame): { osm: Transform; player: Transform } {
  const sameGround = sameFrame({ ...from, osmShiftMeters: null }, { ...to, osmShiftMeters: null })
  if (sameGround) {
    // The way through degrees would take half a second for a course, at each drag of its shapes.
    const [before, after] = [from, to].map(frame => frame.osmShiftMeters ?? { x: 0, y: 0 })
    const [east, north] = [after!.x - before!.x, after!.y - before!.y]
    return { osm: ([x, y]) => [x + east, y - north], player: point => point }
  }
  const transform = (datum: CanvasDatum): Transform => {
    const { toLonLat } = datumConverter(from, datum)
    const { toCanvas } = datumConverter(to, datum)
    return point => toCanvas(toLonLat(point))
  }
  return { osm: transform('source'), player: transform('ground') }
}

export function reframePreparedSources(
  sources: PreparedSources,
  from: Frame,
  to: Frame,
  playerIds: GroundIds,
): PreparedSources {
  if (sameFrame(from, to)) return sources
  const { osm, player } = frameTransforms(from, to)
  const clipBounds = canvasBox(to.canvasSize, to.outerCanvasSize, 2)
  return {
    ...sources,
    context: withClipBounds(withRocksMoved(sources.context, osm), clipBounds),
    units: sources.units.map(unit => moveUnit(unit, playerIds.units.has(unit.id) ? player : osm)),
    pointLists: sources.pointLists.map(list =>
      projectPoints(list, playerIds.pointLists.has(list.id) ? player : osm),
    ),
  }
}

/** Most units hold their points in point lists; these few hold coordinates themselves. */
function moveUnit(unit: SourceUnit, move: Transform): SourceUnit {
  const { slot, value } = unit
  if (pointSlotDatum(slot, value)) return { ...unit, value: withSlotPoint(slot, value, move) }
  if (slot === waterwaySlot && isPlainObject(value) && Array.isArray(value.widthSamples)) {
    const widthSamples = value.widthSamples.map(([x, y, width]) => [...move([x, y]), width])
    return { ...unit, value: { ...value, widthSamples } }
  }
  return unit
}

/** Rocks belong to no slot and have no points: each holds its own place. */
function withRocksMoved(context: JsonRecord, move: Transform): JsonRecord {
  if (!Array.isArray(context.rocks)) return context
  const rocks = context.rocks.map(rock => {
    const [x, y] = move([rock.x, rock.y])
    return { ...rock, x, y }
  })
  return { ...context, rocks }
}

function withClipBounds(context: JsonRecord, clipBounds: object): JsonRecord {
  return mapRecord(context, (value, key) => {
    if (!isPlainObject(value)) return value
    return key === 'clipBounds' ? { ...clipBounds } : withClipBounds(value, clipBounds)
  })
}
