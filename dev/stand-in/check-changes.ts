/** What the server finds wrong with a changeset before it takes it. */

import { isPair, isPlainObject } from '../../course/catalogs/json-value'
import { canonicalJson } from '../../course/draft/canonical-json'
import type { DraftChange } from '../../course/draft/draft-change'
import type { HistoryRecord } from './history-records'
import type { State } from './state'
import type { Course } from './world/course/course'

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

/**
 * The changes of what somebody changed since the base revision. One that knows what is there now
 * is meant to replace it.
 */
export function findConflicts(
  { history }: Course,
  baseRevision: unknown,
  changes: readonly DraftChange[],
  records: readonly (readonly HistoryRecord[])[],
) {
  // A client that never loaded the course knows no revision, and says 0.
  const base = Number(baseRevision) || Infinity
  const latestFirst = history
    .filter(({ version }) => Number(version) > base)
    .flatMap(({ source, changes }) => {
      const made = (changes as HistoryRecord[]).toReversed()
      return source === 'revert' ? made.map(takenBack) : made
    })
  /** Whoever takes a thing away stands against all who change it, whatever they change of it. */
  const findAgainst = (record: HistoryRecord) => {
    const ofThing = latestFirst.filter(published => isSameThing(published, record))
    const [last] = ofThing
    if (!last || (isRemoval(last) && isRemoval(record))) return undefined
    const isAgainst = isRemoval(last) || isRemoval(record)
    return isAgainst ? last : ofThing.find(({ field }) => field === record.field)
  }
  return records.flatMap((made, index) => {
    if (made.some(({ table }) => table === 'clubs')) return []
    const against = made.map(findAgainst).find(found => found !== undefined)
    if (!against) return []
    const current = valueAfter(against)
    const { from } = changes[index] as { from?: unknown }
    return canonicalJson(from ?? null) === canonicalJson(current) ? [] : [{ index, current }]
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
