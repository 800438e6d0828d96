import type { ImageryOverlay } from '../map/canvas-assets'
import { OverlayLayersPanel } from '../map/overlay-layers-panel'
import { pictureListFoldsBelow } from '../map/sidebar-fold'
import { StudioSidebar } from '../map/studio-sidebar'
import { overlayLabels } from './canvas/surface-colours'
import { useEditorScreen } from './editor-screen'
import { useEditorState, useSplineEditor } from './editor-store'
import { LayersPanel } from './panels/layers-panel'
import styles from './spline-editor.module.css'
import { StepShapes } from './step-shapes'
import { StepVisibility, SurfaceVisibility } from './visibility-boxes'

/** The pictures under the shapes, and which shapes are shown. */
export function OverlaysSidebar() {
  const { stepGroups, imageryOnly, sidebarList } = useEditorScreen().inputs
  return (
    <StudioSidebar
      id="map-overlays"
      label="Overlays"
      foldsBelow={pictureListFoldsBelow}
      side="right"
      className={styles.sidebar}
      hidden={imageryOnly}
    >
      <Overlays />
      {stepGroups ? (
        <>
          <StepVisibility groups={stepGroups} />
          <StepShapes />
          {sidebarList}
        </>
      ) : (
        <>
          <SurfaceVisibility />
          <LayersPanel />
        </>
      )}
    </StudioSidebar>
  )
}

const labelOf = ({ id, custom, label }: ImageryOverlay) =>
  custom ? label || 'Custom overlay' : (overlayLabels.get(id) ?? id)

/** Top row first; pictures that the course lacks have no row. */
function Overlays() {
  const { dispatch } = useSplineEditor()
  const overlays = useEditorState(state => state.overlays)
  const rows = overlays.filter(({ url, tiles }) => url || tiles?.length).reverse()
  const placeOf = (index: number) => {
    const row = rows[index]
    return row ? overlays.indexOf(row) : -1
  }
  return (
    <OverlayLayersPanel
      title="Overlays"
      rows={rows.map(overlay => ({
        id: overlay.id,
        label: labelOf(overlay),
        visible: overlay.visible,
        opacity: overlay.opacity,
      }))}
      onPatch={(overlayId, patch) =>
        dispatch(
          'visible' in patch
            ? { type: 'SET_OVERLAY_VISIBILITY', overlayId, visible: patch.visible }
            : { type: 'SET_OVERLAY_OPACITY', overlayId, opacity: patch.opacity },
        )
      }
      onMove={(index, direction) =>
        dispatch({
          type: 'REORDER_OVERLAYS',
          fromIndex: placeOf(index),
          toIndex: placeOf(index + (direction === 'up' ? -1 : 1)),
        })
      }
    />
  )
}
