import { useEffect, useRef } from 'react'
import { isBehindDialog } from '../../frame/is-behind-dialog'
import { isFieldKeyEvent } from '../../frame/is-field-key-event'

/** Undo and redo by keyboard where no map takes the keys. */
export function useUndoRedoKeys(active: boolean, undo: () => void, redo: () => void) {
  const latest = useRef({ undo, redo })
  useEffect(() => {
    latest.current = { undo, redo }
  })
  useEffect(() => {
    if (!active) return
    function onKeyDown(event: KeyboardEvent) {
      if (!(event.ctrlKey || event.metaKey) || isFieldKeyEvent(event) || isBehindDialog()) return
      const key = event.key.toLowerCase()
      if (key !== 'z' && key !== 'y') return
      event.preventDefault()
      if (key === 'y' || event.shiftKey) latest.current.redo()
      else latest.current.undo()
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [active])
}
