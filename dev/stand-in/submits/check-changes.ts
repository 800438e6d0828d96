/** What the server finds wrong with a changeset before it takes it. */

import { isPair, isPlainObject } from '../../../course/catalogs/json-value'
import { canonicalJson } from '../../../course/draft/changes/canonical-json'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { groundSettingKey } from '../../../course/draft/shapes/ground-settings-of'
import type { State } from '../state'
import { type Course, yardageRowId } from '../world/course/course'
import { type HistoryRecord, partsOf } from './history-records'

export const isRemoval = ({ kind }: HistoryRecord) => kind === 'remove'

/**
 * Things have an id. A tee or a hole that joins or leaves the card goes by its name, and what is planted is
 * always another one.
 */
export function isSameThing(a: HistoryRecord, b: HistoryRecord): boolean {
  if (a.targetId || b.targetId) return a.targetId === b.targetId
  const nameOf = ({ before, after }: HistoryRecord) => after ?? before
  return a.table === b.table && (a.kind === 'setField' || nameOf(a) === nameOf(b))
}

/** As a change gives it in `from`. */
function valueAfter({ table, after }: HistoryRecord): unknown {
  if (table === 'directory.hole_elements' && isPair(after)) return { lon: after[0], lat: after[1] }
  if (!isPlainObject(after)) return after ?? null
  const { value, offset, deltasCm, valueText } = after
  return value ?? offset ?? deltasCm ?? valueText ?? after
}

/** A revert is recorded as the change that it took back. */
function takenBack(record: HistoryRecord): HistoryRecord {
  const opposite: Record<string, string> = { add: 'remove', remove: 'add' }
  return { ...record, after: record.before, kind: opposite[record.kind] ?? record.kind }
}

/** The rows of the card that come and go with a hole or a tee. */
function rowsOf({ holes, tees, formerTees }: Course, record: HistoryRecord): readonly unknown[] {
  const { table, targetId, before, after } = record
  const name = after ?? before
  if (targetId) return []
  if (table === 'holes') {
    const hole = holes.find(({ number }) => number === name)
    return hole ? [hole.id, ...tees.map(tee => yardageRowId(hole.id, tee))] : []
  }
  const tee = table === 'tees' && [...formerTees, ...tees].findLast(one => one.name === name)
  return tee ? [tee.id, ...holes.map(hole => yardageRowId(hole.id, tee))] : []
}

/** Two tees can't be called alike: nobody could tell whose the boxes on the holes are. */
const givesSameName = (a: HistoryRecord, b: HistoryRecord) =>
  [a, b].every(({ table, field, after }) => table === 'tees' && field === 'name' && after) &&
  a.after === b.after

/**
 * The changes of things that have been changed since the base revision. A change whose `from` is what is there
 * now is none of them: its player has seen that, and means to replace it.
 */
export function findConflicts(
  course: Course,
  baseRevision: unknown,
  changes: readonly DraftChange[],
  records: readonly (readonly HistoryRecord[])[],
  /** Removals that make room for the same shape with another type. */
  retyped: ReadonlySet<DraftChange>,
) {
  // A client that never loaded the course knows no revision, and says 0.
  const base = Number(baseRevision) || Infinity
  const latestFirst = course.history
    .filter(({ version }) => Number(version) > base)
    .flatMap(({ source, changes }) => {
      const made = (changes as HistoryRecord[]).flatMap(partsOf).toReversed()
      return source === 'revert' ? made.map(takenBack) : made
    })
  // Two players may each have been the first to set one thing.
  const settings = new Map(course.units.map(({ id, value }) => [id, groundSettingKey(value)]))
  const hasCell = (whole: HistoryRecord, { targetId }: HistoryRecord) =>
    rowsOf(course, whole).includes(targetId)
  /** Whoever takes a thing away stands against all who change it, whatever they change of it. */
  const findAgainst = (record: HistoryRecord, setting: string | undefined, isRetyped: boolean) => {
    const ofThing = latestFirst.filter(
      published =>
        isSameThing(published, record) ||
        givesSameName(published, record) ||
        hasCell(published, record) ||
        hasCell(record, published) ||
        (setting && settings.get(published.targetId ?? '') === setting),
    )
    const [last] = ofThing
    if (!last || (isRemoval(last) && isRemoval(record) && !isRetyped)) return undefined
    // Nobody knows a cell of a tee that is gone.
    if (isRemoval(last)) return hasCell(last, record) ? { ...last, after: true } : last
    if (isRemoval(record)) return last
    const { table, targetId, field } = record
    const same = ofThing.find(published => published.field === field)
    const added = ofThing.find(published => hasCell(published, record))
    const after = course.cardFields.get(`${table}:${targetId}:${field}`)
    return same ?? (added && after ? { ...added, after } : undefined)
  }
  return records.flatMap((made, index) => {
    if (made.some(({ table }) => table === 'clubs')) return []
    const { from, value } = changes[index] as { from?: unknown; value?: unknown }
    const setting = groundSettingKey(value)
    const against = made
      .flatMap(partsOf)
      .map(record => findAgainst(record, setting, retyped.has(changes[index]!)))
      .find(found => found !== undefined)
    if (!against) return []
    const current = valueAfter(against)
    // A look that was taken away again is as if nobody had set it.
    return canonicalJson(from ?? '') === canonicalJson(current ?? '') ? [] : [{ index, current }]
  })
}

const figures: Record<string, { most: number; least: number; reason: string }> = {
  par: { least: 3, most: 6, reason: 'A par is 3 to 6' },
  yardage: { least: 1, most: 1000, reason: 'A hole is at most 1,000 yards long' },
}

export function findRefused({ courses }: State, changes: readonly DraftChange[]) {
  const isListed = (listing: string) => courses.some(({ id }) => id === listing)
  return changes.flatMap((change, index) => {
    if (change.op === 'mergeListings' && !change.courseIds.every(isListed)) {
      return [{ index, reason: 'One of them is gone: somebody may have merged it already' }]
    }
    const limits = change.op === 'field' ? figures[change.field] : undefined
    const value = change.op === 'field' ? change.value : null
    const isFine =
      !limits || typeof value !== 'number' || (value >= limits.least && value <= limits.most)
    return isFine ? [] : [{ index, reason: limits.reason }]
  })
}
