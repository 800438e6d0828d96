import { useMemo } from 'react'
import { mapParts } from '../../../course/draft/edit-notes'
import { useStepUndo } from '../use-step-undo'
import type { CourseMapEditor } from './course-map-editor'
import type { MapHistoryButtons } from './studio-map-loading'

/** Both are edited at the map steps. */
const mapAndLook = [...mapParts, 'look'] as const
const ofLook = "changing the course's look"

/** Keeps its identity while the buttons stay as they are. */
export function useMapStepHistory(course: CourseMapEditor): MapHistoryButtons {
  const { undo, redo, canUndo, canRedo, undoes, redoes } = useStepUndo(mapAndLook)
  const undoWhat = undoes === 'look' ? ofLook : course.undoWhat
  const redoWhat = redoes === 'look' ? ofLook : course.redoWhat
  return useMemo(
    () => ({ undo, redo, canUndo, canRedo, undoWhat, redoWhat }),
    [undo, redo, canUndo, canRedo, undoWhat, redoWhat],
  )
}
