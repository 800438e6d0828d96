import type { RefObject } from 'react'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import type { EditorDocument } from '../../editor/editor-state'
import { alignCanopyOverlayId } from '../trees/planting/canopy-trees'
import { canopyLayerId, isShapeLayer, type LayerPatch, overlayIdsOf } from './align-looks'
import type { LayerLooks } from './use-layer-looks'

/** Shows, hides and unlocks layers, in their list and on the map. */
export function layerControls(
  { lookOf, setLook, setUnlocked }: LayerLooks,
  editor: RefObject<SplineEditorHandle | null>,
  document: EditorDocument | undefined,
  imagery: readonly { id: string }[],
) {
  const patch = (id: string, change: LayerPatch) => {
    setLook(id, { ...lookOf(id), ...change })
    if (isShapeLayer(id)) {
      // The map keeps how its layers are shown, whatever a new document says.
      const layerIds = document?.layers
        .map(layer => layer.id)
        .filter(layerId => (layerId === alignCanopyOverlayId) === (id === canopyLayerId))
      editor.current?.setShapes({ ...change, layerIds })
    }
    const ids = overlayIdsOf(id)
    const [inner] = ids
    if (!inner) return
    if (change.visible !== undefined) editor.current?.setOverlaysVisible([inner], change.visible)
    if (change.opacity !== undefined) editor.current?.setOverlaysOpacity(ids, change.opacity)
  }
  const lock = (id: string, locked: boolean) => {
    // All of them: after an upload, another may be unlocked than when it began.
    const pictureIds = imagery.map(overlay => overlay.id)
    editor.current?.setOverlaysLocked(pictureIds, true)
    if (!locked) {
      editor.current?.setOverlaysLocked(overlayIdsOf(id), false)
      if (!lookOf(id).visible) patch(id, { visible: true })
    }
    setUnlocked(locked ? null : id)
  }
  return { patch, lock }
}
