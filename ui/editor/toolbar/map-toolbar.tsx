import { type ReactNode, useSyncExternalStore } from 'react'
import type { EditorTool } from '../editor-state'
import { useEditorState, useSplineEditor, wholeView } from '../editor-store'
import styles from './map-toolbar.module.css'
import { ToolbarButton, ToolbarGroup } from './toolbar-button'
import { ToolbarIcon, type ToolbarIconName } from './toolbar-icon'
import { ZoomBox } from './zoom-box'

/** Whether the tool that traces shapes off the imagery is offered. */
export const magicWandEnabled = false

const tools: readonly {
  id: EditorTool
  title: string
  shortcut: string
  icon: ToolbarIconName
}[] = [
  { id: 'select', title: 'Select', shortcut: 'V', icon: 'select' },
  { id: 'spline', title: 'Spline', shortcut: 'P', icon: 'spline' },
  ...(magicWandEnabled
    ? [
        {
          id: 'magicWand',
          title: 'Magic Wand (auto-trace from satellite)',
          shortcut: 'M',
          icon: 'wand',
        } as const,
      ]
    : []),
]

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
  const { dispatch, viewport } = useSplineEditor()
  const activeTool = useEditorState(state => state.activeTool)
  // Not the whole view, which changes with every frame of a pan.
  const zoomPercent = useSyncExternalStore(viewport.subscribe, () =>
    Math.round(viewport.get().zoom * 100),
  )
  const shown = tools.filter(({ id }) => !availableTools || availableTools.includes(id))
  return (
    <div className={styles.toolbar}>
      {shown.length > 0 && (
        <ToolbarGroup label="Tools">
          {shown.map(({ id, title, shortcut, icon }) => (
            <ToolbarButton
              key={id}
              title={title}
              shortcut={shortcut}
              active={id === activeTool}
              onClick={() => dispatch({ type: 'SET_TOOL', tool: id })}
            >
              <ToolbarIcon name={icon} />
            </ToolbarButton>
          ))}
        </ToolbarGroup>
      )}
      {afterTools}
      <ZoomBox zoomPercent={zoomPercent} onReset={() => viewport.set(wholeView)} />
      {history}
      {children && <ToolbarGroup>{children}</ToolbarGroup>}
      {trailing}
    </div>
  )
}
