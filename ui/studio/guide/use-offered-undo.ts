import { useLayoutEffect } from 'react'
import type { StepBodyProps, StepUndo } from '../step-body-props'

/** Hands the guide a step's own undo, with the same picture that shows the edit. */
export function useOfferedUndo(
  onUndoChange: StepBodyProps['onUndoChange'],
  { can, canRedo, undo, redo }: StepUndo,
) {
  useLayoutEffect(
    () => onUndoChange({ can, canRedo, undo, redo }),
    [onUndoChange, can, canRedo, undo, redo],
  )
  // An ordinary effect would end after the next step has handed over its undo, and take that away.
  useLayoutEffect(() => () => onUndoChange(null), [onUndoChange])
}
