import { useEditorScreen } from './editor-screen'
import styles from './spline-editor.module.css'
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
          {sidebarList}
        </>
      ) : (
        <SurfaceVisibility />
      )}
    </aside>
  )
}
