/** What the editor's view offers the panels, toolbar and dialogs that stand in it. */
import { createContext, useContext } from 'react'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { ValueStore } from '../frame/value-store'
import type { DrawingSettings } from './drawing-settings'
import type { EditorBodyInputs } from './editor-inputs'

/** Nodes picked one by one with Ctrl, in their order; "Split Shape" cuts between the first two. */
export interface PickedPoints {
  featureId: string
  indices: readonly number[]
}

export interface EditorSaving {
  isSaving: boolean
  error: string | null
  save: () => void
  autosave: boolean
  setAutosave: (on: boolean) => void
}

export interface EditorScreen {
  inputs: EditorBodyInputs
  /** Read it with `useStoreValue`. */
  drawing: ValueStore<DrawingSettings>
  pickedPoints: ValueStore<PickedPoints | null>
  /** Shown among the messages of the left sidebar. */
  importError: ValueStore<string | null>
  saving: EditorSaving
  /** What the panels remember while they are out of sight; see `useKeptState`. */
  kept: Map<string, unknown>
  /** Closes the shape being drawn, when it has enough points. */
  finishShape: () => void
  undoLastPoint: () => void
  /** Adds a shape that was drawn or traced, and makes sure that it can be seen. */
  addShape: (shape: LayoutFeature) => void
  selectAll: (only: { surface: string } | { layerId: string }) => void
  /** These ask first when another course shares one of the shapes, and else delete at once. */
  requestShapeDelete: (ids: readonly string[]) => void
  requestLayerDelete: (layerId: string) => void
  requestShapeReplace: (ids: readonly string[], replace: () => void) => void
  requestPointDelete: (featureId: string, pointIndex: number, preserveShape: boolean) => void
}

export const EditorScreenContext = createContext<EditorScreen | null>(null)

export function useEditorScreen(): EditorScreen {
  const screen = useContext(EditorScreenContext)
  if (!screen) throw new Error('useEditorScreen must be used within a SplineEditor')
  return screen
}
