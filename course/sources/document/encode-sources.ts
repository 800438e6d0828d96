/**
 * Writes a trace result as a document: every point array once, with its provenance, and
 * every entry of a slot as a unit. Sharing is found by identity, so the encoder is also what
 * catches a reader that put one list into two records.
 */

import {
  isPlainObject,
  isPointArray,
  type JsonRecord,
  jsonSafeCopy,
  mapRecord,
} from '../../catalogs/json-value'
import { sourceSlots } from '../../catalogs/surfaces/source-slots'
import type { Point, Ring } from '../../geometry/point'
import type { PointList, PreparedSources, SourceUnit } from './prepared-sources'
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

/** Gives the parts of a document their ids as they are written. `index` counts within all lists or the slot. */
export type SourceIds = {
  ofPointList: (list: Omit<PointList, 'id'>, index: number) => string
  ofUnit: (unit: Omit<SourceUnit, 'id'>, index: number) => string
}

const provisionalIds: SourceIds = {
  ofPointList: (_, index) => `pts#${index}`,
  ofUnit: ({ slot }, index) => `${slot}#${index}`,
}

/** The ids are provisional unless `stableIds` gives the lasting ones. */
export function encodePreparedSources(trace: object, ids = provisionalIds): PreparedSources {
  const { walk, pointLists } = sourceWalker(ids)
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
      if (entry === undefined) {
        throw new PreparedSourcesError('undefined_entry', `${slot}[${index}]`)
      }
      const written = writtenEntries.get(entry)
      const value = written === undefined ? walk(entry, `${slot}[${index}]`) : { $unit: written }
      const id = ids.ofUnit({ slot, value }, index)
      if (written === undefined && isPlainObject(entry)) writtenEntries.set(entry, id)
      units.push({ id, slot, value })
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

/** Of a new version, most rings are those of the trace before, and so are their lists. */
const listsWritten = new WeakMap<Ring, PointList>()

function sourceWalker(ids: SourceIds) {
  const pointLists: PointList[] = []
  const pointListIds = new Map<Ring, string>()
  const met = new Set<object>()
  // Only faults need the way to a value, so it is put into words no sooner.
  const steps: (string | number)[] = []
  const fault = (code: string, detail = '') =>
    new PreparedSourcesError(
      code,
      steps
        .map((step, index) => (typeof step === 'number' ? `[${step}]` : index ? `.${step}` : step))
        .join('') + detail,
    )

  function walkMember(value: unknown, step: string | number, slotRefs?: ReadonlySet<unknown>) {
    steps.push(step)
    const walked = walk(value, slotRefs)
    steps.pop()
    return walked
  }

  function walk(value: unknown, slotRefs?: ReadonlySet<unknown>): unknown {
    if (value === null || typeof value === 'boolean' || typeof value === 'string') return value
    if (slotRefs?.has(value)) return { ...(value as object) }
    if (typeof value === 'number') {
      if (!Number.isFinite(value)) throw fault('non_finite_number')
      return withoutNegativeZero(value)
    }
    if (isPointArray(value)) return { $pts: pointListIds.get(value) ?? addPointList(value) }
    if (Array.isArray(value)) {
      if (met.has(value)) throw fault('shared_list')
      met.add(value)
      return Array.from(value, (entry, index) => walkMember(entry, index, slotRefs))
    }
    if (!isPlainObject(value)) {
      throw fault('unsupported_value', `: ${typeof value}`)
    }
    if (met.has(value) && Object.values(value).some(isObject)) {
      throw fault('shared_object')
    }
    met.add(value)
    return mapRecord(value, (member, key) => {
      if (key.startsWith('$')) throw fault('reserved_key', `.${key}`)
      return member === undefined ? undefined : walkMember(member, key, slotRefs)
    })
  }

  function addPointList(ring: Ring): string {
    let list = listsWritten.get(ring) ?? { id: '', points: pointsOf(ring), ...provenanceOf(ring) }
    const id = ids.ofPointList(list, pointLists.length)
    if (id !== list.id) list = { ...list, id }
    listsWritten.set(ring, list)
    pointListIds.set(ring, id)
    pointLists.push(list)
    return id
  }

  const pointsOf = (ring: Ring) =>
    ring.map(([x, y]): Point => {
      if (!Number.isFinite(x) || !Number.isFinite(y)) {
        throw fault('non_finite_number')
      }
      return [withoutNegativeZero(x), withoutNegativeZero(y)]
    })

  return { walk: walkMember, pointLists }
}

/** JSON has no negative zero. */
const withoutNegativeZero = (value: number) => value + 0

const isObject = (value: unknown) => typeof value === 'object' && value !== null

const provenance = {
  osmRef: ringOsmRef,
  osmSource: osmRingSourceOf,
  curve: ringCurveOf,
  shape: ringShapeOf,
  water: ringWaterOf,
  waterKind: ringWaterKindOf,
  predicted: isPredicted,
  title: ringTitleOf,
  look: ringLookOf,
  boundary: ringBoundaryOf,
} satisfies { [Key in keyof PointList]?: (ring: Ring) => unknown }

const provenanceFields = Object.entries(provenance)

function provenanceOf(ring: Ring): Omit<PointList, 'id' | 'points'> {
  const found: JsonRecord = {}
  for (const [field, read] of provenanceFields) {
    const datum = read(ring)
    if (datum) found[field] = jsonSafeCopy(datum)
  }
  return found
}
