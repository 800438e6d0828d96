/** The records of the map editor: its state, its actions and the document it saves. */
import type { CourseStyle } from '../../course/catalogs/look/course-look'
import type { MixShare } from '../../course/catalogs/trees/regional-planting-mixes'
import type { Point } from '../../course/geometry/point'
import type {
  HoleLayout,
  LayoutFeature,
  LayoutLayer,
  NodeType,
} from '../../course/layout/layout-document'
import type { ImageryOverlay } from '../map/canvas-assets'

export type EditorTool = 'select' | 'spline' | 'magicWand'

export type EditorSelection =
  | { type: 'none' }
  | { type: 'feature'; featureId: string }
  /** Two or more shapes, in the order they were selected. */
  | { type: 'features'; featureIds: string[] }
  | { type: 'point'; featureId: string; pointIndex: number }

/** The course look; the editor itself keeps the tree mix as a list. */
export type EditorCourseStyle = { [key: string]: CourseStyle[string] | MixShare[] | undefined }

export type DragTarget =
  /** It is panned. */
  | { type: 'map' }
  | { type: 'features'; ids: readonly string[] }
  | { type: 'point'; featureId: string; pointIndex: number }
  | { type: 'bezier-control'; featureId: string; segmentIndex: number; controlIndex: 0 | 1 }
  | { type: 'overlay'; id: string }

/** The lists at the moment of recording. Records are never changed in place, so they are shared. */
export type HistorySnapshot = Pick<
  SplineEditorState,
  'features' | 'layers' | 'activePoints' | 'overlays'
> & { holeLayouts?: HoleLayout[] }

export interface SplineEditorState {
  activeTool: EditorTool
  selection: EditorSelection
  /** The points placed so far of the shape being drawn. */
  activePoints: Point[]
  selectedSurface: string
  activeLayerId: string
  features: LayoutFeature[]
  layers: LayoutLayer[]
  /** Bottom first, as layers are. */
  overlays: ImageryOverlay[]
  /** What is under way with the pointer. */
  dragTarget: DragTarget | null
  history: HistorySnapshot[]
  /** The snapshot that the next undo restores; -1 when there is none. */
  historyIndex: number
  holeLayouts: HoleLayout[]
  courseStyle: EditorCourseStyle
  lockedFeatureIds: ReadonlySet<string>
  /** The names of the other courses that share a shape. */
  sharedFeatures: ReadonlyMap<string, readonly string[]>
  /** What goes along when a shape is moved whole: with a green its fringe. */
  companions: ReadonlyMap<string, readonly string[]>
  /** Goes up each time the host replaces the document. */
  documentVersion: number
}

export type FeatureUpdates = Partial<LayoutFeature>

/** The host's document, in place of whatever the editor shows. */
export interface EditorDocument {
  features: readonly LayoutFeature[]
  layers: readonly LayoutLayer[]
  holeLayouts?: readonly HoleLayout[]
  lockedFeatureIds?: readonly string[]
  sharedFeatures?: Readonly<Record<string, readonly string[]>>
  companions?: ReadonlyMap<string, readonly string[]>
  activeLayerId?: string
}

export type EditorAction =
  // The document.
  | ({ type: 'REPLACE_DOCUMENT' } & EditorDocument)
  | {
      type: 'IMPORT_FEATURES'
      features: readonly LayoutFeature[]
      layers: readonly LayoutLayer[]
      replaceExisting?: boolean
    }
  | { type: 'SET_COURSE_STYLE'; style: EditorCourseStyle }
  // Tool and selection.
  | { type: 'SET_TOOL'; tool: EditorTool }
  | { type: 'SELECT_FEATURES'; featureIds: readonly string[] }
  | { type: 'SELECT_FEATURE'; featureId: string }
  | { type: 'TOGGLE_FEATURE_SELECTION'; featureId: string }
  | { type: 'SELECT_POINT'; featureId: string; pointIndex: number }
  | { type: 'CLEAR_SELECTION' }
  | {
      type: 'SELECT_ALL_FEATURES'
      surface?: string
      layerId?: string
      /** Those on the map; without them all that the document shows. */
      shown?: readonly LayoutFeature[]
    }
  | { type: 'SET_SURFACE'; surface: string }
  // Drawing.
  | { type: 'ADD_POINT'; point: Point }
  | { type: 'UNDO_POINT' }
  | { type: 'CLOSE_SHAPE'; newFeature: LayoutFeature }
  | { type: 'CLEAR_ACTIVE_POINTS' }
  // Shapes.
  // With `coalesce` a change belongs to the undo step of the one before, as along a slider.
  | { type: 'UPDATE_FEATURE'; featureId: string; updates: FeatureUpdates; coalesce?: boolean }
  | {
      type: 'UPDATE_FEATURES'
      featureIds: readonly string[]
      updates: FeatureUpdates
      coalesce?: boolean
    }
  | {
      type: 'UPDATE_FEATURES_BATCH'
      featureUpdates: readonly { featureId: string; updates: FeatureUpdates }[]
    }
  | { type: 'DELETE_FEATURE'; featureId: string }
  | { type: 'DELETE_FEATURES'; featureIds: readonly string[] }
  | {
      type: 'MERGE_FEATURES'
      featureIds: readonly string[]
      mergedFeatures: readonly LayoutFeature[]
    }
  | { type: 'SPLIT_FEATURE'; featureId: string; splitFeatures: readonly LayoutFeature[] }
  | { type: 'CONVERT_TO_BEZIER'; featureId: string }
  // Transforms.
  | { type: 'MOVE_FEATURES'; featureIds: readonly string[]; deltaX: number; deltaY: number }
  | { type: 'NUDGE_SELECTION'; deltaX: number; deltaY: number; coalesce?: boolean }
  | {
      type: 'DUPLICATE_FEATURES'
      featureIds: readonly string[]
      offsetX?: number
      offsetY?: number
    }
  | {
      type: 'EXTRUDE_FEATURES'
      featureIds: readonly string[]
      offsetMeters: number
      updates: FeatureUpdates
    }
  | { type: 'SCALE_FEATURES'; featureIds: readonly string[]; scale: number }
  | {
      type: 'SCALE_FEATURES_FROM_CENTER'
      featureIds: readonly string[]
      scale: number
      centerX?: number
      centerY?: number
    }
  | {
      type: 'ROTATE_FEATURES'
      featureIds: readonly string[]
      angleDegrees: number
      centerX?: number
      centerY?: number
    }
  | { type: 'OFFSET_FEATURES'; featureIds: readonly string[]; offsetMeters: number }
  // Nodes and handles.
  | { type: 'INSERT_POINT'; featureId: string; pointIndex: number; point: Point }
  | { type: 'DELETE_POINT'; featureId: string; pointIndex: number; preserveShape?: boolean }
  | { type: 'MOVE_POINT'; featureId: string; pointIndex: number; newPosition: Point }
  | {
      type: 'MOVE_BEZIER_CONTROL'
      featureId: string
      segmentIndex: number
      controlIndex: 0 | 1
      newPosition: Point
      breakConstraint?: boolean
      snapAngle?: boolean
    }
  | { type: 'RETRACT_HANDLE'; featureId: string; segmentIndex: number; controlIndex: 0 | 1 }
  | { type: 'SET_NODE_TYPE'; featureId: string; pointIndex: number; nodeType: NodeType }
  // Layers.
  | { type: 'ADD_LAYER'; layer: LayoutLayer }
  | { type: 'DELETE_LAYER'; layerId: string }
  | { type: 'RENAME_LAYER'; layerId: string; name: string }
  | { type: 'SET_ACTIVE_LAYER'; layerId: string }
  | { type: 'TOGGLE_LAYER_VISIBILITY'; layerId: string }
  | { type: 'SET_ALL_VISIBILITY'; visible: boolean }
  | { type: 'SET_LAYER_OPACITY'; layerId: string; opacity: number }
  | { type: 'TOGGLE_LAYER_LOCK'; layerId: string }
  | { type: 'REORDER_LAYERS'; fromIndex: number; toIndex: number }
  | { type: 'MOVE_FEATURE_TO_LAYER'; featureId: string; layerId: string }
  | { type: 'REORDER_FEATURE_IN_LAYER'; layerId: string; fromIndex: number; toIndex: number }
  | {
      type: 'MOVE_FEATURES_TO_POSITION'
      featureIds: readonly string[]
      targetLayerId: string
      targetIndex: number
    }
  // Pictures.
  | { type: 'SET_OVERLAY_VISIBILITY'; overlayId: string; visible: boolean }
  | { type: 'SET_OVERLAY_LOCKED'; overlayId: string; locked: boolean }
  | { type: 'SET_OVERLAY_OPACITY'; overlayId: string; opacity: number }
  | { type: 'MOVE_OVERLAY'; overlayIds: readonly string[]; deltaX: number; deltaY: number }
  | { type: 'SET_CUSTOM_OVERLAYS'; overlays: readonly ImageryOverlay[] }
  | { type: 'REORDER_OVERLAYS'; fromIndex: number; toIndex: number }
  // Drags: one undo step each, however many moves follow.
  | { type: 'START_DRAG'; target: DragTarget }
  | { type: 'END_DRAG' }
  // History.
  | { type: 'UNDO' }
  | { type: 'REDO' }

/** Pan and zoom; zoom 1 without pan shows the whole view square. */
export interface EditorViewport {
  panX: number
  panY: number
  zoom: number
}

/** The form in which a document is stored. */
export interface SplineDocument {
  style?: EditorCourseStyle
  overlays: SavedOverlay[]
  layers: Omit<LayoutLayer, 'kind'>[]
  features: LayoutFeature[]
  holeLayouts: HoleLayout[]
}

export type SavedOverlay = Pick<
  ImageryOverlay,
  'id' | 'visible' | 'opacity' | 'locked' | 'offsetX' | 'offsetY'
> &
  Partial<Pick<ImageryOverlay, 'custom' | 'scale' | 'aspect' | 's3Uri' | 'label'>>
