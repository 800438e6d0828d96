import { createContext, useCallback, useContext, useSyncExternalStore } from 'react'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { EditorSession } from './editor-session'
import type { MapGestures } from './view/map-gestures'

export interface EditorSessionValue {
  session: EditorSession
  gestures: MapGestures
}

export const EditorSessionContext = createContext<EditorSessionValue | null>(null)

export function useEditorSession(): EditorSessionValue {
  const value = useContext(EditorSessionContext)
  if (!value) throw new Error('useEditorSession must be used within a SplineEditor')
  return value
}

/** The shapes on the map, in paint order. */
export function useShownShapes(): LayoutFeature[] {
  const { editor, visibility, inputs, shownShapes } = useEditorSession().session
  const subscribe = useCallback(
    (listener: () => void) => {
      const ends = [editor, visibility, inputs].map(store => store.subscribe(listener))
      return () => {
        for (const end of ends) end()
      }
    },
    [editor, visibility, inputs],
  )
  return useSyncExternalStore(subscribe, shownShapes)
}
