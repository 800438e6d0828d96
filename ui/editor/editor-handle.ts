import type { DocumentSaving } from './document-saving'
import type { EditReports } from './edit-reports'
import { showAll } from './editor-commands'
import type { SplineEditorHandle } from './editor-inputs'
import type { EditorSession } from './editor-session'
import { selectedIds, shapeById } from './reducer/reducer-parts'
import { showShape } from './show-shape'
import { showAgain } from './shown-shapes'

const sameOffset = (a: number, b: number) => Math.abs(a - b) <= 1e-6

export function editorHandle(
  session: EditorSession,
  reports: EditReports,
  saving: DocumentSaving,
): SplineEditorHandle {
  const { visibility, inputs } = session
  const { dispatch, getState } = session.editor
  const show = (ids: readonly string[]) =>
    visibility.set(showAgain(visibility.get(), ids, inputs.get().stepGroups))
  return {
    save: () => saving.save({ force: true, rethrow: true }),
    isDirty: () => saving.isDirty(),
    pendingShapeChanges: () => saving.pendingShapeChanges(),
    isDrawing: () => getState().activePoints.length > 0,
    fit: () => showAll.run(session),
    restoreDocument: () => reports.restoreDocument(),
    selectFeature: featureId =>
      dispatch(featureId ? { type: 'SELECT_FEATURE', featureId } : { type: 'CLEAR_SELECTION' }),
    selectFeatures(featureIds) {
      const isThere = featureIds.some(id => shapeById(getState(), id))
      const selected = selectedIds(getState().selection)
      const all = [...new Set([...selected, ...featureIds])]
      if (!isThere) return false
      dispatch({ type: 'SELECT_FEATURES', featureIds: all })
      show(featureIds)
      return true
    },
    showFeature: featureId => showShape(session, featureId),
    showAgain: show,
    setOverlaysOpacity(ids, opacity) {
      for (const overlayId of ids) dispatch({ type: 'SET_OVERLAY_OPACITY', overlayId, opacity })
    },
    setOverlaysVisible(ids, visible) {
      for (const overlayId of ids) dispatch({ type: 'SET_OVERLAY_VISIBILITY', overlayId, visible })
    },
    setOverlaysLocked(ids, locked) {
      for (const overlayId of ids) dispatch({ type: 'SET_OVERLAY_LOCKED', overlayId, locked })
    },
    setShapes({ visible, opacity, layerIds }) {
      for (const { id: layerId, visible: isVisible } of getState().layers) {
        if (layerIds && !layerIds.includes(layerId)) continue
        if (visible !== undefined && visible !== isVisible) {
          dispatch({ type: 'TOGGLE_LAYER_VISIBILITY', layerId })
        }
        if (opacity !== undefined) dispatch({ type: 'SET_LAYER_OPACITY', layerId, opacity })
      }
    },
    setCustomOverlays: overlays => reports.setCustomOverlays(overlays),
    restoreOverlays(places) {
      for (const { id, offsetX, offsetY } of places) {
        const overlay = getState().overlays.find(found => found.id === id)
        if (!overlay) continue
        const isThere = sameOffset(overlay.offsetX, offsetX) && sameOffset(overlay.offsetY, offsetY)
        if (isThere) continue
        const deltaX = offsetX - overlay.offsetX
        const deltaY = offsetY - overlay.offsetY
        dispatch({ type: 'MOVE_OVERLAY', overlayIds: [id], deltaX, deltaY })
      }
    },
  }
}
