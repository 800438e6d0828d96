/**
 * Rebuilds the trace object from a document. Every point list becomes one array that all its
 * references share, with its provenance put back.
 */
import {
  type PointList,
  type PreparedSources,
  type SourceSlot,
  type SourceUnit,
  slotIndexOf,
} from './document'
import { isPlainObject, isPointArray, type JsonRecord, mapRecord } from './json-value'
import type { Point, Ring } from './point'
import { PreparedSourcesError } from './prepared-sources-error'
import {
  markPredicted,
  ringOsmRef,
  setOsmRingSource,
  setRingBoundary,
  setRingCurve,
  setRingLook,
  setRingOsmRef,
  setRingPointListId,
  setRingShape,
  setRingTitle,
  setRingWater,
  setRingWaterKind,
  setValueUnitId,
  valueUnitId,
} from './shape-provenance'
import { pointListRefsOf, refOf, slotRefOf, unitAliasOf } from './source-refs'
import { isWaterKind } from './water-tags'

export type DecodedSources = {
  prepared: JsonRecord
  pointListIdOf: Map<Ring, string>
  /** A value that several units share belongs to the first of them. */
  unitIdOf: Map<object, string>
}

/** For callers that only read the data. */
export function readPreparedSources(document: PreparedSources): JsonRecord {
  return decodePreparedSources(document).prepared
}

/**
 * What was decoded before, by the entries of the documents it came from. An edited document
 * shares all but the edited entries with the one before. Whoever passes it on must not change
 * the rings and values that come out.
 */
export type DecodeMemory = {
  rings: WeakMap<PointList, Ring>
  values: WeakMap<SourceUnit, { value: unknown; rings: (Ring | undefined)[] }>
}

export const newDecodeMemory = (): DecodeMemory => ({ rings: new WeakMap(), values: new WeakMap() })

export function decodePreparedSources(
  document: PreparedSources,
  memory?: DecodeMemory,
): DecodedSources {
  if (document.version !== 1) {
    throw new PreparedSourcesError('unknown_version', String(document.version))
  }
  const rings = decodePointLists(document.pointLists, memory?.rings)
  const referenced = new Set<string>()

  function resolve(value: unknown, path: string): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) {
      return value.map((entry, index) => resolve(entry, `${path}[${index}]`))
    }
    const pointListId = refOf(value, '$pts')
    if (pointListId !== undefined) {
      const ring = typeof pointListId === 'string' ? rings.get(pointListId) : undefined
      if (!ring) {
        throw new PreparedSourcesError('missing_point_list', `${path}: ${String(pointListId)}`)
      }
      referenced.add(pointListId as string)
      return ring
    }
    const slot = slotRefOf(value)
    if (slot !== null) return { $slot: slot }
    const keys = Object.keys(value)
    if (keys.some(key => key.startsWith('$'))) {
      throw new PreparedSourcesError('reserved_key', `${path} {${keys.join(', ')}}`)
    }
    return mapRecord(value, (member, key) => resolve(member, `${path}.${key}`))
  }

  function resolveUnit(unit: SourceUnit): unknown {
    const resolveNew = () => resolve(unit.value, `${unit.slot}#${unit.id}`)
    if (!memory) return resolveNew()
    const refs = pointListRefsOf(unit.value)
    const known = memory.values.get(unit)
    if (known && refs.every((id, index) => rings.get(id) === known.rings[index])) {
      for (const id of refs) referenced.add(id)
      return known.value
    }
    const value = resolveNew()
    memory.values.set(unit, { value, rings: refs.map(id => rings.get(id)) })
    return value
  }

  const { valueById, slotLists } = decodeUnits(document.units, resolveUnit)
  const placed = new Set<string>()
  const pointListIdOf = new Map<Ring, string>()
  for (const [id, ring] of rings) pointListIdOf.set(ring, id)

  function placeSlots(value: unknown): unknown {
    if (Array.isArray(value)) {
      // Point arrays are known by identity and hold no slots.
      return pointListIdOf.has(value) ? value : value.map(placeSlots)
    }
    if (!isPlainObject(value)) return value
    const slot = slotRefOf(value)
    if (slot === null) return mapRecord(value, placeSlots)
    if (placed.has(slot)) throw new PreparedSourcesError('slot_placed_twice', slot)
    placed.add(slot)
    return slotLists.get(slot as SourceSlot) ?? []
  }

  const prepared = placeSlots(resolve(document.context, 'context')) as JsonRecord
  for (const [slot, values] of slotLists) {
    if (!placed.has(slot)) attachSlot(prepared, slot, values)
  }
  for (const id of rings.keys()) {
    if (!referenced.has(id)) throw new PreparedSourcesError('unreferenced_point_list', id)
  }

  const unitIdOf = new Map<object, string>()
  for (const [id, value] of valueById) {
    if (typeof value !== 'object' || value === null || unitIdOf.has(value)) continue
    unitIdOf.set(value, id)
    if (valueUnitId(value) !== id) setValueUnitId(value, id)
  }
  return { prepared, pointListIdOf, unitIdOf }
}

function decodePointLists(
  pointLists: PointList[],
  known?: DecodeMemory['rings'],
): Map<string, Ring> {
  const rings = new Map<string, Ring>()
  for (const list of pointLists) {
    if (rings.has(list.id)) throw new PreparedSourcesError('duplicate_point_list', list.id)
    const before = known?.get(list)
    if (before) {
      rings.set(list.id, before)
      continue
    }
    if (!isPointArray(list.points)) throw new PreparedSourcesError('invalid_point_list', list.id)
    const ring = list.points.map(([x, y]): Point => [x, y])
    restoreProvenance(ring, list)
    rings.set(list.id, ring)
    known?.set(list, ring)
  }
  return rings
}

function restoreProvenance(ring: Ring, list: PointList) {
  if (list.osmSource) setOsmRingSource(ring, list.osmSource)
  else setRingOsmRef(ring, list.osmRef)
  setRingShape(ring, list.shape)
  setRingWater(ring, list.water)
  setRingTitle(ring, list.title)
  setRingLook(ring, list.look)
  setRingBoundary(ring, list.boundary)
  if (isWaterKind(list.waterKind)) setRingWaterKind(ring, list.waterKind)
  if (list.predicted) markPredicted(ring)
  if (list.osmRef && ringOsmRef(ring) !== list.osmRef) {
    throw new PreparedSourcesError('osm_ref_disagrees_with_source', list.id)
  }
  if (list.curve) setRingCurve(ring, structuredClone(list.curve))
  setRingPointListId(ring, list.id)
}

function decodeUnits(units: SourceUnit[], resolve: (unit: SourceUnit) => unknown) {
  const valueById = new Map<string, unknown>()
  const slotLists = new Map<SourceSlot, unknown[]>()
  for (const unit of units) {
    const { id, slot, value } = unit
    if (valueById.has(id)) throw new PreparedSourcesError('duplicate_unit', id)
    if (slotIndexOf(slot) < 0) throw new PreparedSourcesError('unknown_slot', slot)
    const alias = unitAliasOf(value)
    if (alias !== null && !valueById.has(alias)) {
      throw new PreparedSourcesError('alias_before_its_unit', `${id} -> ${alias}`)
    }
    const decoded = alias === null ? resolve(unit) : valueById.get(alias)
    valueById.set(id, decoded)
    const list = slotLists.get(slot)
    if (list) list.push(decoded)
    else slotLists.set(slot, [decoded])
  }
  return { valueById, slotLists }
}

/** Edits can fill a slot that the trace left out, so the context has no place for it yet. */
function attachSlot(prepared: JsonRecord, slot: SourceSlot, values: unknown[]) {
  const keys = slot.split('.')
  const last = keys.pop()!
  let parent: unknown = prepared
  for (const key of keys) {
    if (!isPlainObject(parent)) throw new PreparedSourcesError('unit_without_slot', slot)
    parent[key] ??= {}
    parent = parent[key]
  }
  if (!isPlainObject(parent)) throw new PreparedSourcesError('unit_without_slot', slot)
  const existing = parent[last] ?? []
  if (!Array.isArray(existing)) throw new PreparedSourcesError('unit_without_slot', slot)
  parent[last] = [...existing, ...values]
}
