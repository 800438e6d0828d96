import { useMemo } from 'react'
import { cardChanges } from '../../../course/draft/card/card-changes'
import type { DraftContent } from '../../../course/draft/content/draft-content'
import type { EditableCard } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { useWithSubmitted } from '../../draft/use-with-submitted'
import { useSameRecord } from '../../frame/use-same-record'
import type { CourseMapEditor } from '../map/course-map-editor'
import { expectedHoleCount, guideHoles, placementChecks } from './guide-holes'
import { stepStatusLines } from './step-status'

type Edited = Pick<DraftContent, 'editedCells' | 'addedRows' | 'removedTees'> & {
  layoutChanges: DraftContent['slots']['layout']
}

const editedIn = ({ editedCells, addedRows, removedTees, slots }: DraftContent): Edited => ({
  editedCells,
  addedRows,
  removedTees,
  layoutChanges: slots.layout,
})

/** The card and the map are read one after the other, and the last of them tells. */
const untilAllIsRead = 0

/** Where a course's steps stand, read off its card, its map and the draft. */
export function useGuideFacts(record: EditableCard | undefined, map: CourseMapEditor) {
  const { doc, shapes, golf, treeCount: trees } = map
  const waitsFor = map.state === 'waiting' ? map.reason : undefined
  const { rowLabels, terrainChanges } = useDraft(draft => ({
    rowLabels: draft.rowLabels,
    terrainChanges: draft.slot('terrain'),
  }))
  const edited = useDraft(
    (draft): Edited => ({
      editedCells: draft.editedCells,
      addedRows: draft.addedRows,
      removedTees: draft.removedTees,
      layoutChanges: draft.slot('layout'),
    }),
  )
  const { editedCells, addedRows, removedTees, layoutChanges } = useWithSubmitted(
    edited,
    editedIn,
    untilAllIsRead,
  )
  const card = useMemo(() => {
    const { changes } = cardChanges({ editedCells, addedRows, removedTees, labels: rowLabels })
    return guideHoles(
      doc?.input,
      record,
      changes.map(({ change }) => change),
    )
  }, [doc, record, editedCells, addedRows, removedTees, rowLabels])

  const isChecked = !record?.course.isPracticeFacility
  const coverage = useMemo(
    () =>
      doc && golf && isChecked ? placementChecks({ doc, shapes, golf, card, layoutChanges }) : [],
    [doc, shapes, golf, card, layoutChanges, isChecked],
  )
  const expectedHoles = expectedHoleCount(card, golf)
  const facts = useSameRecord({
    card,
    coverage,
    expectedHoles,
    golf,
    shapes,
    waitsFor,
    record,
    editedCells,
    footprintDrafted: terrainChanges.some(({ op }) => op === 'canvas'),
    trees,
  })
  const statusLines = useMemo(() => stepStatusLines(facts), [facts])
  return { card, coverage, expectedHoles, statusLines }
}
