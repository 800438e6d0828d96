/*
 * Plain shapes, layers and canvas assets for tests, and a small editor that needs no page. The
 * editor runs the real `splineEditorReducer`: it starts from the initial state, takes the given
 * shapes in as a document, and holds the latest state in a closure that `do` moves on action by
 * action.
 */
import type { Point, Ring } from '../../course/geometry/point'
import type { LayoutFeature, LayoutLayer } from '../../course/layout/layout-document'
import type { CourseCanvasAssets } from '../map/canvas-assets'
import type { EditorAction, SplineEditorState } from './editor-state'
import { initialEditorState } from './initial-state'
import { splineEditorReducer } from './spline-editor-reducer'

/**
 * The ring is not closed by repeating its first point: `square(10)` has four nodes, and index 3 is
 * `[0, 10]`.
 */
export const square = (size: number, [x, y]: Point = [0, 0]): Ring => [
  [x, y],
  [x + size, y],
  [x + size, y + size],
  [x, y + size],
]

/** A straight polygon, unless told otherwise. */
export const shape = (id: string, more: Partial<LayoutFeature> = {}): LayoutFeature => ({
  id,
  name: id,
  surface: 'fairway',
  color: '#00c423',
  points: square(10),
  visible: true,
  layerId: 'golf',
  curveEnabled: false,
  ...more,
})

export const layer = (id: string, ...featureIds: string[]): LayoutLayer => ({
  id,
  name: id,
  visible: true,
  opacity: 1,
  locked: false,
  featureIds,
})

export const canvasAssets = (more: Partial<CourseCanvasAssets> = {}): CourseCanvasAssets => ({
  canvasSizeMeters: 1000,
  files: {
    hillshade: null,
    googleOverlay: null,
    googleOverlayOuter: null,
    bingOverlay: null,
    bingOverlayOuter: null,
  },
  ...more,
})

/** An editor without a page: shapes go into the layer `golf` unless layers are given. */
export function editorWith(
  features: LayoutFeature[],
  layers: LayoutLayer[] = [layer('golf', ...features.map(({ id }) => id))],
  lockedFeatureIds: string[] = [],
) {
  let state: SplineEditorState = splineEditorReducer(initialEditorState(canvasAssets()), {
    type: 'REPLACE_DOCUMENT',
    features,
    layers,
    lockedFeatureIds,
  })
  // `state` is a getter, so it must be read again after each `do`; a copy taken earlier stays at
  // the old state. `do` returns `this` for chaining and so must be called on the editor.
  return {
    get state() {
      return state
    },
    shape: (id: string) => state.features.find(feature => feature.id === id)!,
    layer: (id: string) => state.layers.find(found => found.id === id)!,
    do(...actions: EditorAction[]) {
      for (const action of actions) state = splineEditorReducer(state, action)
      return this
    },
  }
}
