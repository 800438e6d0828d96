/**
 * Notes what the player's own list called the shapes of a submit: once a shape is deleted, nobody can tell any
 * more.
 */
import { isPlainObject } from '../../../course/catalogs/json-value'
import type { OsmTags } from '../../../course/catalogs/osm-element'
import type {
  DraftChange,
  WaterChange,
  WaterStretchChange,
} from '../../../course/draft/changes/draft-change'
import { shapeRowNamer } from '../../../course/draft/list/shape-rows'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import { slotLabel } from '../../../course/draft/shapes/shape-nouns'
import { settingLabel } from '../../../course/draft/words/ground-setting-words'
import type { Frame } from '../../../course/geometry/frame'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import { once } from '../../../course/once'
import { applySourceEdits, isSourceEdit } from '../../../course/sources/document/apply-source-edits'
import { fittingSourceEdits } from '../../../course/sources/document/fit-source-edits'
import type {
  PreparedSources,
  SourceEdit,
  SourceUnit,
} from '../../../course/sources/document/prepared-sources'
import { isCustomAssetTags } from '../../../course/sources/map/placed-objects'
import { type CanvasDatum, datumConverter } from '../../../course/sources/trace/canvas-datum'
import {
  landmarkDatum,
  landmarksSlot,
  pointSlotDatum,
  projectPoints,
  slotListDatum,
  withSlotPoint,
} from '../../../course/sources/trace/slot-datum'
import type { HistoryChange } from '../../../server/types/course-history'
import { routingsOf } from '../courses/course-map'
import type { Course } from '../world/course/course'
import { pointListOf, storedUnit, type TracedMap } from './map-rows'

type Subject = NonNullable<HistoryChange['subject']>

export type ShapeSubjects = (
  edit: Exclude<SourceEdit, { op: 'slots' }> | WaterChange | WaterStretchChange,
) => Subject | undefined

/** `sent` are all changes of the submit: what they add has its name only among the rest. */
export function shapeSubjects(
  course: Course,
  traced: TracedMap,
  sent: readonly DraftChange[],
  nameOf: (id: unknown) => string | undefined,
): ShapeSubjects {
  const namer = once(() => {
    if (!traced) return shapeRowNamer()
    const { frame, sources: storedSources } = traced
    const input = { ...frame, directoryId: course.id, holeRoutings: routingsOf(course) }
    const layouts = course.holes.map(({ layout }) => layout)
    const drawn = (sources: PreparedSources) => projectSourcesToLayout(sources, { input, layouts })
    const edits = sent.filter(isSourceEdit).map(edit => onCanvas(edit, frame))
    const sources = applySourceEdits(storedSources, fittingSourceEdits(storedSources, edits).edits)
    const [stored, drafted] = [storedSources, sources].map(drawn)
    return shapeRowNamer({ stored, storedSources, drafted, sources })
  })
  return edit => {
    if ('waterId' in edit) {
      return { kind: 'Water', title: namer().water(edit.waterId).row.title }
    }
    const unit =
      edit.op === 'add'
        ? { ...edit, id: edit.unitId }
        : edit.op === 'points'
          ? traced?.sources.units.find(({ value }) => pointListOf(value) === edit.pointsId)
          : storedUnit(course, traced, edit.unitId)
    if (!unit) return undefined
    const { kind = 'Shape', title } = subjectOf(unit, nameOf)
    const change = edit.op === 'remove' ? 'removed' : 'changed'
    const named = () => namer().shape({ key: unit.id, kind: change, noun: kind }).row.title
    return { kind, title: title ?? named() }
  }
}

function subjectOf(
  { slot, value }: Pick<SourceUnit, 'slot' | 'value'>,
  nameOf: (id: unknown) => string | undefined,
): Subject {
  if (slot === 'groundSettings') return { kind: 'Course settings', title: settingLabel(value) }
  const tags = isPlainObject(value) ? (value.tags as OsmTags) : null
  const title = isCustomAssetTags(tags) ? (tags!.name ?? nameOf(tags!.assetId)) : undefined
  return { kind: slotLabel(slot, value), title }
}

/** Places are sent as degrees, and a name follows from where a shape lies. */
function onCanvas(edit: RowEdit, frame: Frame): SourceEdit {
  if (!edit.lonLat || edit.op === 'remove' || edit.op === 'slots') return edit
  const { toCanvas } = datumConverter(frame, datumOf(edit))
  if (edit.op === 'points') return projectPoints(edit, toCanvas)
  const value = withSlotPoint(edit.op === 'add' ? edit.slot : landmarksSlot, edit.value, toCanvas)
  if (edit.op === 'unit') return { ...edit, value }
  return { ...edit, value, pointLists: edit.pointLists.map(list => projectPoints(list, toCanvas)) }
}

function datumOf(edit: Exclude<RowEdit, { op: 'remove' | 'slots' }>): CanvasDatum {
  if (edit.op === 'points') return edit.row?.table === 'golf_shapes' ? 'ground' : 'source'
  if (edit.op === 'unit') return landmarkDatum(edit.value)
  const { slot, value } = edit
  return slotListDatum(slot, value) ?? pointSlotDatum(slot, value) ?? 'source'
}
