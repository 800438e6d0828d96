import type { CourseMapEditor } from '../map/course-map-editor'
import { type StepUndo, stepBodies } from './step-bodies'

/** Moves nothing. A step has this until it has said what it can undo. */
export const noUndo: StepUndo = { can: false, canRedo: false, undo() {}, redo() {} }

/**
 * What undo and redo are about at a step. Both can be called at any time and act on the draft as it
 * is then; `can` and `canRedo` are as old as the picture, and good for buttons alone. A key that is
 * pressed right after an edit comes before the page is drawn with it.
 */
export function undoOfStep(
  stepId: string,
  { terrainUndo, step, map }: Sources,
): StepUndo & { what?: string } {
  if (stepId === 'terrain') {
    const { canUndo, canRedo, undo, redo } = terrainUndo
    return { can: canUndo, canRedo, undo, redo }
  }
  if (stepBodies[stepId]?.hasOwnUndo) return step ?? noUndo
  const { canUndo, canRedo, undo, redo, undoWhat } = map
  return { can: canUndo, canRedo, undo, redo, what: undoWhat }
}

type Sources = {
  terrainUndo: Pick<CourseMapEditor, 'undo' | 'redo' | 'canUndo' | 'canRedo'>
  step: StepUndo | null
  map: Pick<CourseMapEditor, 'undo' | 'redo' | 'canUndo' | 'canRedo' | 'undoWhat'>
}
