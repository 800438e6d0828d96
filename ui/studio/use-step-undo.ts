import { useMemo } from 'react'
import type { EditedPart } from '../../course/draft/undo/edit-notes'
import { useDraft } from '../draft/use-draft'

/**
 * Undo and redo of these parts of the draft. `undoes` and `redoes` name the part that the next one
 * would change.
 */
export function useUndoOf(parts: readonly EditedPart[]) {
  const { undoes, redoes, undo, redo } = useDraft(draft => ({
    undoes: draft.undoes(parts),
    redoes: draft.redoes(parts),
    undo: draft.undo,
    redo: draft.redo,
  }))
  const steps = useMemo(
    () => ({ undo: () => undo(parts), redo: () => redo(parts) }),
    [undo, redo, parts],
  )
  return { ...steps, undoes, redoes, canUndo: undoes !== null, canRedo: redoes !== null }
}
