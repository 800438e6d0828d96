/**
 * What a mounted editor keeps outside its document: how the map is shown, what the pointer is
 * doing and what the panels have set. Made once, so that handlers never see an old render.
 */
import type { Point } from '../../course/geometry/point'
import type { LayoutFeature } from '../../course/layout/layout-document'
import { createValueStore, type ValueStore } from '../frame/value-store'
import type { ShiftStore } from './canvas/course-painter'
import { type DrawingSettings, forSurface, initialDrawingSettings } from './drawing-settings'
import type {
  EditorBodyInputs,
  RegionOperation,
  SelectionRegion,
  SelectMode,
} from './editor-inputs'
import type { PickedPoints } from './editor-screen'
import type { SplineEditorContextValue } from './editor-store'
import { viewSquareOf } from './initial-state'
import { followSelection } from './picked-points'
import { initialVisibility, rememberShown, type ShapeVisibility } from './shown-shapes'
import { type ViewSizes, viewSizes } from './view/view-sizes'

export interface RegionGesture {
  region: SelectionRegion
  pointerId: number
  start: Point
  /** At any time since the press. */
  shiftHeld: boolean
}

export interface RegionSettings {
  mode: SelectMode
  /** The width of the brush in metres. */
  brush: number
  operation: RegionOperation
  gesture: RegionGesture | null
}

/** Marks that follow the pointer. */
export interface PointerMarks {
  /** Where the next point of the shape being drawn would go. */
  rubberBand: Point | null
  /** Where Shift and a click would put a vertex. */
  insertion: Point | null
}

/** Each is an object of its own, so that a second note starts its time anew. */
export interface EditorNotes {
  hiddenLayer: { name: string } | null
  playableArea: { since: number } | null
}

export interface DeleteQuestion {
  courses: readonly string[]
  count: number
  onConfirm: () => void
}

export interface EditorSession {
  editor: SplineEditorContextValue
  inputs: ValueStore<EditorBodyInputs>
  /** The element that takes the pointer. */
  surface: { current: SVGSVGElement | null }
  view: { origin: number; extent: number }
  sizes: ValueStore<ViewSizes>
  drawing: ValueStore<DrawingSettings>
  visibility: ValueStore<ShapeVisibility>
  pickedPoints: ValueStore<PickedPoints | null>
  regions: ValueStore<RegionSettings>
  pointerMarks: ValueStore<PointerMarks>
  /** How far all shapes are shown from their places, while a drag shifts the whole layout. */
  shapesShift: ShiftStore
  notes: ValueStore<EditorNotes>
  deleteQuestion: ValueStore<DeleteQuestion | null>
  importError: ValueStore<string | null>
  /** What the panels remember while they are out of sight. */
  kept: Map<string, unknown>
  /** Set by the magic wand: traces what lies at the point. */
  trace: { current: ((point: Point) => void) | null }
  /** In paint order; only these can be seen and picked. */
  shownShapes: () => LayoutFeature[]
}

export function createEditorSession(
  editor: SplineEditorContextValue,
  initialInputs: EditorBodyInputs,
): EditorSession {
  const inputs = createValueStore(initialInputs)
  const visibility = createValueStore(initialVisibility(initialInputs))
  const view = viewSquareOf(editor.assets)
  const shown = rememberShown()
  return {
    editor,
    inputs,
    surface: { current: null },
    view,
    sizes: createValueStore(viewSizes(0, view.extent, 1)),
    drawing: createValueStore(initialDrawingSettings(editor.getState().selectedSurface)),
    visibility,
    pickedPoints: createValueStore<PickedPoints | null>(null),
    regions: createValueStore<RegionSettings>({
      mode: 'click',
      brush: 20,
      operation: 'add',
      gesture: null,
    }),
    pointerMarks: createValueStore<PointerMarks>({ rubberBand: null, insertion: null }),
    shapesShift: createValueStore<Point | null>(null),
    notes: createValueStore<EditorNotes>({ hiddenLayer: null, playableArea: null }),
    deleteQuestion: createValueStore<DeleteQuestion | null>(null),
    importError: createValueStore<string | null>(null),
    kept: new Map(),
    trace: { current: null },
    shownShapes: () => {
      const { layers, features } = editor.getState()
      const { stepGroups, document } = inputs.get()
      return shown({ layers, features, visibility: visibility.get(), stepGroups, document })
    },
  }
}

/** Keeps what depends on the document in step with it; returns the end of that. */
export function followDocument({ editor, drawing, pickedPoints }: EditorSession): () => void {
  let before = editor.getState()
  return editor.subscribe(state => {
    if (state.selectedSurface !== before.selectedSurface) {
      drawing.set(forSurface(drawing.get(), state.selectedSurface))
    }
    const picked = followSelection(pickedPoints.get(), before, state)
    if (picked !== pickedPoints.get()) pickedPoints.set(picked)
    before = state
  })
}

/** Sets some fields of a store's record. */
export const patch = <T extends object>(store: ValueStore<T>, fields: Partial<T>) =>
  store.set({ ...store.get(), ...fields })
