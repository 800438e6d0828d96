import { useCallback } from 'react'
import { useStoreValue } from '../../frame/value-store'
import type { DrawingSettings } from '../drawing-settings'
import { useEditorScreen } from '../editor-screen'

/** The settings of the next shape, and the change of some of them. */
export function useDrawingSettings() {
  const { drawing } = useEditorScreen()
  const settings = useStoreValue(drawing)
  const change = useCallback(
    (changes: Partial<DrawingSettings>) => drawing.set({ ...drawing.get(), ...changes }),
    [drawing],
  )
  return { settings, change }
}
