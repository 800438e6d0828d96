/** Replays a draft's edits over the prepared sources of its course. */

import { slotIndexOf } from '../../catalogs/surfaces/source-slots'
import { ringBounds } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { nearestPlace } from '../map/water-edges'
import type {
  NewPointList,
  PointList,
  PreparedSources,
  SourceEdit,
  SourceUnit,
  WaterRecord,
  WaterStretch,
} from './prepared-sources'
import { collectPointListRefs, pointListUsers, unitAliasOf } from './source-refs'

export class SourceEditError extends Error {
  override name = 'SourceEditError'

  constructor(
    readonly code:
      | 'source_unit_not_found'
      | 'source_points_not_found'
      | 'source_id_taken'
      | 'source_after_not_in_slot',
    detail = '',
  ) {
    super(`Source edit: ${code}${detail && ` (${detail})`}`)
  }
}

const operations = new Set<unknown>(['points', 'unit', 'add', 'remove', 'slots'])

/** A draft's list mixes these with other kinds of change. */
export function isSourceEdit(change: { op?: unknown }): change is SourceEdit {
  return operations.has(change.op)
}

/** All edits apply, or it throws a `SourceEditError` and nothing has changed. */
export function applySourceEdits(
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): PreparedSources {
  let units = [...sources.units]
  // Not needed by edits that only move points.
  let knownIds: Set<string> | undefined
  const unitIds = () => (knownIds ??= new Set(units.map(({ id }) => id)))
  // Looking for the units that go with a removed one takes long, and a draft removes hundreds.
  let stoodFor: Set<string | null> | undefined
  const pointLists = new Map(sources.pointLists.map(list => [list.id, list]))

  const indexOfUnit = (id: string) => {
    const index = unitIds().has(id) ? units.findIndex(unit => unit.id === id) : -1
    if (index < 0) throw new SourceEditError('source_unit_not_found', id)
    return index
  }
  const removeUnits = (isGone: (unit: SourceUnit) => boolean) => {
    const gone = new Set(units.filter(isGone).map(unit => unit.id))
    units = units.filter(({ id, value }) => {
      const alias = unitAliasOf(value)
      const stays = !gone.has(id) && !(alias !== null && gone.has(alias))
      if (!stays) unitIds().delete(id)
      return stays
    })
  }
  const insert = (index: number, ...added: SourceUnit[]) => {
    units.splice(index, 0, ...added)
    for (const { id, value } of added) {
      unitIds().add(id)
      stoodFor?.add(unitAliasOf(value))
    }
  }
  const register = (lists: readonly NewPointList[]) => {
    for (const { id, points, curve, water } of lists) {
      pointLists.set(id, withShape({ id, ...(water && { water }) }, points, curve))
    }
  }

  for (const edit of edits) {
    switch (edit.op) {
      case 'points': {
        const list = pointLists.get(edit.pointsId)
        if (!list) throw new SourceEditError('source_points_not_found', edit.pointsId)
        const { points: _points, curve: _curve, ...kept } = list
        if (kept.boundary) kept.boundary = { ...kept.boundary, shaped: true }
        if (kept.water) kept.water = withShoreMoved(kept.water, list.points, edit.points)
        pointLists.set(list.id, withShape(kept, edit.points, edit.curve))
        break
      }
      case 'unit': {
        const index = indexOfUnit(edit.unitId)
        units[index] = { ...units[index]!, value: edit.value }
        stoodFor?.add(unitAliasOf(edit.value))
        break
      }
      case 'add': {
        const { unitId: id, slot, value, after } = edit
        if (unitIds().has(id) || edit.pointLists.some(list => pointLists.has(list.id))) {
          throw new SourceEditError('source_id_taken', id)
        }
        register(edit.pointLists)
        let index: number
        if (after === undefined || after === null) {
          index = units.findLastIndex(unit => unit.slot === slot) + 1 || startOfSlot(units, slot)
        } else {
          index = indexOfUnit(after) + 1
          if (units[index - 1]?.slot !== slot) {
            throw new SourceEditError('source_after_not_in_slot', after)
          }
        }
        insert(index, { id, slot, value })
        break
      }
      case 'slots': {
        const replaced = new Set<string>(edit.slots.map(({ slot }) => slot))
        removeUnits(unit => replaced.has(unit.slot))
        const newIds = [...edit.slots.flatMap(slot => slot.units), ...edit.pointLists]
        if (newIds.some(({ id }) => unitIds().has(id) || pointLists.has(id))) {
          throw new SourceEditError('source_id_taken', edit.editId)
        }
        register(edit.pointLists)
        for (const { slot, units: added } of edit.slots) {
          const index = startOfSlot(units, slot)
          insert(index, ...added.map(({ id, value }) => ({ id, slot, value })))
        }
        break
      }
      default: {
        const index = indexOfUnit(edit.unitId)
        stoodFor ??= new Set(units.map(({ value }) => unitAliasOf(value)))
        if (stoodFor.has(edit.unitId)) {
          removeUnits(unit => unit.id === edit.unitId)
        } else {
          units.splice(index, 1)
          unitIds().delete(edit.unitId)
        }
      }
    }
  }

  // Most edits move points only, and who finds the list of units unchanged need not read it.
  const isSame =
    units.length === sources.units.length &&
    units.every((unit, index) => unit === sources.units[index])
  if (isSame) units = sources.units
  const users = pointListUsers(units)
  const referenced = collectPointListRefs(sources.context)
  const kept = [...pointLists.values()].filter(({ id }) => users.has(id) || referenced.has(id))
  return { ...sources, units, pointLists: kept }
}

const sameSizeM = 1.5

/**
 * Each node of a shore keeps what meets the water there, and a new one has it from the node nearest to it. All of it
 * goes along when the water is moved whole. The first edit may leave out needless nodes, so that only the outline's
 * size tells.
 */
export function withShoreMoved(water: WaterRecord, before: Ring, after: Ring): WaterRecord {
  const known = water.stretches
  if (!known) return water
  const [from, to] = [ringBounds(before), ringBounds(after)]
  const [west, north] = [to.minX - from.minX, to.minY - from.minY]
  const [east, south] = [to.maxX - from.maxX, to.maxY - from.maxY]
  const isMovedWhole = Math.abs(east - west) < sameSizeM && Math.abs(south - north) < sameSizeM
  const [dx, dy] = isMovedWhole ? [(west + east) / 2, (north + south) / 2] : [0, 0]
  const stretches = after.map(([x, y]): WaterStretch => {
    return { at: [x, y], banks: nearestPlace(known, [x - dx, y - dy])?.banks ?? [] }
  })
  return { ...water, stretches }
}

function withShape(
  list: Omit<PointList, 'points' | 'curve'>,
  points: PointList['points'],
  curve: PointList['curve'] | null,
): PointList {
  const { id, ...provenance } = list
  return {
    id,
    points: points.map(([x, y]): Point => [x, y]),
    ...(curve && { curve: structuredClone(curve) }),
    ...provenance,
  }
}

/** Where the first unit of the slot belongs: before whatever comes later. */
function startOfSlot(units: readonly SourceUnit[], slot: string): number {
  const order = slotIndexOf(slot)
  const index = units.findIndex(unit => slotIndexOf(unit.slot) > order)
  return index < 0 ? units.length : index
}
