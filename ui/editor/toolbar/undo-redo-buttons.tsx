import { redo, undo } from '../editor-commands'
import type { EditorHistoryInput } from '../editor-inputs'
import { ToolbarButton, ToolbarGroup } from './toolbar-button'
import { ToolbarIcon } from './toolbar-icon'

type UndoRedoButtonsProps = EditorHistoryInput & { onUndo: () => void; onRedo: () => void }

export function UndoRedoButtons(props: UndoRedoButtonsProps) {
  const { canUndo, canRedo, onUndo, onRedo, undoWhat, redoWhat } = props
  return (
    <ToolbarGroup tour="map-undo">
      <ToolbarButton
        title={canUndo && undoWhat ? `${undo.label} ${undoWhat}` : undo.label}
        shortcut={undo.keys[0]!}
        disabled={!canUndo}
        onClick={onUndo}
      >
        <ToolbarIcon name="undo" />
      </ToolbarButton>
      <ToolbarButton
        title={canRedo && redoWhat ? `${redo.label} ${redoWhat}` : redo.label}
        shortcut={redo.keys[0]!}
        disabled={!canRedo}
        onClick={onRedo}
      >
        <ToolbarIcon name="redo" />
      </ToolbarButton>
    </ToolbarGroup>
  )
}
