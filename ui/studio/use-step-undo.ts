import { useContext, useEffect, useLayoutEffect, useMemo } from 'react'
import { DraftContext, useDraft } from '../draft/use-draft'
import type { StepBodyProps } from './guide/step-bodies'
import { useOfferedUndo } from './guide/use-offered-undo'
import { createStepHistory, type StepHistory, type StepParts } from './step-history'

const nothing = () => {}

/** What is typed into one field belongs together. These keys take it, or go on to the next one. */
const isTyping = ({ target, key }: KeyboardEvent) =>
  !/^(Enter|Tab|Arrow.*)$/.test(key) &&
  (target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && /^(text|search|number|url|tel)$/.test(target.type)))

/** The edits of these parts of the draft, as long as the step is open. */
export function useStepHistory(parts: readonly (keyof StepParts)[]): StepHistory | null {
  const source = useContext(DraftContext)
  const history = useMemo(() => source && createStepHistory(source, parts), [source, parts])
  useLayoutEffect(() => history?.follow(), [history])
  useEffect(() => {
    if (!history) return
    const takeKey = (event: KeyboardEvent) => isTyping(event) || history.nextStep()
    addEventListener('keydown', takeKey, true)
    addEventListener('pointerdown', history.nextStep, true)
    // What comes from the running game meanwhile is no part of the last step here.
    addEventListener('blur', history.nextStep)
    return () => {
      removeEventListener('keydown', takeKey, true)
      removeEventListener('pointerdown', history.nextStep, true)
      removeEventListener('blur', history.nextStep)
    }
  }, [history])
  return history
}

/** Undo for a step that changes these parts of the draft. */
export function useStepUndo(
  parts: readonly (keyof StepParts)[],
  onUndoChange: StepBodyProps['onUndoChange'],
) {
  const history = useStepHistory(parts)
  const { canUndo, canRedo } = useDraft(() => ({
    canUndo: history?.canUndo() ?? false,
    canRedo: history?.canRedo() ?? false,
  }))
  const { undo = nothing, redo = nothing } = history ?? {}
  useOfferedUndo(onUndoChange, { can: canUndo, canRedo, undo, redo })
}
