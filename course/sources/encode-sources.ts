/**
 * Writes a trace result as a document: every point array once, with its provenance, and
 * every entry of a slot as a unit. Sharing is found by identity, so the encoder is also what
 * catches a reader that put one list into two records.
 */
import { type PointList, type PreparedSources, type SourceUnit, sourceSlots } from './document'
import { isPlainObject, isPointArray, type JsonRecord, jsonSafeCopy, mapRecord } from './json-value'
import type { Point, Ring } from './point'
import { PreparedSourcesError } from './prepared-sources-error'
import {
  isPredicted,
  osmRingSourceOf,
  ringBoundaryOf,
  ringCurveOf,
  ringLookOf,
  ringOsmRef,
  ringShapeOf,
  ringTitleOf,
  ringWaterKindOf,
  ringWaterOf,
} from './shape-provenance'

/** Kept beside the document: too large for it, or not data at all. */
const leftOutKeys = new Set(['heightmap', 'treeTiles', 'treeStores', 'treeSet', 'terrainTiles'])

/** The ids are provisional; `assignStableIds` gives the lasting ones. */
export function encodePreparedSources(trace: object): PreparedSources {
  const { walk, pointLists } = sourceWalker()
  const units: SourceUnit[] = []
  const writtenEntries = new Map<unknown, string>()
  const filledSlots = new Set<string>()

  for (const slot of sourceSlots) {
    const list = valueAt(trace, slot)
    if (list === undefined || list === null) continue
    if (!Array.isArray(list)) throw new PreparedSourcesError('slot_not_a_list', slot)
    filledSlots.add(slot)
    for (let index = 0; index < list.length; index++) {
      const entry: unknown = list[index]
      const path = `${slot}[${index}]`
      if (entry === undefined) throw new PreparedSourcesError('undefined_entry', path)
      const id = `${slot}#${index}`
      const written = writtenEntries.get(entry)
      if (written !== undefined) {
        units.push({ id, slot, value: { $unit: written } })
        continue
      }
      if (isPlainObject(entry)) writtenEntries.set(entry, id)
      units.push({ id, slot, value: walk(entry, path) })
    }
  }

  const kept = Object.entries(trace).filter(([key]) => !leftOutKeys.has(key))
  const slotRefs = new Set<unknown>()
  const withSlotRefs = (record: object, path: string): JsonRecord =>
    mapRecord(record, (value, key) => {
      const memberPath = path + key
      if (filledSlots.has(memberPath)) {
        const ref = { $slot: memberPath }
        slotRefs.add(ref)
        return ref
      }
      return isPlainObject(value) ? withSlotRefs(value, `${memberPath}.`) : value
    })
  const context = walk(withSlotRefs(Object.fromEntries(kept), ''), 'context', slotRefs)
  return { version: 1, context: context as JsonRecord, units, pointLists }
}

function valueAt(root: object, path: string): unknown {
  let value: unknown = { ...root }
  for (const key of path.split('.')) {
    if (!isPlainObject(value) || !Object.hasOwn(value, key)) return undefined
    value = value[key]
  }
  return value
}

function sourceWalker() {
  const pointLists: PointList[] = []
  const pointListIds = new Map<Ring, string>()
  const met = new Set<object>()

  function walk(value: unknown, path: string, slotRefs?: ReadonlySet<unknown>): unknown {
    if (value === null || typeof value === 'boolean' || typeof value === 'string') return value
    if (slotRefs?.has(value)) return { ...(value as object) }
    if (typeof value === 'number') {
      if (!Number.isFinite(value)) throw new PreparedSourcesError('non_finite_number', path)
      return value
    }
    if (isPointArray(value)) return { $pts: pointListIds.get(value) ?? addPointList(value, path) }
    if (Array.isArray(value)) {
      if (met.has(value)) throw new PreparedSourcesError('shared_list', path)
      met.add(value)
      return Array.from(value, (entry, index) => walk(entry, `${path}[${index}]`, slotRefs))
    }
    if (!isPlainObject(value)) {
      throw new PreparedSourcesError('unsupported_value', `${path}: ${typeof value}`)
    }
    if (met.has(value) && Object.values(value).some(isObject)) {
      throw new PreparedSourcesError('shared_object', path)
    }
    met.add(value)
    return mapRecord(value, (member, key) => {
      const memberPath = `${path}.${key}`
      if (key.startsWith('$')) throw new PreparedSourcesError('reserved_key', memberPath)
      return member === undefined ? undefined : walk(member, memberPath, slotRefs)
    })
  }

  function addPointList(ring: Ring, path: string): string {
    const id = `pts#${pointLists.length}`
    const points = ring.map(([x, y]): Point => {
      if (!Number.isFinite(x) || !Number.isFinite(y)) {
        throw new PreparedSourcesError('non_finite_number', path)
      }
      return [x, y]
    })
    pointListIds.set(ring, id)
    pointLists.push({ id, points, ...provenanceOf(ring) })
    return id
  }

  return { walk, pointLists }
}

const isObject = (value: unknown) => typeof value === 'object' && value !== null

function provenanceOf(ring: Ring): Omit<PointList, 'id' | 'points'> {
  const data = {
    osmRef: ringOsmRef(ring),
    osmSource: osmRingSourceOf(ring),
    curve: ringCurveOf(ring),
    shape: ringShapeOf(ring),
    water: ringWaterOf(ring),
    waterKind: ringWaterKindOf(ring),
    predicted: isPredicted(ring) || undefined,
    title: ringTitleOf(ring),
    look: ringLookOf(ring),
    boundary: ringBoundaryOf(ring),
  }
  return jsonSafeCopy(mapRecord(data, datum => datum || undefined))
}
