/** Every key and gesture of a map, in words. */
import {
  type EditorCommand,
  redo,
  shapeCommands,
  showAll,
  toolCommands,
  undo,
} from '../editor-commands'

export interface MapShortcut {
  keys: string
  what: string
}

const shortcutOf = ({ keys, keysText, label }: EditorCommand): MapShortcut => ({
  keys: keysText ?? keys.join(' or '),
  what: label,
})

const onEveryMap: readonly MapShortcut[] = [
  shortcutOf(undo),
  shortcutOf(redo),
  { keys: 'Scroll or pinch', what: 'Zoom' },
  { keys: 'Right-drag', what: 'Pan' },
]

export const editorShortcuts: readonly MapShortcut[] = [
  ...toolCommands.map(shortcutOf),
  { keys: 'Click', what: 'Select a shape; Ctrl+click adds one to the selection' },
  { keys: 'Drag', what: 'Move the selection, or a point; on rough or beside the shapes, pan' },
  { keys: 'Shift+click', what: "Add a point on the selected shape's edge" },
  ...shapeCommands.map(shortcutOf),
  ...onEveryMap,
  shortcutOf(showAll),
]

export const holePlacementShortcuts: readonly MapShortcut[] = [
  { keys: 'Click', what: "Select a tee, aim point or pin; another hole's goes to that hole" },
  { keys: 'Drag', what: 'Move what you pressed on; beside it, pan' },
  { keys: 'Esc', what: 'Stop placing' },
  ...onEveryMap,
  { keys: '0', what: 'Show the open hole' },
]
