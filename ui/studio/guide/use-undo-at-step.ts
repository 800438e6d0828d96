import { mapParts } from '../../../course/draft/undo/edit-notes'
import { useUndoOf } from '../use-step-undo'
import { stepBodies } from './step-bodies'

/** Undo and redo of what a step edits, also after others were opened meanwhile. */
export const useUndoAtStep = (stepId: string) => useUndoOf(stepBodies[stepId]?.undoes ?? mapParts)
