/** What the course's history says of each published change. */

import {
  type GroundSetting,
  isGroundSetting,
} from '../../../course/catalogs/surfaces/ground-settings'
import type {
  AddYardages,
  DraftChange,
  LayoutOp,
  RockEdit,
  ShapeRow,
  SourceEdit,
  TreeEdit,
} from '../../../course/draft/changes/draft-change'
import { groundSettingKey } from '../../../course/draft/shapes/ground-settings-of'
import { mapOpSubjects } from '../../../course/draft/shapes/map-edit-subjects'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import { layoutElementOfKey } from '../../../course/draft/words/layout-words'
import type { LatLon, Ring } from '../../../course/geometry/point'
import { roundPoint } from '../../../course/geometry/round-metres'
import { isSourceEdit } from '../../../course/sources/document/apply-source-edits'
import type { GolfShape } from '../../../course/sources/golf/golf-shape'
import { slotSurfaceKind } from '../../../course/sources/golf/golf-surface-kinds'
import { isCustomAssetTags } from '../../../course/sources/map/placed-objects'
import { datumConverter } from '../../../course/sources/trace/canvas-datum'
import { pointSlotDatum, rowTables, withSlotPoint } from '../../../course/sources/trace/slot-datum'
import type { HistoryChange } from '../../../server/types/course-history'
import { holeLayoutOf } from '../courses/hole-layout'
import { type Course, cardField, yardageRowId, yardsOf } from '../world/course/course'
import { elementKeyOf } from './element-keys'
import { islandOf, shapeIdOf } from './golf-shapes'
import { joinedId } from './imported-changes'
import {
  elementOfOutline,
  nameOfAdded,
  pointListOf,
  rowNameOf,
  storedUnit,
  type TracedMap,
} from './map-rows'
import type { ShapeSubjects } from './shape-subjects'

export type HistoryRecord = Omit<HistoryChange, 'id'> & {
  /** What was done for it, in turn, where that is more than it tells. */
  parts?: readonly HistoryRecord[]
}

export const partsOf = (record: HistoryRecord) => record.parts ?? [record]

type Where = {
  course: Course
  traced?: TracedMap
  subjectOf: ShapeSubjects
  /** Of a club or town, by its id. */
  nameOf(id: unknown): string | undefined
}

const pair = ({ lon, lat }: LatLon) => [lon, lat]
/** With all that it takes to put the ring back, of which players see the picture. */
const storedRing = ({ rings }: GolfShape, ring: number) => {
  const { points, curve } = rings[ring]!
  return { geometry: { ...polygon(points), ring, ...(curve && { curve }) } }
}

const polygon = (points: Ring) => ({ type: 'Polygon', coordinates: [points] })

/** The outline or line that it brings along; a shape of another type keeps the one it had. */
function drawnBy({ slot, value, pointLists, lonLat }: Extract<RowEdit, { op: 'add' }>) {
  const list = pointLists.find(({ id }) => id === pointListOf(value))
  if (!list || !lonLat) return undefined
  const isLine = rowTables.get(slot)?.geometry === 'line'
  const line = { type: 'LineString', coordinates: list.points }
  return { geometry: isLine ? line : polygon(list.points) }
}

export function historyRecords(change: DraftChange, where: Where): HistoryRecord[] {
  switch (change.op) {
    case 'field': {
      const { table, field, rowId, value } = change
      // Without one of its own a tee has the hole's par, and players start from that.
      const isOwnPar = table === 'hole_tees' && field === 'par'
      // A client may have read the course before another value was put back.
      const seed = isOwnPar ? null : change.from
      const from = cardField(where.course, table, rowId, field, seed)
      const subject = { fromName: where.nameOf(from), toName: where.nameOf(value) }
      const record = { table, field, kind: 'setField', before: from, after: value, targetId: rowId }
      return [{ ...record, ...(/^(?:club|city)Id$/.test(field) && { subject }) }]
    }
    case 'addTee':
      return [{ table: 'tees', field: 'name', kind: 'add', before: null, after: change.name }]
    case 'addYardages':
      return yardageRecords(change, where.course)
    case 'removeTee':
      return [{ table: 'tees', field: 'name', kind: 'remove', before: change.name, after: null }]
    case 'addHoles': {
      const parts = change.holes.map(({ number: after }) => {
        return { table: 'holes', field: 'number', kind: 'add', before: null, after }
      })
      // Told together, as the draft does.
      return [{ ...draftedRecord(change), parts }]
    }
    case 'addClub': {
      const { name } = change
      const { id: targetId, club } = where.course
      const subject = { fromName: club.name, toName: name }
      const record = { table: 'clubs', field: 'clubId', kind: 'add', before: null, after: { name } }
      return [{ ...record, subject, targetId }]
    }
    case 'mergeListings':
      // Told once it is known which listings could be merged.
      return []
    case 'look': {
      const { field, value, from } = change
      const after = { field, value }
      return [{ table: 'course.look', field, kind: 'setField', before: from, after }]
    }
    case 'holeOrder': {
      const after = { order: change.order }
      return [{ table: 'directory.hole_order', field: 'order', kind: 'setField', after }]
    }
    case 'layoutAdd':
    case 'layoutMove':
    case 'layoutRemove':
    case 'layoutRetag':
      return elementRecords(change, where.course)
    case 'tree':
      return [plantRecord('directory.tree_tiles', 'tree', change.edit)]
    case 'rock':
      return [plantRecord('directory.scenery_pieces', 'rock', change.edit)]
    case 'water': {
      const { field, value, from, waterId } = change
      const typed = (text: string | null) => text && { kind: 'text', valueText: text }
      const subject = where.subjectOf(change)
      return [{ ...fieldRecord(field, typed(from), typed(value), waterId), subject }]
    }
    case 'waterStretch': {
      const { from, edge, waterId } = change
      const subject = where.subjectOf(change)
      return [{ ...fieldRecord('stretches', from, edge, waterId), subject }]
    }
    case 'ue5Shapes':
      return (change.shapes as { kind: string }[]).map(({ kind }, index) => ({
        table: 'directory.golf_shapes',
        field: 'shape',
        kind: 'add',
        targetId: joinedId(where.course, index),
        subject: { kind },
      }))
    case 'customAssets':
      return (change.placements as { instance: string; assetId: string }[]).map(placed => ({
        table: 'directory.features',
        field: 'shape',
        kind: 'add',
        targetId: placed.instance,
        subject: { kind: 'customAsset', title: where.nameOf(placed.assetId) },
      }))
    case 'points':
    case 'unit':
    case 'add':
    case 'remove': {
      const record = shapeRecord(change, where)
      return [{ ...record, subject: { ...where.subjectOf(change), ...record.subject } }]
    }
    default:
      return [{ ...draftedRecord(change), ...partOfCourse(change) }]
  }
}

function draftedRecord(change: DraftChange): HistoryRecord {
  const { op, ...after } = change as { op: string; from?: unknown }
  return { table: `course.${op}`, field: op, kind: 'setField', before: after.from, after }
}

/** A shape that gets another type is sent as a new one with the old one's outline: by that, its removal. */
export function newTypesOf(changes: readonly DraftChange[], { course, traced }: Where) {
  const removed = new Map(
    changes.flatMap(change => {
      const unit = change.op === 'remove' && storedUnit(course, traced, change.unitId)
      const outline = unit && pointListOf(unit.value)
      return outline ? [[outline, change] as const] : []
    }),
  )
  return new Map(
    changes.flatMap(change => {
      const outline = change.op === 'add' && pointListOf(change.value)
      const old = outline && removed.get(outline)
      return old ? [[change, old] as const] : []
    }),
  )
}

export function tellNewTypes(
  records: Map<DraftChange, HistoryRecord[]>,
  newTypes: ReturnType<typeof newTypesOf>,
) {
  for (const [change, old] of newTypes) {
    const [added, gone] = [records.get(change)!, records.get(old)!]
    const [before, after] = [gone, added].map(([record]) => record?.subject?.kind)
    const type = { table: 'directory.golf_shapes', field: 'kind', kind: 'setField', before, after }
    const parts = [...added, ...gone].flatMap(partsOf)
    records.set(change, [{ ...added[0], ...type, parts }])
    records.set(old, [])
  }
}

/**
 * The player's list had one line for a tee that is two things on the map, for the opening under it, and for what was
 * set for it.
 */
export function tellRemovalsTogether(
  records: Map<DraftChange, HistoryRecord[]>,
  { course, traced }: Pick<Where, 'course' | 'traced'>,
) {
  if (!traced) return
  const edits = [...records.keys()].filter(isSourceEdit)
  const units = [...traced.sources.units, ...course.units]
  const { subjects } = mapOpSubjects({ ...traced.sources, units }, edits)
  const told = new Map<string, SourceEdit>()
  for (const [index, edit] of edits.entries()) {
    const [record] = records.get(edit)!
    if (!record) continue
    const first = told.get(subjects[index]!)
    const isOpening = record.field === 'geometry'
    if (first && edit.op === 'remove' && (isOpening || /add|remove/.test(first.op))) {
      const [main] = records.get(first)!
      records.set(first, [{ ...main!, parts: [...partsOf(main!), record] }])
      records.set(edit, [])
    } else told.set(subjects[index]!, edit)
  }
}

/** Which picture, piece of ground or shape is set, where it isn't the whole course. */
function partOfCourse(change: DraftChange): Partial<HistoryRecord> {
  switch (change.op) {
    case 'overlayOffset':
      return { targetId: change.overlay }
    case 'groundBlock':
      return { targetId: `${change.row},${change.col}` }
    case 'shapeSetting':
      return { targetId: rowName(change.row), field: change.attribute }
    default:
      return {}
  }
}

function yardageRecords({ teeId, ...cells }: AddYardages, course: Course): HistoryRecord[] {
  const tee = course.tees.find(({ id }) => id === teeId)
  return course.holes.flatMap(hole => {
    if (!tee) return []
    const targetId = yardageRowId(hole.id, tee)
    return (['yardages', 'pars'] as const).flatMap(column => {
      const after = cells[column]?.[hole.number]
      if (!after) return []
      const field = column === 'pars' ? 'par' : 'yardage'
      const seed = field === 'par' ? null : yardsOf(course, hole, tee.name) || null
      const before = cardField(course, 'hole_tees', targetId, field, seed)
      return [{ table: 'hole_tees', field, kind: 'setField', before, after, targetId }]
    })
  })
}

function elementRecords(change: LayoutOp, course: Course): HistoryRecord[] {
  const key = elementKeyOf(change)
  const { op } = change
  const subject = {
    key,
    holeNumber: 'holeNumber' in change ? change.holeNumber : (layoutElementOfKey(key!).hole ?? 0),
    ...('kind' in change && { elementKind: change.kind, label: change.label ?? undefined }),
    // Pins go by their day.
    ...('pinDay' in change && change.pinDay && { label: change.pinDay }),
  }
  const record = { table: 'directory.hole_elements', subject, targetId: key }
  const known = holeLayoutOf(course)
    .holes.flatMap(({ elements }) => elements)
    .find(element => element.key === key)
  if (op === 'layoutRemove') {
    return [{ ...record, field: 'element', kind: 'remove', before: known }]
  }
  if (op === 'layoutAdd') {
    const isReplaced = known && (known.pinDay ?? null) === (change.pinDay ?? null)
    const replaced = isReplaced && { before: known }
    return [{ ...record, field: 'position', kind: 'add', ...replaced, after: pair(change.at) }]
  }
  const retag = op === 'layoutRetag' ? change : change.retag
  // A pin goes by its day, which is the first to be set, and the last to be put back.
  const targetId = retag?.pinDay ? key!.replace(/[^-]+$/, retag.pinDay) : key
  const labels = (['pinDay', 'pinPosition', 'target'] as const)
    .filter(field => retag?.[field] !== undefined)
    .map(field => ({
      ...record,
      ...(field !== 'pinDay' && { targetId }),
      field,
      kind: 'setField',
      before: retag?.from?.[field] ?? null,
      after: retag?.[field],
    }))
  if (op === 'layoutRetag') return labels
  const before = change.from && pair(change.from)
  const after = pair(change.to)
  return [...labels, { ...record, targetId, field: 'position', kind: 'setField', before, after }]
}

function plantRecord(table: string, noun: string, edit: TreeEdit | RockEdit): HistoryRecord {
  const kinds = { add: 'add', fill: 'add', move: 'move' } as Record<string, string>
  const areaId = 'areaId' in edit ? edit.areaId : undefined
  const isNewArea = areaId === null
  const kind =
    kinds[edit.op] ?? (/remove/i.test(edit.op) ? 'remove' : isNewArea ? 'add' : 'setField')
  const field = areaId !== undefined ? 'treeArea' : edit.op === 'fill' ? 'trees' : noun
  const targetId = 'id' in edit ? edit.id : areaId
  return { table, field, kind, after: edit, ...(targetId && { targetId }) }
}

const fieldRecord = (
  field: string,
  before: unknown,
  after: unknown,
  targetId?: string,
): HistoryRecord => ({
  table: 'directory.feature_fields',
  field: `v/${field}`,
  kind: 'setField',
  before: before ?? null,
  after,
  targetId,
})

/** A building gets its own id only once somebody has changed it, and goes by the map's before and after. */
const rowName = (row: ShapeRow | undefined) =>
  row?.table === 'buildings' ? (row.ref ?? row.id) : (row?.id ?? row?.ref)

function shapeRecord(
  change: Extract<RowEdit, { op: 'points' | 'unit' | 'add' | 'remove' }>,
  { course, traced }: Where,
): HistoryRecord {
  const table = 'directory.golf_shapes'
  if (change.op === 'points') {
    const { row, points, pointsId } = change
    if (row?.table !== 'golf_shapes') {
      return fieldRecord(
        'geometry',
        null,
        polygon(points),
        rowName(row) ?? elementOfOutline(traced, pointsId) ?? pointsId,
      )
    }
    const shape = course.golf.find(({ id }) => id === row.id)
    const ring = traced?.sources.pointLists.find(({ id }) => id === pointsId)?.shape?.ring ?? 0
    return {
      table,
      field: 'geometry',
      kind: 'setField',
      before: shape && storedRing(shape, ring),
      after: polygon(points),
      targetId: row.id,
    }
  }
  const { unitId } = change
  const unit = storedUnit(course, traced, unitId)
  const slot = change.op === 'add' ? change.slot : unit?.slot
  const setting = [change.op === 'remove' ? null : change.value, unit?.value].find(isGroundSetting)
  // Pictures have a key, too.
  if (setting && slot === 'groundSettings') {
    const key = groundSettingKey(setting)
    // Somebody else may have set it since the player's draft was made.
    const replaced = unit ?? course.units.findLast(({ value }) => groundSettingKey(value) === key)
    const before = (replaced?.value as GroundSetting | undefined)?.value
    const after = change.op === 'remove' ? null : setting.value
    const kind = change.op === 'unit' ? 'setField' : change.op
    return { ...fieldRecord(setting.key, before, after, unitId), kind }
  }
  if (change.op === 'unit') {
    const targetId = rowName(change.row) ?? shapeIdOf(traced, unitId) ?? rowNameOf(traced, unitId)
    const datum = unit && change.lonLat && pointSlotDatum(unit.slot, change.value)
    if (!datum) return fieldRecord('value', unit?.value, change.value, targetId)
    const { toCanvas } = datumConverter(traced!.frame, datum)
    const before = withSlotPoint(unit.slot, unit.value, roundPoint)
    const after = withSlotPoint(unit.slot, change.value, point => roundPoint(toCanvas(point)))
    return fieldRecord('value', before, after, targetId)
  }
  if (change.op === 'add') {
    const { tags } = (change.value ?? {}) as { tags?: Record<string, string> }
    const after = drawnBy(change) ?? change.value
    const added = { field: 'shape', kind: 'add', after, targetId: unitId }
    if (isCustomAssetTags(tags)) {
      return { ...added, table: 'directory.landmarks', subject: { kind: 'customAsset' } }
    }
    return slotSurfaceKind(change.slot, change.value)
      ? { ...added, table }
      : { ...added, table: 'directory.features', field: 'source', targetId: nameOfAdded(change) }
  }
  const targetId = shapeIdOf(traced, unitId)
  const shape = course.golf.find(({ id }) => id === targetId)
  const island = shape && islandOf(course, unitId, traced)
  if (island) {
    const before = storedRing(shape, shape.rings.indexOf(island))
    return { table, field: 'geometry', kind: 'setField', before, after: null, targetId }
  }
  const gone = { field: 'deleted', kind: 'remove', before: false, after: true }
  if (shape) {
    const record = { table, ...gone, targetId }
    return { ...record, before: storedRing(shape, 0), after: undefined, parts: [record] }
  }
  const { tags } = (unit?.value ?? {}) as { tags?: Record<string, string> }
  return {
    ...(isCustomAssetTags(tags)
      ? { table: 'directory.landmarks', subject: { kind: 'customAsset' } }
      : { table: 'directory.features' }),
    ...gone,
    targetId: rowNameOf(traced, unitId),
  }
}
