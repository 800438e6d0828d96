import { useContext, useEffect, useLayoutEffect, useMemo } from 'react'
import { DraftContext, useDraft } from '../../draft/use-draft'
import type { StepBodyProps } from '../guide/step-bodies'
import { createRecordHistory } from './record-history'

/** What is typed into one field belongs together, until it is taken by Enter. */
const isTyping = ({ target, key }: KeyboardEvent) =>
  key !== 'Enter' &&
  (target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && /^(text|search|number|url|tel)$/.test(target.type)))

/** Undo for the steps of a course's record, as long as one of them is open. */
export function useRecordUndo(onUndoChange: StepBodyProps['onUndoChange']) {
  const source = useContext(DraftContext)
  const history = useMemo(() => source && createRecordHistory(source), [source])
  useLayoutEffect(() => history?.follow(), [history])
  useEffect(() => {
    if (!history) return
    const takeKey = (event: KeyboardEvent) => isTyping(event) || history.nextStep()
    addEventListener('keydown', takeKey, true)
    addEventListener('pointerdown', history.nextStep, true)
    addEventListener('focusin', history.nextStep, true)
    return () => {
      removeEventListener('keydown', takeKey, true)
      removeEventListener('pointerdown', history.nextStep, true)
      removeEventListener('focusin', history.nextStep, true)
    }
  }, [history])

  const { canUndo, canRedo } = useDraft(() => ({
    canUndo: history?.canUndo() ?? false,
    canRedo: history?.canRedo() ?? false,
  }))
  // With the same picture that shows the edit.
  useLayoutEffect(() => {
    if (history) onUndoChange({ can: canUndo, canRedo, undo: history.undo, redo: history.redo })
  }, [history, canUndo, canRedo, onUndoChange])
  useEffect(() => () => onUndoChange(null), [onUndoChange])
}
