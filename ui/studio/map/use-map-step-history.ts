import { mapParts } from '../../../course/draft/undo/edit-notes'
import { useSameRecord } from '../../frame/use-same-record'
import { useUndoOf } from '../use-step-undo'
import type { CourseMapEditor } from './course-map-editor'
import type { MapHistoryButtons } from './studio-map'

/** Both are edited at the map steps. */
const mapAndLook = [...mapParts, 'look'] as const
const ofLook = "changing the course's look"

export const useMapStepHistory = (course: CourseMapEditor) =>
  useHistoryButtons(course, useUndoOf(mapAndLook))

/** Beside a map that no step of its own edits. */
export const useMapHistory = (course: CourseMapEditor) =>
  useHistoryButtons(course, useUndoOf(mapParts))

/** Keeps its identity while the buttons stay as they are. */
function useHistoryButtons(
  course: CourseMapEditor,
  { undo, redo, canUndo, canRedo, undoes, redoes }: ReturnType<typeof useUndoOf>,
): MapHistoryButtons {
  const undoWhat = undoes === 'look' ? ofLook : course.undoWhat
  const redoWhat = redoes === 'look' ? ofLook : course.redoWhat
  return useSameRecord({ undo, redo, canUndo, canRedo, undoWhat, redoWhat })
}
