import { useEffect } from 'react'
import { useStoreValue } from '../frame/value-store'
import { type EditorNotes as Notes, patch } from './editor-session'
import { useEditorSession } from './editor-session-context'
import styles from './spline-editor.module.css'

const shownMs = { hiddenLayer: 4000, playableArea: 6000 }

/** Short notes over the map, which leave by themselves. */
export function EditorNotes() {
  const { hiddenLayer, playableArea } = useStoreValue(useEditorSession().session.notes)
  useTimedNote('hiddenLayer', hiddenLayer)
  useTimedNote('playableArea', playableArea)
  return (
    <div className={styles.notes} aria-live="polite">
      {playableArea && (
        <p>
          This shape reaches past the playable area. What lies outside it is surroundings: nobody
          can play there.
        </p>
      )}
      {hiddenLayer && (
        <p>The new shape is on “{hiddenLayer.name}”, which is hidden. Show the layer to see it.</p>
      )}
    </div>
  )
}

function useTimedNote<Name extends keyof Notes>(name: Name, note: Notes[Name]) {
  const { notes } = useEditorSession().session
  useEffect(() => {
    if (!note) return
    const timer = setTimeout(() => patch(notes, { [name]: null }), shownMs[name])
    return () => clearTimeout(timer)
  }, [notes, name, note])
}
