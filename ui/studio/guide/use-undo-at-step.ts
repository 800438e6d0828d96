import { useLayoutEffect } from 'react'
import { mapParts } from '../../../course/draft/undo/edit-notes'
import { useDraft } from '../../draft/use-draft'
import { useUndoOf } from '../use-step-undo'
import { stepBodies } from './step-bodies'

/** Undo and redo of what a step edits. But for the terrain, what was done before it was opened stays. */
export function useUndoAtStep(stepId: string) {
  const undoes = stepBodies[stepId]?.undoes
  const forgetSteps = useDraft(draft => draft.forgetSteps)
  useLayoutEffect(() => {
    if (undoes && stepId !== 'terrain') forgetSteps(undoes)
  }, [forgetSteps, undoes, stepId])
  return useUndoOf(undoes ?? mapParts)
}
