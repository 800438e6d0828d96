import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { useDraft } from '../../draft/use-draft'
import type { StepBodyProps } from '../guide/step-bodies'

/** Undefined for a value that the course does not set. */
type Values = Readonly<Record<string, string | undefined>>
type Step = { before: Values; after: Values; press: number }

/**
 * Undo for the step whose edits are all of the look. A slider sets many values on its way, and they
 * are one step: those that belong to one press within `panel`.
 */
export function useLookUndo(
  panel: RefObject<HTMLElement | null>,
  { course, onUndoChange }: Pick<StepBodyProps, 'course' | 'onUndoChange'>,
) {
  const dropLook = useDraft(draft => draft.dropLook)
  const { look, setLook } = course
  const latest = useRef({ look, setLook })
  useEffect(() => {
    latest.current = { look, setLook }
  })
  const [history, setHistory] = useState<{ past: Step[]; future: Step[] }>({ past: [], future: [] })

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

  const set = useCallback((fields: CourseStyle) => {
    const { look, setLook } = latest.current
    const now = press.current
    const before = Object.fromEntries(Object.keys(fields).map(key => [key, look[key]]))
    setHistory(({ past }) => {
      const last = past.at(-1)
      const step =
        last?.press === now
          ? { before: { ...before, ...last.before }, after: { ...last.after, ...fields } }
          : { before, after: fields }
      const earlier = last?.press === now ? past.slice(0, -1) : past
      return { past: [...earlier, { ...step, press: now }], future: [] }
    })
    setLook(fields)
  }, [])

  const { past, future } = history
  useEffect(() => {
    const put = (values: Values) => {
      const given: Record<string, string> = {}
      for (const [key, value] of Object.entries(values)) {
        if (value === undefined) dropLook(key)
        else given[key] = value
      }
      latest.current.setLook(given)
    }
    const [last, next] = [past.at(-1), future[0]]
    const undo = () => {
      if (!last) return
      put(last.before)
      setHistory({ past: past.slice(0, -1), future: [last, ...future] })
    }
    const redo = () => {
      if (!next) return
      put(next.after)
      // Whatever follows is a step of its own.
      press.current++
      setHistory({ past: [...past, next], future: future.slice(1) })
    }
    onUndoChange({ can: last !== undefined, undo, redo: next && redo })
  }, [past, future, dropLook, onUndoChange])
  useEffect(() => () => onUndoChange(null), [onUndoChange])
  return set
}
