/** Puts each kind of published change back; `plants-put-back.ts` does so with what is planted. */

import { isPair, isPlainObject } from '../../../course/catalogs/json-value'
import type {
  CanvasChange,
  CardValue,
  DraftChange,
  LayoutOp,
  Surroundings,
} from '../../../course/draft/changes/draft-change'
import { layoutElementOfKey } from '../../../course/draft/words/layout-words'
import type { Ring } from '../../../course/geometry/point'
import type { CurveRecord } from '../../../course/sources/document/prepared-sources'
import { slotSurfaceKind } from '../../../course/sources/golf/golf-surface-kinds'
import type { HoleElement } from '../../../server/types/directory-course'
import { outlineOfShape } from '../courses/outline-of-shape'
import { changeClub } from '../courses/shared-club'
import type { State } from '../state'
import type { Course } from '../world/course/course'
import { applyChanges, moveSettings } from './apply-changes'
import { removeTee, renameTee, reorderHoles } from './changed-card'
import { joinPieces } from './golf-shapes'
import { type HistoryRecord, partsOf } from './history-records'
import { dropRow, isWhole, pointListOf, putRowBack } from './map-rows'
import { mergedListings, partListings } from './merges'

type PutBack = (course: Course, change: HistoryRecord, state: State) => void

const putBackByTable: Record<string, PutBack> = {
  clubs(course, change, state) {
    const { kind, targetId: rowId = '', field, before } = change
    if (kind === 'add') takeFormerClub(course)
    else changeClub(state, { rowId, field, value: plain(before) as CardValue })
  },
  courses(course, change) {
    if (change.field === 'clubId') takeFormerClub(course)
    else putCellBack(course, change)
  },
  tees(course, change) {
    const { kind, before, after } = change
    if (kind === 'add') removeTee(course.tees, after)
    else if (kind === 'remove') course.tees.push(...removeTee(course.formerTees, before))
    else if (change.field === 'name') renameTee(course, change.targetId ?? '', String(before))
    else putCellBack(course, change)
  },
  holes(course, change) {
    if (change.kind !== 'add') putCellBack(course, change)
    else course.holes = course.holes.filter(({ number }) => number !== change.after)
  },
  hole_tees: putCellBack,
  'directory.hole_order': putOrderBack,
  'directory.hole_elements': (course, change) => applyChanges(course, elementPutBack(change)),
  'directory.golf_shapes': putShapeBack,
  'directory.features': putThingBack,
  'directory.landmarks': putThingBack,
  'directory.feature_fields'(course, { kind, targetId = '', before }) {
    const shape = course.golf.find(({ id }) => id === targetId)
    if (shape) shape.kind = slotSurfaceKind('groundBands', before) ?? shape.kind
    else if (kind === 'add') dropRow(course, targetId)
    else putRowBack(course, targetId)
  },
  [mergedListings]: (course, change, state) => partListings(state, course, change),
}

export function putBack(course: Course, change: HistoryRecord, state: State) {
  for (const part of partsOf(change).toReversed()) {
    if (part.table.startsWith('course.')) applyChanges(course, settingPutBack(part))
    else putBackByTable[part.table]?.(course, part, state)
  }
}

const plain = (value: unknown) =>
  (isPlainObject(value) && 'value' in value ? value.value : value) ?? null

function putCellBack(course: Course, { table, targetId, field, before }: HistoryRecord) {
  const cell = { table, rowId: targetId, field, value: plain(before) }
  applyChanges(course, [{ op: 'field', ...cell } as DraftChange])
}

function takeFormerClub(course: Course) {
  course.club = course.formerClubs.pop() ?? course.club
}

/** Where a setting has its value, and what stands for none. */
const valueKeys = { value: '', offset: null, deltasCm: [] }

function settingPutBack({ table, before, after }: HistoryRecord): DraftChange[] {
  const op = table.slice('course.'.length)
  if (op === 'canvas') return isPlainObject(before) ? [{ ...before, op } as CanvasChange] : []
  if (op === 'surroundings') {
    const { mode, ...sizes } = (before ?? { mode: 'auto' }) as Surroundings
    // Automatic ones go by the footprint.
    return [{ op, mode, ...(mode === 'manual' && sizes) }]
  }
  return Object.entries(valueKeys).flatMap(([key, none]) =>
    isPlainObject(after) && key in after
      ? ({ ...after, op, [key]: plain(before) ?? none } as DraftChange)
      : [],
  )
}

function putOrderBack(course: Course, { after }: HistoryRecord) {
  const { order } = after as { order: number[] }
  const numbers = course.holes.map(({ number }) => number)
  reorderHoles(
    course,
    // Holes that were added since stay.
    numbers.map(number => numbers[order.indexOf(number)] ?? number),
  )
}

function putThingBack(course: Course, { kind, targetId = '' }: HistoryRecord) {
  if (kind === 'add') dropRow(course, targetId)
  // It may have been taken away under two of its names.
  else if (!isWhole(course, targetId)) putRowBack(course, targetId)
}

type StoredRing = { coordinates?: Ring[]; ring?: number; curve?: CurveRecord }

function putShapeBack(course: Course, { targetId = '', field, before, after }: HistoryRecord) {
  const shape = course.golf.find(({ id }) => id === targetId)
  if (!shape) return
  joinPieces(course, shape)
  if (field === 'shape') {
    shape.removed = true
    // It may have been another type of a stored shape, which has its name and style again.
    const outline = pointListOf(after)
    if (outline) moveSettings(course, new Map([[outlineOfShape(course.id, targetId), outline]]))
  }
  if (field === 'deleted') shape.removed = false
  const record = (before ?? {}) as StoredRing & { geometry?: StoredRing }
  const { coordinates, ring = 0, curve } = record.geometry ?? record
  const stored = shape.rings[ring]
  if (field !== 'geometry' || !coordinates?.[0] || !stored) return
  stored.points = coordinates[0]
  if (curve) stored.curve = curve
  else delete stored.curve
}

/** The change of the layout that undoes this one. */
function elementPutBack(record: HistoryRecord) {
  const { targetId: key, kind, field, before, after, subject } = record
  const made = (change: LayoutOp) => [change]
  if (!key) return []
  const { holeNumber = 0, label = null } = subject ?? {}
  if (kind === 'add' && !before) return made({ op: 'layoutRemove', key })
  if (kind === 'add' || kind === 'remove') {
    const gone = before as HoleElement | undefined
    if (!gone) return []
    const { lon, lat, ...element } = gone
    const hole = layoutElementOfKey(key).hole ?? holeNumber
    const at = { lon, lat }
    return made({ ...element, op: 'layoutAdd', ref: key, holeNumber: hole, at })
  }
  if (field === 'pinDay') {
    const keyNow = key.replace(/[^-]+$/, String(after))
    return made({ op: 'layoutRetag', key: keyNow, pinDay: String(before) })
  }
  if (field !== 'position') return made({ op: 'layoutRetag', key, [field]: before })
  if (!isPair(before)) return []
  const elementKind = (subject?.elementKind ?? 'teeBox') as HoleElement['kind']
  const to = { lon: before[0], lat: before[1] }
  return made({ op: 'layoutMove', key, kind: elementKind, label, holeNumber, to })
}
