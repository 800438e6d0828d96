/** What the server finds wrong with a changeset before it takes it. */

import { isPair, isPlainObject } from '../../course/catalogs/json-value'
import { canonicalJson } from '../../course/draft/canonical-json'
import type { DraftChange } from '../../course/draft/draft-change'
import type { HistoryRecord } from './history-records'
import type { Course } from './world/course/course'

/** The same for all changes of one thing. */
export const nameOf = ({ table, field, targetId, after }: HistoryRecord) =>
  `${table} ${targetId ?? partOfCourse(after)} ${field}`

/** Which picture, piece of ground or shape is set. */
function partOfCourse(after: unknown): string {
  if (!isPlainObject(after)) return ''
  const { overlay, row, col, attribute } = after
  return canonicalJson([overlay, row, col, attribute])
}

/** Whoever takes a thing away stands against all who change it, whatever they change of it. */
const thingOf = ({ table, targetId }: HistoryRecord) => targetId && `${table} ${targetId}`
const isRemoval = ({ kind }: HistoryRecord) => kind === 'remove'

/** What is planted anew has no name to go by, and is never what somebody else has planted. */
const isPlanted = ({ table, kind, targetId, after }: HistoryRecord) =>
  (table === 'directory.tree_tiles' || table === 'directory.scenery_pieces') &&
  !targetId &&
  (kind === 'add' || (isPlainObject(after) && after.op === 'area' && !after.areaId))

/** A revert is recorded as the change that it took back. */
function takenBack(record: HistoryRecord): HistoryRecord {
  const { table, kind, before } = record
  const after = table === 'course.look' ? { value: before } : before
  const opposite: Record<string, string> = { add: 'remove', remove: 'add' }
  return { ...record, after, kind: opposite[kind] ?? kind }
}

/** As a change gives it in `from`. */
function presentValue({ table, after }: HistoryRecord): unknown {
  if (table === 'course.look') return isPlainObject(after) ? after.value : null
  return table === 'directory.hole_elements' && isPair(after)
    ? { lon: after[0], lat: after[1] }
    : (after ?? null)
}

/**
 * The changes of what somebody changed since the base revision. One that knows what is there now
 * is meant to replace it.
 */
export function findConflicts(
  course: Course,
  baseRevision: unknown,
  changes: readonly DraftChange[],
  records: readonly (readonly HistoryRecord[])[],
) {
  // A client that never loaded the course knows no revision, and says 0.
  const base = Number(baseRevision) || Infinity
  const current = new Map<string, unknown>()
  const lastOf = new Map<string, HistoryRecord>()
  for (const { version, source, changes: made } of course.history.toReversed()) {
    if (Number(version) <= base) continue
    for (const published of made as HistoryRecord[]) {
      const record = source === 'revert' ? takenBack(published) : published
      current.set(nameOf(published), presentValue(record))
      const thing = thingOf(record)
      if (thing) lastOf.set(thing, record)
    }
  }
  const presentFor = (record: HistoryRecord) => {
    if (isPlanted(record)) return undefined
    if (current.has(nameOf(record))) return { now: current.get(nameOf(record)) }
    const last = lastOf.get(thingOf(record) ?? '')
    const isAgainst = last && isRemoval(last) !== isRemoval(record)
    return isAgainst ? { now: presentValue(last) } : undefined
  }
  const isGone = (record: HistoryRecord) => {
    const last = lastOf.get(thingOf(record) ?? '')
    return last !== undefined && isRemoval(last)
  }
  return records.flatMap((made, index) => {
    const clash = made.map(presentFor).find(present => present !== undefined)
    const isGoneAnyway = made.some(record => isRemoval(record) && isGone(record))
    if (!clash || isGoneAnyway) return []
    const { now } = clash
    const { from } = changes[index] as { from?: unknown }
    return canonicalJson(from ?? null) === canonicalJson(now) ? [] : [{ index, current: now }]
  })
}

const figures: Record<string, { most: number; least: number; reason: string }> = {
  par: { least: 3, most: 6, reason: 'A par is 3 to 6' },
  yardage: { least: 1, most: 1000, reason: 'A hole is at most 1,000 yards long' },
}

export function findRefused(changes: readonly DraftChange[]) {
  return changes.flatMap((change, index) => {
    const limits = change.op === 'field' ? figures[change.field] : undefined
    const value = change.op === 'field' ? change.value : null
    const isFine =
      !limits || typeof value !== 'number' || (value >= limits.least && value <= limits.most)
    return isFine ? [] : [{ index, reason: limits.reason }]
  })
}
