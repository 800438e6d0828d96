/**
 * Rebuilds the trace object from a document. Every point list becomes one array that all its
 * references share, with its provenance put back.
 */

import { addTo } from '../../basics/add-to'
import { isPlainObject, isPointArray, type JsonRecord, mapRecord } from '../../catalogs/json-value'
import { isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import { type SourceSlot, slotIndexOf } from '../../catalogs/surfaces/source-slots'
import type { Point, Ring } from '../../geometry/point'
import { isWaterKind } from '../map/water-tags'
import type { PointList, PreparedSources, SourceUnit } from './prepared-sources'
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
import { pointListRefsOf, pointListUsers, refOf, slotRefOf, unitAliasOf } from './source-refs'

/** Tells ids by identity. What was decoded before keeps its own, so a later edit changes no answer. */
export type IdsOf<Value extends object> = Pick<WeakMap<Value, string>, 'get' | 'has'>

export type DecodedSources = {
  prepared: JsonRecord
  pointListIdOf: IdsOf<Ring>
  /** A value that several units share belongs to the first of them. */
  unitIdOf: IdsOf<object>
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
  /** The newest document. Its maps of ids go on to the next one with the same units. */
  last?: {
    document: PreparedSources
    pointListIdOf: WeakMap<Ring, string>
    unitIdOf: WeakMap<object, string>
    rings: Map<string, Ring>
    slotLists: ReadonlyMap<SourceSlot, unknown[]>
    places: ReadonlyMap<string, UnitPlace>
  }
}

type UnitPlace = {
  unit: SourceUnit
  /** Among all units, and in the list of its slot. */
  order: number
  place: number
  hasAlias: boolean
}

export const newDecodeMemory = (): DecodeMemory => ({ rings: new WeakMap(), values: new WeakMap() })

export function decodePreparedSources(
  document: PreparedSources,
  memory?: DecodeMemory,
): DecodedSources {
  if (document.version !== 1) {
    throw new PreparedSourcesError('unknown_version', String(document.version))
  }
  const moved = memory && decodeMovedPoints(document, memory)
  if (moved) return moved

  const rings = decodePointLists(document.pointLists, memory?.rings)
  const referenced = new Set<string>()
  const resolve = refResolver(rings, referenced, memory !== undefined)
  const { valueById, slotLists, places } = decodeUnits(document.units, unit =>
    resolveUnit(unit, rings, resolve, memory, referenced),
  )
  const pointListIdOf = new WeakMap<Ring, string>()
  for (const [id, ring] of rings) pointListIdOf.set(ring, id)
  const prepared = placeSlots(resolve(document.context, 'context'), slotLists, pointListIdOf)
  for (const id of rings.keys()) {
    if (!referenced.has(id)) throw new PreparedSourcesError('unreferenced_point_list', id)
  }

  const unitIdOf = new WeakMap<object, string>()
  for (const [id, value] of valueById) nameValue(value, id, unitIdOf)
  if (memory) memory.last = { document, rings, slotLists, places, pointListIdOf, unitIdOf }
  return { prepared, pointListIdOf, unitIdOf }
}

/**
 * The way of most edits: the units are those of the document before and only points have moved.
 * None when more has changed.
 */
function decodeMovedPoints(
  document: PreparedSources,
  memory: DecodeMemory,
): DecodedSources | undefined {
  const { last } = memory
  const { units, context, pointLists } = document
  if (last?.document.units !== units || last.document.context !== context) return undefined
  const before = last.document.pointLists
  if (before.length !== pointLists.length) return undefined
  const moved = pointLists.filter((list, index) => list !== before[index])
  if (pointLists.some(({ id }, index) => id !== before[index]!.id)) return undefined

  const { rings, places, pointListIdOf, unitIdOf } = last
  const users = pointListUsers(units)
  const touched = [...new Set(moved.flatMap(({ id }) => users.get(id) ?? []))]
    .map(id => ({ id, ...places.get(id)! }))
    .sort((a, b) => a.order - b.order)
  if (touched.some(({ hasAlias }) => hasAlias)) return undefined

  // A failure leaves the maps half changed, so they are forgotten until all has gone well.
  memory.last = undefined
  for (const list of moved) {
    const ring = decodePointList(list, memory.rings)
    rings.set(list.id, ring)
    pointListIdOf.set(ring, list.id)
  }
  const slotLists = new Map(last.slotLists)
  for (const slot of new Set(touched.map(({ unit }) => unit.slot))) {
    slotLists.set(slot, [...last.slotLists.get(slot)!])
  }
  const resolve = refResolver(rings)
  for (const { id, unit, place } of touched) {
    const value = resolveUnit(unit, rings, resolve, memory)
    slotLists.get(unit.slot)![place] = value
    nameValue(value, id, unitIdOf)
  }
  const prepared = placeSlots(resolve(context, 'context'), slotLists, pointListIdOf)
  memory.last = { document, rings, slotLists, places, pointListIdOf, unitIdOf }
  return { prepared, pointListIdOf, unitIdOf }
}

type Resolve = (value: unknown, path: string) => unknown

/** Puts the rings in the place of their references, and notes which were asked for. */
function refResolver(
  rings: ReadonlyMap<string, Ring>,
  referenced?: Set<string>,
  /** Whether what holds no reference may be the document's own. */
  isShared = true,
): Resolve {
  return function resolve(value: unknown, path: string): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (isShared && !hasReservedKey(value)) return value
    if (Array.isArray(value)) {
      return value.map((entry, index) => resolve(entry, `${path}[${index}]`))
    }
    const pointListId = refOf(value, '$pts')
    if (pointListId !== undefined) {
      const ring = typeof pointListId === 'string' ? rings.get(pointListId) : undefined
      if (!ring) {
        throw new PreparedSourcesError('missing_point_list', `${path}: ${String(pointListId)}`)
      }
      referenced?.add(pointListId as string)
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
}

function hasReservedKey(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(value)) return value.some(hasReservedKey)
  return Object.keys(value).some(
    key => key.startsWith('$') || hasReservedKey((value as JsonRecord)[key]),
  )
}

function resolveUnit(
  unit: SourceUnit,
  rings: ReadonlyMap<string, Ring>,
  resolve: Resolve,
  memory?: DecodeMemory,
  referenced?: Set<string>,
): unknown {
  const resolveNew = () => resolve(unit.value, `${unit.slot}#${unit.id}`)
  if (!memory) return resolveNew()
  const refs = pointListRefsOf(unit.value)
  const known = memory.values.get(unit)
  if (known && refs.every((id, index) => rings.get(id) === known.rings[index])) {
    for (const id of refs) referenced?.add(id)
    return known.value
  }
  const value = resolveNew()
  memory.values.set(unit, { value, rings: refs.map(id => rings.get(id)) })
  return value
}

/** A value that several units share belongs to the first of them. */
function nameValue(value: unknown, id: string, unitIdOf: WeakMap<object, string>) {
  if (typeof value !== 'object' || value === null || unitIdOf.has(value)) return
  unitIdOf.set(value, id)
  if (valueUnitId(value) !== id) setValueUnitId(value, id)
}

function placeSlots(
  context: unknown,
  slotLists: ReadonlyMap<SourceSlot, unknown[]>,
  pointListIdOf: IdsOf<Ring>,
): JsonRecord {
  const placed = new Set<string>()
  const place = (value: unknown): unknown => {
    if (Array.isArray(value)) {
      // Point arrays are known by identity and hold no slots.
      return pointListIdOf.has(value) ? value : value.map(place)
    }
    if (!isPlainObject(value)) return value
    const slot = slotRefOf(value)
    if (slot === null) return mapRecord(value, place)
    if (placed.has(slot)) throw new PreparedSourcesError('slot_placed_twice', slot)
    placed.add(slot)
    return valuesOf(slot as SourceSlot, slotLists.get(slot as SourceSlot))
  }
  const prepared = place(context) as JsonRecord
  for (const [slot, values] of slotLists) {
    if (!placed.has(slot)) attachSlot(prepared, slot, valuesOf(slot, values))
  }
  return prepared
}

/** Everyone reads all ground settings, so a single damaged one would stop them all. */
const valuesOf = (slot: SourceSlot, values: unknown[] = []): unknown[] =>
  slot === 'groundSettings' ? values.filter(isGroundSetting) : values

function decodePointLists(
  pointLists: PointList[],
  known?: DecodeMemory['rings'],
): Map<string, Ring> {
  const rings = new Map<string, Ring>()
  for (const list of pointLists) {
    if (rings.has(list.id)) throw new PreparedSourcesError('duplicate_point_list', list.id)
    rings.set(list.id, decodePointList(list, known))
  }
  return rings
}

function decodePointList(list: PointList, known?: DecodeMemory['rings']): Ring {
  const before = known?.get(list)
  if (before) return before
  if (!isPointArray(list.points)) throw new PreparedSourcesError('invalid_point_list', list.id)
  // Two lists may hold the same points, but what is known about a ring is its own.
  const ring = known ? [...list.points] : list.points.map(([x, y]): Point => [x, y])
  restoreProvenance(ring, list)
  known?.set(list, ring)
  return ring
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
  const places = new Map<string, UnitPlace>()
  for (const [order, unit] of units.entries()) {
    const { id, slot, value } = unit
    if (valueById.has(id)) throw new PreparedSourcesError('duplicate_unit', id)
    if (slotIndexOf(slot) < 0) throw new PreparedSourcesError('unknown_slot', slot)
    const alias = unitAliasOf(value)
    if (alias !== null && !valueById.has(alias)) {
      throw new PreparedSourcesError('alias_before_its_unit', `${id} -> ${alias}`)
    }
    const decoded = alias === null ? resolve(unit) : valueById.get(alias)
    valueById.set(id, decoded)
    addTo(slotLists, slot, decoded)
    // Only units with point lists are ever looked up, and half of a course are trees.
    if (pointListRefsOf(value).length > 0) {
      places.set(id, { unit, order, place: slotLists.get(slot)!.length - 1, hasAlias: false })
    }
    const aliased = alias === null ? undefined : places.get(alias)
    if (aliased) aliased.hasAlias = true
  }
  return { valueById, slotLists, places }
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
