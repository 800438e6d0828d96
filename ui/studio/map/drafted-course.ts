/**
 * Lays a draft's map edits over the stored course. What was worked out for the newest edits is kept,
 * so that whoever asks next has it at once.
 */

import { byId } from '../../../course/basics/by-id'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { isSourceEdit, layerOpsOnly, mapOpsOnly } from '../../../course/draft/changes/change-keys'
import type { LayerChange, SurveyOffset } from '../../../course/draft/changes/draft-change'
import {
  batchesInForce,
  type MapBatch,
  type MapHistory,
} from '../../../course/draft/changes/map-history'
import { applyWaterEdits, waterEditsById } from '../../../course/draft/shapes/water-edits'
import type { BuildCourse } from '../../../course/layout/layout-builds'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type { NativeGround } from '../../../course/layout/project-sources'
import {
  golfOf,
  type LayoutBase,
  rebuildLayoutDoc,
} from '../../../course/layout/rebuild-layout-doc'
import { shiftLayoutDoc } from '../../../course/layout/shift-layout-doc'
import { applySourceEdits } from '../../../course/sources/document/apply-source-edits'
import { type CourseFailure, failureReason } from '../../../course/sources/document/course-failure'
import {
  addsMissingPointLists,
  fittingSourceEdits,
} from '../../../course/sources/document/fit-source-edits'
import type { PreparedSources, SourceEdit } from '../../../course/sources/document/prepared-sources'
import {
  groundIdsOf,
  reframePreparedSources,
} from '../../../course/sources/document/reframe-sources'
import { pointListRefsOf } from '../../../course/sources/document/source-refs'
import type { OsmGolf } from '../../../course/sources/map/map-context'
import { yardFenceLines } from '../../../course/sources/map/scenery'
import { groundHeightmap } from '../../../course/sources/terrain/ground-heightmap'
import { alignedFrame } from '../../../course/sources/trace/canvas-datum'
import type { ReadyCourseEditorDoc } from './course-editor-doc'

export type DraftedCourse = {
  /** Missing when an edit no longer applies. */
  sources?: PreparedSources
  golf?: OsmGolf
  shapes: LayoutDocument
  /** A `CourseFailure`, or what a failure without a code said. */
  error?: string
  /** Somebody deleted what some edits are about; the map is shown with the others. */
  isPartial?: boolean
}

type StoredCourse = Pick<BuildCourse, 'sources' | 'layouts' | 'input' | 'ground'> &
  Pick<ReadyCourseEditorDoc, 'scenery' | 'frame'>

/** The stored course where the draft's alignment puts it. */
export function alignedBase(
  { sources, layouts, scenery, frame, input, ground: heights }: StoredCourse,
  stored: LayoutDocument,
  ground: NativeGround,
  offset: SurveyOffset['offset'] | undefined,
): LayoutBase {
  const heightmap = heights && groundHeightmap(heights, input)
  const base = { input, layouts, ground, heightmap }
  if (!offset) return { ...base, sources, doc: stored, yardFences: yardFenceLines(scenery, frame) }
  const aligned = alignedFrame(frame, offset)
  const groundIds = groundIdsOf(sources)
  const { x, y } = frame.osmShiftMeters ?? { x: 0, y: 0 }
  return {
    ...base,
    sources: reframePreparedSources(sources, frame, aligned, groundIds),
    doc: shiftLayoutDoc(stored, { x: offset.x - x, y: offset.y - y }, groundIds),
    yardFences: yardFenceLines(scenery, aligned),
  }
}

export const groundOf = (look: CourseStyle): NativeGround =>
  look.ground === 'desert' ? 'desert' : 'parkland'

const noChanges: readonly LayerChange[] = []

/** The same none each time, also after edits of the map's shapes. */
export function layerChangesIn(map: MapHistory): readonly LayerChange[] {
  const changes = batchesInForce(map).flatMap(layerOpsOnly)
  return changes.length > 0 ? changes : noChanges
}

/** Applies what was submitted since the course was read, so that later edits go on top of it. */
export function withSubmitted(
  read: ReturnType<typeof createDraftedCourseBuilder>,
  stored: LayoutBase,
  submitted: readonly { map: MapHistory }[],
  ground: NativeGround,
): LayoutBase {
  let base = stored
  for (const { map } of submitted) {
    const { sources, shapes } = read(base, batchesInForce(map), layerChangesIn(map), ground)
    if (sources) base = { ...base, sources, doc: shapes }
  }
  return base
}

export function createDraftedCourseBuilder() {
  const build = memoizeLatest(
    (base: LayoutBase, sources: PreparedSources, ground: NativeGround) => {
      try {
        return { shapes: rebuildLayoutDoc(base, sources, ground), golf: golfOf(base, sources) }
      } catch (failure) {
        return { shapes: base.doc, error: failureReason(failure) }
      }
    },
  )
  const edited = createEditedSources()
  const withWater = memoizeLatest(
    (sources: PreparedSources | undefined, text: string): PreparedSources | undefined =>
      sources && applyWaterEdits(sources, new Map(JSON.parse(text))),
  )
  const result = memoizeLatest(
    (
      sources: PreparedSources,
      built: ReturnType<typeof build>,
      isPartial: boolean,
    ): DraftedCourse => ({ sources, ...built, ...(isPartial && { isPartial }) }),
  )
  const unfitting = memoizeLatest(
    (base: LayoutBase): DraftedCourse => ({
      shapes: base.doc,
      error: 'edit-does-not-fit' satisfies CourseFailure,
    }),
  )

  /** `layerChanges` are those in force, as are the batches. */
  return (
    base: LayoutBase,
    batches: readonly MapBatch[],
    layerChanges: readonly LayerChange[],
    ground: NativeGround,
  ): DraftedCourse => {
    const water = JSON.stringify([...waterEditsById(layerChanges)])
    const { sources: reshaped, isPartial } = edited(base.sources, batches)
    const sources = withWater(reshaped, water)
    return sources ? result(sources, build(base, sources, ground), isPartial) : unfitting(base)
  }
}

type EditedSources = { sources?: PreparedSources; isPartial: boolean }

/** Most edits only add to those before, and a long draft is not gone through for each of them. */
function createEditedSources() {
  type Applied = { stored: PreparedSources; batches: readonly MapBatch[] } & EditedSources
  let last: Applied | undefined
  return (stored: PreparedSources, given: readonly MapBatch[]): EditedSources => {
    const batches = given.filter(batch => batch.some(isSourceEdit))
    const isSameSoFar =
      last?.stored === stored && last.batches.every((batch, index) => batch === batches[index])
    const before = isSameSoFar && last ? last : { batches: [], sources: stored, isPartial: false }
    if (before.batches.length === batches.length) return before
    const rest = mapOpsOnly(batches.slice(before.batches.length).flat())
    const sources = before.sources && withEdits(before.sources, rest)
    last = {
      stored,
      batches,
      ...(sources
        ? { sources, isPartial: before.isPartial }
        : withFittingEdits(stored, mapOpsOnly(batches.flat()))),
    }
    return last
  }
}

function withEdits(sources: PreparedSources, edits: SourceEdit[]): PreparedSources | undefined {
  if (addsMissingPointLists(sources, edits).length > 0) return undefined
  try {
    const edited = applySourceEdits(sources, edits)
    // A roof that is put back names outlines which an edit before had dropped.
    const [units, lists] = [byId(edited.units), byId(edited.pointLists)]
    const isWhole = edits.every(
      edit =>
        edit.op !== 'unit' ||
        pointListRefsOf(units.get(edit.unitId)?.value).every(id => lists.has(id)),
    )
    return isWhole ? edited : undefined
  } catch {
    return undefined
  }
}

function withFittingEdits(stored: PreparedSources, edits: SourceEdit[]): EditedSources {
  const fitting = fittingSourceEdits(stored, edits)
  return { sources: withEdits(stored, fitting.edits), isPartial: fitting.isPartial }
}
