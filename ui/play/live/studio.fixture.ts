/** For tests: a small course in the studio, with a draft and without its pages. */

import { QueryClient } from '@tanstack/react-query'
import { expect } from 'vitest'
import { memoizeLatest } from '../../../course/basics/memoize-latest'
import { layerOpsOnly, mapOpsOnly } from '../../../course/draft/changes/change-keys'
import {
  batchesInForce,
  type MapHistory,
  pushMapBatch,
} from '../../../course/draft/changes/map-history'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import { type LayoutBase, rebuildLayoutDoc } from '../../../course/layout/rebuild-layout-doc'
import { applySourceEdits } from '../../../course/sources/document/apply-source-edits'
import { pruneSourceEdits } from '../../../course/sources/document/fit-source-edits'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import { drawSmallCourse, uuids } from '../../../dev/stand-in/world/course/small-course'
import { readCourseDraft } from '../../draft/course-draft'
import { createOpenDrafts } from '../../draft/open-drafts'
import type { CourseMapEditor } from '../../studio/map/course-map-editor'

export const courseId = 'c1'

/** Of the first green; set in the game once, and submitted. */
export const savedShaping = { 'data-smooth': '{"Radius":3}' }

export async function openStudio() {
  const drawn = drawSmallCourse([8.9, 49.1], [3, 4], uuids(1))
  const { frame, golf, rows, holes } = drawn
  golf.find(({ kind }) => kind === 'green')!.look = { shaping: savedShaping }
  const input = {
    ...frame,
    directoryId: courseId,
    holeRoutings: holes.map(({ id, number, par, handicap, line }) => ({
      id,
      number,
      par,
      handicap,
      line,
    })),
  }
  const layouts = holes.map(({ layout }) => layout)
  const live = await sourcesFromRows(courseId, input, { revision: 1, golf, ...rows })
  const { sources } = live
  const stored = projectSourcesToLayout(sources, { input, layouts })
  const base: LayoutBase = {
    sources,
    input,
    layouts,
    ground: 'parkland',
    doc: stored,
    yardFences: [],
  }
  const open = createOpenDrafts().find('', '', new QueryClient())
  const readDraft = () => readCourseDraft(open.store, open.operations)
  expect(readDraft().loaded).toBe(true)

  const built = memoizeLatest((map: MapHistory) => {
    const changes = batchesInForce(map).flat()
    const edits = mapOpsOnly(changes)
    const drafted = edits.length
      ? applySourceEdits(sources, pruneSourceEdits(sources, edits))
      : sources
    return {
      sources: drafted,
      shapes: rebuildLayoutDoc(base, drafted),
      layerChanges: layerOpsOnly(changes),
    }
  })
  const shown: Record<string, string> = { teeMarker: 'ball' }

  /** As the guide's pages have it, once they have caught up with the draft. */
  function course(): CourseMapEditor {
    const draft = readDraft()
    const lookChanges = Object.fromEntries(
      [...draft.look].map(([field, { value }]) => [field, value]),
    )
    const nothing = () => {}
    const doc = {
      state: 'ready',
      courseId,
      revision: '1',
      input,
      frame,
      layouts,
      look: { approved: shown, shown },
      sources,
      live,
      sharedShapes: {},
      scenery: null,
    } as unknown as CourseMapEditor['doc']
    return {
      state: 'ready',
      isUpToDate: true,
      doc,
      ...built(draft.map),
      latest: () => built(readDraft().map),
      stored,
      align: draft.align,
      base: { sources, doc: stored },
      building: false,
      apply(batch) {
        draft.setMap(map => pushMapBatch(map, batch))
        return true
      },
      applyLayer: () => true,
      dropLayer: nothing,
      applyGround: nothing,
      newRef: kind => kind,
      look: { ...shown, ...lookChanges },
      lookChanges,
      setLook: fields =>
        draft.setLook(
          Object.entries(fields).map(([field, value]) => [
            field,
            { value, from: shown[field] ?? null },
          ]),
        ),
    }
  }

  const { center, canvasSize, outerCanvasSize, outputCrs, osmShiftMeters } = frame
  return {
    readDraft,
    course,
    facts: {
      projection: {
        center,
        outputCrs,
        osmShiftMeters,
        canvasSizeMeters: canvasSize,
        outerCanvasSizeMeters: outerCanvasSize,
      },
    },
  }
}
