import { useMemo } from 'react'
import { cardChanges } from '../../../course/draft/card-changes'
import type { EditableCard } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import type { CourseMapEditor } from '../map/course-map-editor'
import { expectedHoleCount, guideHoles, placementChecks } from './guide-holes'
import { stepStatusLines } from './step-status'

/** Where a course's steps stand, read off its card, its map and the draft. */
export function useGuideFacts(record: EditableCard | undefined, map: CourseMapEditor) {
  const { doc, shapes, golf, treeCount: trees } = map
  const waitsFor = map.state === 'waiting' ? map.reason : undefined
  const { drafts, addedRows, removedTees, rowLabels, layoutChanges, terrainChanges } = useDraft(
    draft => ({
      drafts: draft.drafts,
      addedRows: draft.addedRows,
      removedTees: draft.removedTees,
      rowLabels: draft.rowLabels,
      layoutChanges: draft.slot('layout'),
      terrainChanges: draft.slot('terrain'),
    }),
  )
  const card = useMemo(() => {
    const { changes } = cardChanges({ drafts, addedRows, removedTees, labels: rowLabels })
    return guideHoles(
      doc?.input,
      record,
      changes.map(({ change }) => change),
    )
  }, [doc, record, drafts, addedRows, removedTees, rowLabels])

  const isChecked = !record?.course.isPracticeFacility
  const coverage = useMemo(
    () =>
      doc && golf && isChecked ? placementChecks({ doc, shapes, golf, card, layoutChanges }) : [],
    [doc, shapes, golf, card, layoutChanges, isChecked],
  )
  const expectedHoles = expectedHoleCount(card, golf)
  const footprintDrafted = terrainChanges.some(({ op }) => op === 'canvas')
  const statusLines = useMemo(
    () =>
      stepStatusLines({
        card,
        coverage,
        expectedHoles,
        golf,
        shapes,
        waitsFor,
        record,
        footprintDrafted,
        trees,
      }),
    [card, coverage, expectedHoles, golf, shapes, waitsFor, record, footprintDrafted, trees],
  )
  return { card, coverage, expectedHoles, statusLines }
}
