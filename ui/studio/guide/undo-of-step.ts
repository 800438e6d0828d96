import type { CourseMapEditor } from '../map/course-map-editor'
import type { StepUndo } from '../step-body-props'
import { stepBodies } from './step-bodies'

/** Moves nothing. A step has this until it has said what it can undo. */
const noUndo: StepUndo = { can: false, canRedo: false, undo() {}, redo() {} }

/**
 * What undo and redo are about at a step. Both can be called at any time and act on the draft as it
 * is then; `can` and `canRedo` are as old as the picture, and good for buttons alone. A key that is
 * pressed right after an edit comes before the page is drawn with it.
 */
export function undoOfStep(stepId: string, { step, map }: Sources): StepUndo & { what?: string } {
  if (stepBodies[stepId]?.hasOwnUndo) return step ?? noUndo
  const { canUndo, canRedo, undo, redo, undoWhat } = map
  return { can: canUndo, canRedo, undo, redo, what: undoWhat }
}

type Sources = {
  step: StepUndo | null
  map: Pick<CourseMapEditor, 'undo' | 'redo' | 'canUndo' | 'canRedo' | 'undoWhat'>
}
