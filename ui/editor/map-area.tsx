/** The map between the sidebars: the course's picture, the surface over it and the toolbar. */
import { useCallback, useMemo } from 'react'
import { useStoreValue } from '../frame/value-store'
import { CanvasShapeRenderer } from './canvas/canvas-shape-renderer'
import { isDrawing, offeredTools, redo, undo } from './editor-commands'
import { EditorNotes } from './editor-notes'
import { useEditorScreen } from './editor-screen'
import { patch } from './editor-session'
import { useEditorSession, useShownShapes } from './editor-session-context'
import type { SplineEditorState } from './editor-state'
import { useEditorState } from './editor-store'
import { mapToolOf } from './map-tool'
import { selectedIds, withCompanions } from './reducer/reducer-parts'
import styles from './spline-editor.module.css'
import { FileCommands } from './svg/file-commands'
import { editorShortcuts } from './toolbar/map-shortcuts'
import { MapShortcutsDialog } from './toolbar/map-shortcuts-dialog'
import { MapToolbar } from './toolbar/map-toolbar'
import { SelectModeBar } from './toolbar/select-mode-bar'
import { UndoRedoButtons } from './toolbar/undo-redo-buttons'
import { MapSurface } from './view/map-surface'

export function MapArea() {
  const { inputs } = useEditorScreen()
  const { session } = useEditorSession()
  const { editor, view } = session
  const isDragging = useEditorState(state => state.dragTarget !== null)
  const { imageryOnly = false, history, mapLayer } = inputs
  const tool = useCallback(() => mapToolOf(session), [session])
  return (
    <div className={styles.map} data-dragging={isDragging || undefined}>
      <CoursePicture />
      <MapSurface imageryOnly={imageryOnly} />
      {mapLayer?.({
        size: editor.canvasSize,
        viewOrigin: view.origin,
        viewExtent: view.extent,
        viewport: editor.viewport,
        tool,
      })}
      {(!imageryOnly || history) && <EditorToolbar />}
      <EditorNotes />
    </div>
  )
}

function CoursePicture() {
  const { inputs } = useEditorScreen()
  const { editor, view, sizes, shapesShift, visibility } = useEditorSession().session
  const features = useShownShapes()
  const overlays = useEditorState(state => state.overlays)
  const layers = useEditorState(state => state.layers)
  const { opacity } = useStoreValue(visibility)
  const { lineWidth, selectedLineWidth } = useStoreValue(sizes)
  const selected = useSelectedSet()
  const active = useDraggedShapes()
  const layersOpacity = inputs.stepGroups ? opacity : 1
  const opacityKey = layers.map(layer => `${layer.id}=${layer.opacity}`).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the layers leave it as it is
  const layerOpacityById = useMemo(
    () => new Map(layers.map(layer => [layer.id, layer.opacity * layersOpacity])),
    [opacityKey, layersOpacity],
  )
  const { movedLayerIds } = inputs
  const slidLayerIds = useMemo(() => movedLayerIds && new Set(movedLayerIds), [movedLayerIds])
  return (
    <CanvasShapeRenderer
      className={styles.picture}
      size={editor.canvasSize}
      viewOrigin={view.origin}
      viewExtent={view.extent}
      viewportStore={editor.viewport}
      features={features}
      selectedFeatureIds={selected}
      activeFeatureIds={active}
      layerOpacityById={layerOpacityById}
      featureStrokeWidth={lineWidth}
      selectedFeatureStrokeWidth={selectedLineWidth}
      overlays={overlays}
      shapesShift={shapesShift}
      slidLayerIds={slidLayerIds}
    />
  )
}

function useSelectedSet(): ReadonlySet<string> {
  const selection = useEditorState(state => state.selection)
  return useMemo(() => new Set(selectedIds(selection)), [selection])
}

/** Joined, so that the answer is the same one at every step of a drag. */
function draggedShapes(state: SplineEditorState): string {
  const { dragTarget } = state
  if (dragTarget?.type === 'features') return withCompanions(state, dragTarget.ids).join('|')
  return dragTarget && 'featureId' in dragTarget ? dragTarget.featureId : ''
}

function useDraggedShapes(): ReadonlySet<string> {
  const ids = useEditorState(draggedShapes)
  return useMemo(() => new Set(ids ? ids.split('|') : []), [ids])
}

function EditorToolbar() {
  const { inputs } = useEditorScreen()
  const { session } = useEditorSession()
  const { imageryOnly, guided, history, showImportButton = true, showSaveButton = true } = inputs
  const hasCommands = showImportButton || (showSaveButton && inputs.onSave)
  const ofDrawing = useEditorState(isDrawing) && { canUndo: true, undoWhat: 'the last point' }
  return (
    <MapToolbar
      availableTools={imageryOnly ? [] : offeredTools(session)}
      afterTools={<RegionControls />}
      history={
        history && (
          <UndoRedoButtons
            {...history}
            {...ofDrawing}
            onUndo={() => undo.run(session)}
            onRedo={() => redo.run(session)}
          />
        )
      }
      trailing={guided && !imageryOnly && <MapShortcutsDialog shortcuts={editorShortcuts} />}
    >
      {hasCommands && <FileCommands />}
    </MapToolbar>
  )
}

function RegionControls() {
  const { inputs } = useEditorScreen()
  const { regions } = useEditorSession().session
  const { mode, brush, operation } = useStoreValue(regions)
  const isSelecting = useEditorState(state => state.activeTool === 'select')
  if (!inputs.regionSelect || inputs.imageryOnly || !isSelecting) return null
  return (
    <SelectModeBar
      mode={mode}
      onMode={chosen => patch(regions, { mode: chosen, gesture: null })}
      brushM={brush}
      onBrush={metres => patch(regions, { brush: metres })}
      regionMode={operation}
      onRegionMode={chosen => patch(regions, { operation: chosen })}
    />
  )
}
