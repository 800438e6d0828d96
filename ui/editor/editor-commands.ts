/** What can be done in the editor by key: the keyboard, the toolbar and the help all read it here. */
import type { Point } from '../../course/geometry/point'
import { nodeTypeRows } from './bezier/node-types'
import { finishShape } from './draw-shapes'
import type { EditorSession } from './editor-session'
import type { EditorTool, SplineEditorState } from './editor-state'
import { courseView } from './editor-store'
import { selectedIds } from './reducer/reducer-parts'
import { selectAll } from './select-all'
import { requestPointDelete, requestShapeDelete } from './shape-deletion'
import type { ToolbarIconName } from './toolbar/toolbar-icon'

export interface KeyPress {
  key: string
  isCtrl: boolean
  isShift: boolean
  /** Moves the selection by screen pixels. */
  nudge: (by: Point) => void
}

export interface EditorCommand {
  id: string
  /** Any of these keys works. Those without Ctrl or Shift also work with either held. */
  keys: readonly string[]
  /** How the help writes the keys, unless it lists them. */
  keysText?: string
  label: string
  /** Always, when absent. */
  isAvailable?: (session: EditorSession) => boolean
  run: (session: EditorSession, press: KeyPress) => void
  /** Keeps the browser from acting on the key, too. */
  takesKey?: boolean
}

export const offeredTools = ({ inputs }: EditorSession): readonly EditorTool[] =>
  inputs.get().drawKinds?.length === 0 ? ['select'] : ['select', 'spline', 'magicWand']

export interface ToolCommand extends EditorCommand {
  id: EditorTool
  /** On the tool's button. */
  title: string
  icon: ToolbarIconName
  run: (session: EditorSession) => void
}

const toolCommand = (
  id: EditorTool,
  key: string,
  words: Pick<ToolCommand, 'label' | 'title' | 'icon'>,
): ToolCommand => ({
  id,
  keys: [key],
  ...words,
  isAvailable: session => offeredTools(session).includes(id),
  run: ({ editor }) => editor.dispatch({ type: 'SET_TOOL', tool: id }),
})

/** Whether the tool that traces shapes off the imagery is offered. */
export const magicWandEnabled = false

const magicWand = toolCommand('magicWand', 'M', {
  label: 'Trace a shape off the imagery',
  title: 'Magic Wand (auto-trace from satellite)',
  icon: 'wand',
})

export const select = toolCommand('select', 'V', {
  label: 'Select',
  title: 'Select',
  icon: 'select',
})

export const toolCommands: readonly ToolCommand[] = [
  select,
  toolCommand('spline', 'P', { label: 'Draw', title: 'Spline', icon: 'spline' }),
  ...(magicWandEnabled ? [magicWand] : []),
]

const arrows: ReadonlyMap<string, Point> = new Map([
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
])

const nudge: EditorCommand = {
  id: 'nudge',
  keys: [...arrows.keys()],
  keysText: 'Arrow keys',
  label: 'Nudge the selection; Shift for a bigger step',
  isAvailable: ({ editor }) => editor.getState().selection.type !== 'none',
  run(_, { key, isShift, nudge }) {
    const [x, y] = arrows.get(key)!
    const pixels = isShift ? 10 : 1
    nudge([x * pixels, y * pixels])
  },
  takesKey: true,
}

export const isDrawing = ({ activeTool, activePoints }: SplineEditorState) =>
  activeTool === 'spline' && activePoints.length > 0

function remove(session: EditorSession, { isCtrl }: KeyPress) {
  const { dispatch, getState } = session.editor
  const { selection } = getState()
  if (isDrawing(getState())) {
    dispatch({ type: 'UNDO_POINT' })
  } else if (selection.type === 'none') {
    const pick = session.inputs.get().layerPick
    if (pick && !pick.busy) pick.onDelete()
  } else if (selection.type === 'point') {
    requestPointDelete(session, selection.featureId, selection.pointIndex, !isCtrl)
  } else {
    requestShapeDelete(session, selectedIds(selection))
  }
}

/** Pixels to the right and down: a copy that covers its source would look like nothing. */
const copyStep = 20

export const duplicate = {
  id: 'duplicate',
  keys: ['Ctrl+D'],
  label: 'Duplicate the selection',
  run({ editor, inputs, sizes }) {
    const featureIds = selectedIds(editor.getState().selection)
    const { layerPick } = inputs.get()
    const offset = copyStep / (sizes.get().pixelsPerMetre ?? 1)
    const by = { offsetX: offset, offsetY: offset }
    if (featureIds.length > 0) editor.dispatch({ type: 'DUPLICATE_FEATURES', featureIds, ...by })
    else if (!layerPick?.busy) layerPick?.onDuplicate()
  },
} satisfies EditorCommand

export const shapeCommands: readonly EditorCommand[] = [
  nudge,
  {
    id: 'finish',
    keys: ['Enter'],
    label: 'Finish the shape being drawn',
    isAvailable: ({ editor }) => isDrawing(editor.getState()),
    run: finishShape,
    takesKey: true,
  },
  {
    id: 'stepBack',
    keys: ['Backspace'],
    label: 'Drop the last point drawn, or delete the selection',
    run: remove,
  },
  { id: 'delete', keys: ['Delete'], label: 'Delete the selection', run: remove },
  {
    id: 'clear',
    keys: ['Escape'],
    keysText: 'Esc',
    label: 'Clear the selection, or stop drawing',
    run({ editor, inputs }) {
      inputs.get().layerPick?.onDeselect()
      editor.dispatch({ type: 'CLEAR_SELECTION' })
      editor.dispatch({ type: 'CLEAR_ACTIVE_POINTS' })
    },
  },
  {
    id: 'selectAll',
    keys: ['Ctrl+A'],
    label: 'Select every shape you can edit',
    run: session => selectAll(session),
  },
  duplicate,
  {
    id: 'setNodeType',
    keys: nodeTypeRows.map(({ key }) => `Shift+${key.toUpperCase()}`),
    keysText: `Shift+${nodeTypeRows.map(({ key }) => key.toUpperCase()).join(' / ')}`,
    label: 'Make the selected point a corner, smooth, symmetric or auto',
    isAvailable: ({ editor }) => editor.getState().selection.type === 'point',
    run({ editor }, { key }) {
      const { selection } = editor.getState()
      const row = nodeTypeRows.find(row => row.key === key.toLowerCase())
      if (selection.type !== 'point' || !row) return
      const { featureId, pointIndex } = selection
      editor.dispatch({ type: 'SET_NODE_TYPE', featureId, pointIndex, nodeType: row.type })
    },
    takesKey: true,
  },
]

export const undo = {
  id: 'undo',
  keys: ['Ctrl+Z'],
  label: 'Undo',
  run({ inputs, editor }) {
    const { onUndo } = inputs.get()
    if (!onUndo) editor.dispatch({ type: 'UNDO' })
    // The host knows nothing of what is being drawn, and would take back the shape before.
    else if (isDrawing(editor.getState())) editor.dispatch({ type: 'UNDO_POINT' })
    else onUndo()
  },
} satisfies EditorCommand

export const redo = {
  id: 'redo',
  keys: ['Ctrl+Shift+Z', 'Ctrl+Y'],
  label: 'Redo',
  run({ inputs, editor }) {
    const { onRedo } = inputs.get()
    if (onRedo) onRedo()
    else editor.dispatch({ type: 'REDO' })
  },
} satisfies EditorCommand

export const showAll = {
  id: 'showAll',
  keys: ['0'],
  label: 'Show the whole course',
  run: ({ editor, view }) => editor.viewport.set(courseView(editor.canvasSize, view.extent)),
} satisfies EditorCommand

export const editorCommands: readonly EditorCommand[] = [
  ...toolCommands,
  ...shapeCommands,
  undo,
  redo,
  showAll,
]
