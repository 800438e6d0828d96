import { type ReactNode, useSyncExternalStore } from 'react'
import { showAll, toolCommands } from '../editor-commands'
import { useEditorSession } from '../editor-session-context'
import type { EditorTool } from '../editor-state'
import { courseView, useEditorState } from '../editor-store'
import styles from './map-toolbar.module.css'
import { ToolbarButton, ToolbarGroup } from './toolbar-button'
import { ToolbarIcon } from './toolbar-icon'
import { ZoomBox } from './zoom-box'

type MapToolbarProps = {
  /** All of them when absent. */
  availableTools?: readonly EditorTool[]
  afterTools?: ReactNode
  history?: ReactNode
  trailing?: ReactNode
  /** The screen's own buttons. */
  children?: ReactNode
}

export function MapToolbar(props: MapToolbarProps) {
  const { availableTools, afterTools, history, trailing, children } = props
  const { session } = useEditorSession()
  const { viewport, canvasSize } = session.editor
  const activeTool = useEditorState(state => state.activeTool)
  // Against what "Reset" shows.
  const { zoom: wholeCourse } = courseView(canvasSize, session.view.extent)
  // Not the whole view, which changes with every frame of a pan.
  const zoomPercent = useSyncExternalStore(viewport.subscribe, () =>
    Math.round((viewport.get().zoom / wholeCourse) * 100),
  )
  const shown = toolCommands.filter(({ id }) => !availableTools || availableTools.includes(id))
  return (
    <div className={styles.toolbar}>
      {shown.length > 0 && (
        <ToolbarGroup label="Tools">
          {shown.map(({ id, title, keys, icon, run }) => (
            <ToolbarButton
              key={id}
              title={title}
              shortcut={keys[0]!}
              active={id === activeTool}
              onClick={() => run(session)}
            >
              <ToolbarIcon name={icon} />
            </ToolbarButton>
          ))}
        </ToolbarGroup>
      )}
      <ZoomBox zoomPercent={zoomPercent} onReset={() => showAll.run(session)} />
      {history}
      {/* These come and go, and nothing before them moves. */}
      {afterTools}
      {children && <ToolbarGroup>{children}</ToolbarGroup>}
      {trailing}
    </div>
  )
}
