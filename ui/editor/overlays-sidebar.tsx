import { useEditorScreen } from './editor-screen'
import { LayersPanel } from './panels/layers-panel'
import styles from './spline-editor.module.css'
import { StepShapes } from './step-shapes'
import { StepVisibility, SurfaceVisibility } from './visibility-boxes'

/** Which shapes are shown. */
export function OverlaysSidebar() {
  const { stepGroups, imageryOnly, sidebarList } = useEditorScreen().inputs
  return (
    <aside
      aria-label="Overlays"
      data-tour="map-layers"
      className={styles.sidebar}
      hidden={imageryOnly}
    >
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
    </aside>
  )
}
