import { useStoreValue } from '../frame/value-store'
import { StudioSidebar } from '../map/studio-sidebar'
import { useEditorScreen } from './editor-screen'
import { useEditorState } from './editor-store'
import { DrawingPanel } from './panels/drawing-panel'
import { SelectionPanel } from './panels/selection-panel'
import styles from './spline-editor.module.css'

/** What the next shape will be, or what is selected and can be done with it. */
export function PropertiesSidebar() {
  const { inputs, saving, importError } = useEditorScreen()
  const isSelecting = useEditorState(state => state.activeTool === 'select')
  const importFailure = useStoreValue(importError)
  return (
    <StudioSidebar
      id="map-properties"
      label="Properties"
      side="left"
      tour="map-properties"
      className={styles.sidebar}
      hidden={inputs.imageryOnly}
    >
      <div className={styles.hostPanels}>{inputs.sidebarTop}</div>
      {isSelecting ? <SelectionPanel /> : <DrawingPanel />}
      {[saving.error, importFailure].map(
        message =>
          message && (
            <p key={message} role="alert" className={styles.failure}>
              {message}
            </p>
          ),
      )}
    </StudioSidebar>
  )
}
