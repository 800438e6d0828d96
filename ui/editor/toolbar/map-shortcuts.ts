/** Every key and gesture of a map, in words. */

export interface MapShortcut {
  keys: string
  what: string
}

export const editorShortcuts: readonly MapShortcut[] = [
  { keys: 'V', what: 'Select' },
  { keys: 'P', what: 'Draw' },
  { keys: 'Click', what: 'Select a shape; Ctrl+click adds one to the selection' },
  { keys: 'Drag', what: 'Move the selection, or a point' },
  { keys: 'Arrow keys', what: 'Nudge the selection; Shift for a bigger step' },
  { keys: 'Enter', what: 'Finish the shape being drawn' },
  { keys: 'Backspace', what: 'Drop the last point drawn, or delete the selection' },
  { keys: 'Delete', what: 'Delete the selection' },
  { keys: 'Esc', what: 'Clear the selection, or stop drawing' },
  { keys: 'Ctrl+A', what: 'Select every shape you can edit' },
  { keys: 'Ctrl+D', what: 'Duplicate the selection' },
  {
    keys: 'Shift+C / S / Y / A',
    what: 'Make the selected point a corner, smooth, symmetric or auto',
  },
  { keys: 'Ctrl+Z', what: 'Undo' },
  { keys: 'Ctrl+Shift+Z or Ctrl+Y', what: 'Redo' },
  { keys: 'Scroll or pinch', what: 'Zoom' },
  { keys: 'Right-drag', what: 'Pan' },
  { keys: '0', what: 'Show the whole course' },
]

export const holePlacementShortcuts: readonly MapShortcut[] = [
  { keys: 'Click', what: "Select a tee, aim point or pin; another hole's goes to that hole" },
  { keys: 'Drag', what: 'Move what you pressed on' },
  { keys: 'Esc', what: 'Stop placing' },
  { keys: 'Ctrl+Z', what: 'Undo' },
  { keys: 'Ctrl+Shift+Z or Ctrl+Y', what: 'Redo' },
  { keys: 'Scroll or pinch', what: 'Zoom' },
  { keys: 'Right-drag', what: 'Pan' },
  { keys: '0', what: 'Show the whole course' },
]
