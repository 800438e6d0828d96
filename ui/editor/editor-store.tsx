/** One store for each mounted editor, and how its views read it. */
import {
  createContext,
  type ReactNode,
  useContext,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { createValueStore, type ValueStore } from '../frame/value-store'
import type { CourseCanvasAssets } from '../map/canvas-assets'
import type { EditorProviderInputs } from './editor-inputs'
import type { EditorAction, EditorViewport, SplineEditorState } from './editor-state'
import { loadEditorState } from './saved-document'
import { splineEditorReducer } from './spline-editor-reducer'
import { zoomedAbout } from './view/viewport'

export interface SplineEditorContextValue {
  /** The state of this moment, for handlers; views read it through `useEditorState`. */
  getState: () => SplineEditorState
  subscribe: (listener: (state: SplineEditorState) => void) => () => void
  dispatch: (action: EditorAction) => void
  canvasSize: number
  courseTitle?: string
  assets: CourseCanvasAssets
  /** Pan and zoom, which change without any view being drawn again. */
  viewport: ValueStore<EditorViewport>
}

const SplineEditorContext = createContext<SplineEditorContextValue | null>(null)

const wholeView: EditorViewport = { panX: 0, panY: 0, zoom: 1 }

/** The course without its surroundings, as the map opens. */
export const courseView = (size: number, extent: number): EditorViewport =>
  zoomedAbout(wholeView, [size / 2, size / 2], extent / size)

export function SplineEditorProvider({
  assets,
  courseTitle,
  canvasSize,
  initialData,
  practiceMode,
  customOverlayUrls,
  viewport,
  children,
}: EditorProviderInputs & { canvasSize: number; children: ReactNode }) {
  // Made once: another course takes another provider.
  const [made] = useState(() => {
    const store = createValueStore(
      loadEditorState(assets, initialData, practiceMode, customOverlayUrls),
    )
    return {
      getState: store.get,
      subscribe: store.subscribe,
      dispatch: (action: EditorAction) => {
        const next = splineEditorReducer(store.get(), action)
        if (next !== store.get()) store.set(next)
      },
      viewport: viewport ?? createValueStore(wholeView),
    }
  })
  const value = useMemo(
    () => ({ ...made, canvasSize, courseTitle, assets }),
    [made, canvasSize, courseTitle, assets],
  )
  return <SplineEditorContext value={value}>{children}</SplineEditorContext>
}

export function useSplineEditor(): SplineEditorContextValue {
  const context = useContext(SplineEditorContext)
  if (!context) throw new Error('useSplineEditor must be used within a SplineEditorProvider')
  return context
}

/**
 * A part of the state. What `select` gives must be the same object while the state is the same:
 * pick fields here, and work out lists from them with `useMemo`.
 */
export function useEditorState<Part>(select: (state: SplineEditorState) => Part): Part {
  const { subscribe, getState } = useSplineEditor()
  return useSyncExternalStore(subscribe, () => select(getState()))
}

/**
 * As `useEditorState`, but holding still while something is dragged. For lists of thousands of
 * shapes, which need not be drawn again for every step of a drag.
 */
export function useRestingEditorState<Part>(select: (state: SplineEditorState) => Part): Part {
  const { subscribe, getState } = useSplineEditor()
  const [resting] = useState(() => ({ state: getState() }))
  return useSyncExternalStore(subscribe, () => {
    const state = getState()
    if (!state.dragTarget || state.dragTarget.type === 'map') resting.state = state
    return select(resting.state)
  })
}
