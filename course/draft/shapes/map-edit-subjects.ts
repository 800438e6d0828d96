/**
 * A draft holds thousands of map edits, one for every drag of a node. This finds what each of
 * them is about, so that they can be told, and taken back, as one change per thing.
 */

import { byId } from '../../basics/by-id'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { isPlainObject } from '../../catalogs/json-value'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import { groundSettingKey, groundSettingUnits } from './ground-settings-of'
import { hiddenOpenings } from './openings'
import { slotLabels } from './shape-nouns'
import { sameHoleButNumber } from './untold-edits'

export type PointsEdit = Extract<SourceEdit, { op: 'points' }>

export const holesRenumbered = 'holes:renumbered'

export interface MapOpSubjects {
  /** One for each edit, in order: a unit's id, or a key for what is no single unit. */
  subjects: string[]
  slotOf: Lookup<string>
  valueOf: Lookup<unknown>
  /** The tee pads that a player moved. */
  padMarked: Set<string>
  /** By subject, the last edit of each of its point lists. */
  pointsOf: Map<string, Map<string, PointsEdit>>
  unitsOf: Map<string, Set<string>>
  /** The unit that took a subject's place in another slot. */
  retyped: Map<string, { unitId: string; slot: string; value: unknown }>
  inStored: Pick<ReadonlySet<string>, 'has'>
  /** The units that are gone in the end: what became another kind may be itself again. */
  removed: ReadonlySet<string>
}

/** Laid over the stored course, which is much larger than any draft. */
type Lookup<Value> = {
  get(id: string): Value | undefined
  has(id: string): boolean
  set(id: string, value: Value): void
}

function layered<Value>(stored: ReadonlyMap<string, Value>): Lookup<Value> {
  const changed = new Map<string, Value>()
  return {
    get: id => (changed.has(id) ? changed.get(id) : stored.get(id)),
    has: id => changed.has(id) || stored.has(id),
    set: (id, value) => void changed.set(id, value),
  }
}

/** Sources never change, so that each course is searched once. */
export const storedTables = memoizePerRecord((sources: PreparedSources) => {
  const { units, pointLists } = sources
  const listOf = byId(pointLists)
  const ownerOf = new Map<string, string>()
  for (const { id, value } of units) {
    for (const pointsId of pointListRefsOf(value)) {
      if (!ownerOf.has(pointsId)) ownerOf.set(pointsId, id)
    }
  }
  return {
    ownerOf,
    slotOf: new Map<string, string>(units.map(({ id, slot }) => [id, slot])),
    valueOf: new Map(units.map(({ id, value }) => [id, value])),
    listOf,
    /** They are told with what hides them. */
    openings: hiddenOpenings(sources),
  }
})

export function mapOpSubjects(
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): MapOpSubjects {
  const stored = storedTables(sources)
  const slotOf = layered(stored.slotOf)
  const latestValues = layered(stored.valueOf)
  const ownerOf = layered(stored.ownerOf)
  const removed = new Set<string>()
  for (const edit of edits) {
    if (edit.op === 'remove' && !stored.openings.has(edit.unitId)) removed.add(edit.unitId)
    else if (edit.op === 'add') removed.delete(edit.unitId)
  }
  const table: MapOpSubjects = {
    subjects: [],
    slotOf,
    valueOf: latestValues,
    padMarked: new Set(),
    pointsOf: new Map(),
    unitsOf: new Map(),
    retyped: new Map(),
    inStored: stored.slotOf,
    removed,
  }
  const own = (pointsId: string, unitId: string) => {
    if (!ownerOf.has(pointsId)) ownerOf.set(pointsId, unitId)
  }
  const tied = new Map([...stored.openings].map(([opening, { id }]) => [opening, id]))
  const unset = groundSettingUnits(sources.units).filter(({ id }) => removed.has(id))
  // A setting leaves with its shape. Two players may each have been the first to make it.
  const lastOf = new Map(unset.map(({ id, value }) => [groundSettingKey(value), id]))
  for (const { id, value } of unset) {
    const shape = stored.ownerOf.get(value.shape ?? '') ?? ''
    const subject = removed.has(shape) ? shape : lastOf.get(groundSettingKey(value))!
    if (subject !== id) tied.set(id, subject)
  }

  /** Units that share an outline under the same noun are told as one shape. */
  const canonicalUnit = (unitId: string) => {
    const [pointsId] = pointListRefsOf(latestValues.get(unitId))
    const owner = pointsId === undefined ? undefined : ownerOf.get(pointsId)
    if (owner === undefined) return unitId
    const noun = slotLabels.get(slotOf.get(owner) ?? '')
    return noun && noun === slotLabels.get(slotOf.get(unitId) ?? '') ? owner : unitId
  }

  const subjectOfAdded = (edit: Extract<SourceEdit, { op: 'add' }>) => {
    const { unitId, slot, value, pointLists } = edit
    const movedPad =
      isPlainObject(value) && value.key === 'teePad.moved' && typeof value.shape === 'string'
        ? ownerOf.get(value.shape)
        : undefined
    if (movedPad !== undefined) {
      tied.set(unitId, movedPad)
      table.padMarked.add(movedPad)
      return movedPad
    }
    const refs = pointListRefsOf(value)
    const replaced =
      pointLists.length === 0
        ? refs.map(id => ownerOf.get(id)).find(owner => owner !== undefined && removed.has(owner))
        : undefined
    if (replaced !== undefined) {
      table.retyped.set(replaced, { unitId, slot, value })
      tied.set(unitId, replaced)
      return replaced
    }
    slotOf.set(unitId, slot)
    latestValues.set(unitId, value)
    for (const { id } of pointLists) ownerOf.set(id, unitId)
    for (const id of refs) own(id, unitId)
    return canonicalUnit(unitId)
  }

  const subjectOf = (edit: SourceEdit): string => {
    const subject = tied.get(ownIdOf(edit))
    if (subject !== undefined) {
      const retyped = table.retyped.get(subject)
      if (retyped && 'unitId' in edit && retyped.unitId === edit.unitId) {
        if (edit.op === 'unit') retyped.value = edit.value
        // Deleted after all.
        if (edit.op === 'remove') table.retyped.delete(subject)
      }
      return subject
    }
    switch (edit.op) {
      case 'points': {
        const { pointsId } = edit
        const owner = ownerOf.get(pointsId) ?? pointsId
        entryOf(table.pointsOf, owner, () => new Map()).set(pointsId, edit)
        return owner
      }
      case 'add':
        return subjectOfAdded(edit)
      case 'unit': {
        const { unitId, value } = edit
        const renumbered =
          slotOf.get(unitId) === 'osmGolf.holes' &&
          sameHoleButNumber(latestValues.get(unitId), value)
        latestValues.set(unitId, value)
        const subject = renumbered ? holesRenumbered : canonicalUnit(unitId)
        entryOf(table.unitsOf, subject, () => new Set()).add(unitId)
        return subject
      }
      case 'remove':
        return canonicalUnit(edit.unitId)
      case 'slots': {
        const refill = `slots:${edit.editId}`
        const brought = [...edit.slots.flatMap(slot => slot.units), ...edit.pointLists]
        for (const { id } of brought) tied.set(id, refill)
        return refill
      }
    }
  }

  for (const edit of edits) table.subjects.push(subjectOf(edit))
  return table
}

function entryOf<Value>(map: Map<string, Value>, key: string, make: () => Value): Value {
  const value = map.get(key) ?? make()
  map.set(key, value)
  return value
}

/** What an edit is an edit of. */
export function ownIdOf(edit: SourceEdit): string {
  if (edit.op === 'points') return edit.pointsId
  return edit.op === 'slots' ? edit.editId : edit.unitId
}

/** The ids by which edits of the same thing are recognised. */
function editIdsOf(edit: SourceEdit): string[] {
  const brought = edit.op === 'add' ? edit.pointLists.map(list => list.id) : []
  return [ownIdOf(edit), ...brought]
}

type Batches = readonly (readonly SourceEdit[])[]

/** The batches without everything that was done to the given subjects. */
export function dropSubjects(
  sources: PreparedSources,
  batches: Batches,
  subjects: Iterable<string>,
): SourceEdit[][] {
  const dropped = new Set(subjects)
  const table = mapOpSubjects(sources, batches.flat())
  let position = 0
  return batches
    .map(batch => batch.filter(() => !dropped.has(table.subjects[position++]!)))
    .filter(batch => batch.length > 0)
}

/** The subjects of all edits in the batches that touch the same ids as the given ones. */
export function subjectsTouchedBy(
  sources: PreparedSources,
  batches: Batches,
  edits: readonly SourceEdit[],
): string[] {
  const touched = new Set(edits.flatMap(editIdsOf))
  const all = batches.flat()
  const { subjects } = mapOpSubjects(sources, all)
  return [
    ...new Set(subjects.filter((_, index) => editIdsOf(all[index]!).some(id => touched.has(id)))),
  ]
}
