/** What a page that shows the map editor gives it, hears from it and may ask of it. */
import type { ReactNode } from 'react'
import type { OsmTags } from '../../course/catalogs/osm-element'
import type { Point } from '../../course/geometry/point'
import type { LayoutFeature, RenderType } from '../../course/layout/layout-document'
import type { ValueStore } from '../frame/value-store'
import type { CourseCanvasAssets, ImageryOverlay } from '../map/canvas-assets'
import type { EditorDocument, EditorTool, EditorViewport, SplineDocument } from './editor-state'

export interface StepGroup {
  id: string
  label: string
  featureIds: readonly string[]
  shown: boolean
  /** Shown in place of the number of shapes. */
  count?: number
}

export interface SurfaceChoice {
  surface: string
  label: string
}

/** What the drawing tool draws. The host may keep fields of its own in it. */
export interface DrawKind extends SurfaceChoice {
  renderType?: RenderType
}

/** The list of a step's shapes. */
export interface ShapeListInput {
  ids: readonly string[]
  titles: ReadonlyMap<string, string>
  origin?: (id: string) => string | null | undefined
  /** What players may call it, besides its title. */
  kindWords?: (id: string) => string | undefined
  /** The map tags that the shape has without the draft; null for a new one. */
  storedTags?: (id: string) => OsmTags | null | undefined
  groups?: readonly { id: string; label: string; ids: readonly string[] }[]
  /** The shape that a row stands for, where its own cannot be selected. */
  selects?: (id: string) => string
  onRename: (id: string, name: string) => void
}

/** Something picked on the host's own map layer, a tree for instance. */
export interface LayerPick {
  key?: string
  title: string
  origin?: string | null
  fields?: ReactNode
  error?: string | null
  busy?: boolean
  onDuplicate: () => void
  onDelete: () => void
  onDeselect: () => void
}

export interface EditorHistoryInput {
  canUndo: boolean
  canRedo: boolean
  /** What the next undo takes back, as in "Undo move of Green 7". */
  undoWhat?: string | null
  redoWhat?: string | null
}

export interface FeatureEdits {
  changed: LayoutFeature[]
  added: LayoutFeature[]
  removed: string[]
}

export type SelectMode = 'click' | 'box' | 'paint'
export type RegionOperation = 'add' | 'remove'

export type SelectionRegion =
  | { kind: 'box'; minX: number; minY: number; maxX: number; maxY: number }
  /** The discs around the stamps, together. */
  | { kind: 'brush'; stamps: Point[]; radius: number }

export interface MapTool {
  tool: EditorTool
  /** What the drawing tool draws: the host's own object out of `drawKinds`. */
  kind: DrawKind | null
  selectMode: SelectMode
}

export interface MapLayerInput {
  size: number
  viewOrigin: number
  viewExtent: number
  viewport: ValueStore<EditorViewport>
  /** Of this moment, for a layer that takes presses. What the editor reports may come too late. */
  tool(): MapTool
}

/** What belongs to the document's start; read once, when the editor is mounted. */
export interface EditorProviderInputs {
  assets: CourseCanvasAssets
  courseTitle?: string
  initialData?: SplineDocument
  practiceMode?: boolean
  customOverlayUrls?: Readonly<Record<string, string>>
  /** For a host that keeps pan and zoom when the editor is closed. */
  viewport?: ValueStore<EditorViewport>
}

export interface EditorBodyInputs {
  /** Without it there is nothing to save to. */
  onSave?: (document: SplineDocument) => Promise<unknown>
  showSaveButton?: boolean
  showImportButton?: boolean
  courseLocation?: string
  /**
   * Each new object replaces the editor's shapes. It must hold every edit reported before it was
   * handed over: one that was built for an earlier state is better left out.
   */
  document?: EditorDocument
  onFeaturesEdited?: (edits: FeatureEdits) => void
  /** Given, a drag on the map shifts the whole layout. */
  onShapesMoved?: (shift: { x: number; y: number }) => void
  /** The layers drawn shifted meanwhile; every layer without it. */
  movedLayerIds?: readonly string[]
  onOverlaysChange?: (overlays: ImageryOverlay[]) => void
  onUndo?: () => void
  onRedo?: () => void
  history?: EditorHistoryInput | null
  drawSurface?: string
  /** Inside the studio, which keeps the document itself. */
  guided?: boolean
  onSelectionChange?: (
    ids: string[],
    node: { featureId: string; pointIndex: number } | null,
  ) => void
  stepGroups?: readonly StepGroup[]
  onShownStepsChange?: (shown: ReadonlySet<string>) => void
  typeChoices?: (selectedIds: readonly string[]) => readonly SurfaceChoice[] | null
  /** Why the shapes can't be copied, split or merged; null where they can. */
  copyBlockReason?: (shapes: readonly LayoutFeature[]) => string | null
  shapeList?: ShapeListInput
  /** The map alone. */
  imageryOnly?: boolean
  sidebarTop?: ReactNode
  sidebarList?: ReactNode
  /** An empty list offers only the select tool. */
  drawKinds?: readonly DrawKind[]
  drawKindOptions?: ReactNode
  mapLayer?: (input: MapLayerInput) => ReactNode
  layerPick?: LayerPick | null
  /** The kind is the host's own object out of `drawKinds`. */
  onToolChange?: (tool: EditorTool, kind: DrawKind | null) => void
  regionSelect?: boolean
  /** Returns how many of the host's own items the region took. */
  onRegionSelect?: (region: SelectionRegion, operation: RegionOperation) => number
}

export type SplineEditorInputs = EditorProviderInputs & EditorBodyInputs

/** What a host can ask of the mounted editor. */
export interface SplineEditorHandle {
  /** Rejects when saving fails. */
  save(): Promise<void>
  isDirty(): boolean
  pendingShapeChanges(): { added: number; changed: number; removed: number }
  /** A shape is begun and not closed yet. */
  isDrawing(): boolean
  fit(): void
  /** In place of an edit that the host has not taken. */
  restoreDocument(): void
  selectFeature(id: string | null): void
  /** With those that are. False while none is there yet: a new document waits for the end of a drag. */
  selectFeatures(ids: readonly string[]): boolean
  /** Brings the shape into view, too. False when it cannot be selected, or is not there yet. */
  showFeature(id: string): boolean
  /** Shapes that the player may have hidden, or whole groups of the visibility list. */
  showAgain(ids: readonly string[]): void
  setOverlaysOpacity(ids: readonly string[], opacity: number): void
  setOverlaysVisible(ids: readonly string[], visible: boolean): void
  setOverlaysLocked(ids: readonly string[], locked: boolean): void
  setShapes(look: { visible?: boolean; opacity?: number; layerIds?: readonly string[] }): void
  setCustomOverlays(overlays: readonly ImageryOverlay[]): void
  restoreOverlays(places: readonly { id: string; offsetX: number; offsetY: number }[]): void
}
