/**
 * Turns map edits into what the server takes: places in longitude and latitude, the stored row that each edit
 * changes, and the parts of the traced sources that it refers to.
 */

import { isPlainObject } from '../../catalogs/json-value'
import type { Frame } from '../../geometry/frame'
import type {
  NewPointList,
  PointList,
  PreparedSources,
  SourceEdit,
} from '../../sources/document/prepared-sources'
import {
  collectPointListRefs,
  pointListRefsOf,
  pointsIdOf,
} from '../../sources/document/source-refs'
import { isUuidText } from '../../sources/document/uuid-text'
import { type CanvasDatum, datumConverter } from '../../sources/trace/canvas-datum'
import {
  forestSlots,
  landcoverSlot,
  landmarkDatum,
  landmarksSlot,
  parkingSlot,
  pointSlotDatum,
  projectPoints,
  rowTables,
  slotListDatum,
  slotPointOf,
  treePointSlots,
  withSlotPoint,
} from '../../sources/trace/slot-datum'
import type { CourseSources } from '../../sources/trace/sources-from-rows'
import type { ShapeRow } from '../changes/draft-change'

/** An edit with the stored row that it changes. Its positions may be degrees. */
export type RowEdit = SourceEdit & { lonLat?: true; row?: ShapeRow }

type PlacedRow = { row: ShapeRow; datum: CanvasDatum }

export function sourcesOfEdits(traced: CourseSources, edits: readonly SourceEdit[]): CourseSources {
  const ids = new Set<string>()
  const slots = new Set<string>()
  for (const edit of edits) {
    switch (edit.op) {
      case 'points':
        ids.add(edit.pointsId)
        break
      case 'add':
        if (edit.after) ids.add(edit.after)
        slots.add(edit.slot)
        collectPointListRefs(edit.value, ids)
        break
      case 'unit':
        ids.add(edit.unitId)
        collectPointListRefs(edit.value, ids)
        break
      case 'remove':
        ids.add(edit.unitId)
        break
      case 'slots':
        for (const { slot, units } of edit.slots) {
          slots.add(slot)
          for (const unit of units) collectPointListRefs(unit.value, ids)
        }
    }
  }
  return cutToSlots(traced, ids, slots)
}

/** Whole slots, so that the server can tell where in them a shape stands. */
function cutToSlots(
  { frame, sources }: CourseSources,
  ids: Iterable<string>,
  slots: Iterable<string>,
): CourseSources {
  const named = new Set([...ids].map(id => id.toLowerCase()))
  const isNamed = (id: string) => named.has(id.toLowerCase())
  const cut = new Set(slots)
  for (const { id, slot, value } of sources.units) {
    if (!cut.has(slot) && (isNamed(id) || pointListRefsOf(value).some(isNamed))) cut.add(slot)
  }
  const units = sources.units.filter(({ slot }) => cut.has(slot))
  const used = new Set(units.flatMap(({ value }) => pointListRefsOf(value)))
  const pointLists = sources.pointLists.filter(({ id }) => used.has(id) || isNamed(id))
  return { frame, sources: { version: 1, context: sources.context, units, pointLists } }
}

export function pointListRows(sources: PreparedSources): Map<string, PlacedRow> {
  const rows = new Map<string, PlacedRow>()
  const lists = new Map(sources.pointLists.map(list => [list.id, list]))
  for (const { id, shape } of sources.pointLists) {
    if (shape) rows.set(id, { row: { table: 'golf_shapes', id: shape.shapeId }, datum: 'ground' })
  }
  for (const { slot, value } of sources.units) {
    const record = isPlainObject(value) ? value : {}
    if (slot === landcoverSlot || slot === parkingSlot) {
      const list = lists.get(pointsIdOf(record.points) ?? '')
      if (!list?.osmRef) continue
      const isParking = slot === parkingSlot
      const table = isParking ? 'parking_tiers' : 'land_cover'
      const datum = isParking ? 'ground' : 'source'
      rows.set(list.id, { row: { table, ref: list.osmRef }, datum })
      continue
    }
    const geometry = rowTables.get(slot)
    const isForest = forestSlots.has(slot)
    if (!isForest && (!geometry || geometry.geometry === 'point')) continue
    const list = lists.get(pointsIdOf(value) ?? pointsIdOf(record.points) ?? '')
    if (!list || rows.has(list.id)) continue
    const ref = list.osmSource?.elementRef ?? list.osmRef ?? textOf(record.osmRef)
    const id = isForest ? undefined : rowIdOf(record, list)
    const table = isForest ? 'land_cover' : geometry!.table
    rows.set(list.id, { row: { table, ...(id && { id }), ...(ref && { ref }) }, datum: 'source' })
  }
  return rows
}

function rowIdOf({ building }: Record<string, unknown>, { water }: PointList): string | undefined {
  const ids = [isPlainObject(building) ? building.id : null, water?.id]
  return ids.find(isUuidText)?.toLowerCase()
}

/** Whether a server can tell which of its rows an outline is of. */
export function isNamedOutline(list: PointList, value: unknown): boolean {
  const record = isPlainObject(value) ? value : {}
  const name = list.shape ?? list.osmSource ?? list.osmRef ?? rowIdOf(record, list) ?? record.osmRef
  // A bridge says where along which road it lies.
  return !!name || record.sourceIndex !== undefined
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

export function pointUnitRows(sources: PreparedSources): Map<string, PlacedRow & { slot: string }> {
  const rows = new Map<string, PlacedRow & { slot: string }>()
  for (const { id: unitId, slot, value } of sources.units) {
    if (!isPlainObject(value) || !slotPointOf(slot, value)) continue
    const ref = textOf(value.osmRef)
    if (treePointSlots.has(slot)) {
      rows.set(unitId, { slot, row: { table: 'tree_tiles', ...(ref && { ref }) }, datum: 'source' })
    } else if (slot === landmarksSlot) {
      const id = isUuidText(value.id) && value.id.toLowerCase()
      const row = { table: 'landmarks', ...(id && { id }), ...(ref && { ref }) }
      rows.set(unitId, { slot, row, datum: landmarkDatum(value) })
    }
  }
  return rows
}

/** One for each edit. Edits of shapes without a stored row keep their canvas positions. */
export function toRowEdits(
  edits: readonly RowEdit[],
  sources: PreparedSources,
  frame: Frame,
): RowEdit[] {
  const listRows = pointListRows(sources)
  const unitRows = pointUnitRows(sources)
  const converters = {
    source: datumConverter(frame, 'source').toLonLat,
    ground: datumConverter(frame, 'ground').toLonLat,
  }

  return edits.map((edit): RowEdit => {
    if (edit.lonLat) return edit
    switch (edit.op) {
      case 'unit': {
        const place = unitRows.get(edit.unitId)
        if (!place || !slotPointOf(place.slot, edit.value)) return edit
        const value = withSlotPoint(place.slot, edit.value, converters[place.datum])
        return { ...edit, value, lonLat: true, row: place.row }
      }
      case 'points': {
        const place = listRows.get(edit.pointsId)
        if (!place) return edit
        const placed = projectPoints(edit, converters[place.datum])
        return { ...placed, lonLat: true, row: place.row }
      }
      case 'add': {
        const listDatum = slotListDatum(edit.slot, edit.value)
        const pointDatum = pointSlotDatum(edit.slot, edit.value)
        if (!listDatum && !pointDatum) return edit
        const value = pointDatum
          ? withSlotPoint(edit.slot, edit.value, converters[pointDatum])
          : edit.value
        const pointLists = listDatum
          ? edit.pointLists.map((list): NewPointList => projectPoints(list, converters[listDatum]))
          : edit.pointLists
        return { ...edit, value, pointLists, lonLat: true }
      }
      default:
        return edit
    }
  })
}
