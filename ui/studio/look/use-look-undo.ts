import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { useDraft } from '../../draft/use-draft'
import type { StepBodyProps } from '../guide/step-bodies'
import { createLookHistory } from './look-history'

/** Undo for the step whose edits are all of the look; a press is one within `panel`. */
export function useLookUndo(
  panel: RefObject<HTMLElement | null>,
  { course, onUndoChange }: Pick<StepBodyProps, 'course' | 'onUndoChange'>,
) {
  const dropLook = useDraft(draft => draft.dropLook)
  const { look, setLook } = course
  const latest = useRef({ look, setLook, dropLook })
  useLayoutEffect(() => {
    latest.current = { look, setLook, dropLook }
  })

  const press = useRef(0)
  useEffect(() => {
    const count = () => {
      press.current++
    }
    const { current } = panel
    current?.addEventListener('pointerdown', count, true)
    current?.addEventListener('keydown', count, true)
    return () => {
      current?.removeEventListener('pointerdown', count, true)
      current?.removeEventListener('keydown', count, true)
    }
  }, [panel])

  const [history] = useState(() =>
    createLookHistory(values => {
      const { setLook, dropLook } = latest.current
      const given: Record<string, string> = {}
      for (const [key, value] of Object.entries(values)) {
        if (value === undefined) dropLook(key)
        else given[key] = value
      }
      setLook(given)
      // Whatever follows is a step of its own.
      press.current++
    }),
  )
  const [canUndo, canRedo] = [history.canUndo(), history.canRedo()]
  // With the same picture that shows the edit, which draws this again.
  useLayoutEffect(() => {
    onUndoChange({ can: canUndo, canRedo, undo: history.undo, redo: history.redo })
  }, [canUndo, canRedo, history, onUndoChange])
  useEffect(() => () => onUndoChange(null), [onUndoChange])

  return useCallback(
    (fields: CourseStyle) => {
      history.note(fields, latest.current.look, press.current)
      latest.current.setLook(fields)
    },
    [history],
  )
}
