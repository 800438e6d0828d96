/** The editor's keyboard. `editorShortcuts` tells the same to its users. */
import type { Point } from '../../../course/geometry/point'
import { isBehindDialog } from '../../frame/is-behind-dialog'
import { isFieldKeyEvent } from '../../frame/is-field-key-event'
import { nodeTypeRows } from '../bezier/node-types'
import { finishShape } from '../draw-shapes'
import type { EditorSession } from '../editor-session'
import type { EditorTool } from '../editor-state'
import { wholeView } from '../editor-store'
import { selectedIds } from '../reducer/reducer-parts'
import { requestPointDelete, requestShapeDelete } from '../shape-deletion'

const arrows: ReadonlyMap<string, Point> = new Map([
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
])

/** Nudges that follow each other faster are taken back together. */
export const nudgePauseMs = 600

export const offeredTools = ({ inputs }: EditorSession): readonly EditorTool[] =>
  inputs.get().drawKinds?.length === 0 ? ['select'] : ['select', 'spline', 'magicWand']

export function undo({ inputs, editor }: EditorSession) {
  const { onUndo } = inputs.get()
  if (onUndo) onUndo()
  else editor.dispatch({ type: 'UNDO' })
}

export function redo({ inputs, editor }: EditorSession) {
  const { onRedo } = inputs.get()
  if (onRedo) onRedo()
  else editor.dispatch({ type: 'REDO' })
}

/** The handler for key presses anywhere in the window. */
export function editorKeys(
  session: EditorSession,
  metresPerPixel: () => number,
  onNudge: () => void,
) {
  const { editor } = session
  const { dispatch, getState } = editor
  let lastNudge = Number.NEGATIVE_INFINITY

  function withCtrl(event: KeyboardEvent): boolean {
    const key = event.key.toLowerCase()
    if (key === 'z') (event.shiftKey ? redo : undo)(session)
    else if (key === 'y') redo(session)
    else if (key === 'a') dispatch({ type: 'SELECT_ALL_FEATURES' })
    else if (key === 'd') {
      const featureIds = selectedIds(getState().selection)
      if (featureIds.length > 0) dispatch({ type: 'DUPLICATE_FEATURES', featureIds })
    } else return false
    return true
  }

  function nudge({ key, shiftKey }: KeyboardEvent): boolean {
    const direction = arrows.get(key)
    if (!direction || getState().selection.type === 'none') return false
    const step = (shiftKey ? 10 : 1) * metresPerPixel()
    const now = performance.now()
    const coalesce = now - lastNudge < nudgePauseMs
    lastNudge = now
    const [x, y] = direction
    dispatch({ type: 'NUDGE_SELECTION', deltaX: x * step, deltaY: y * step, coalesce })
    onNudge()
    return true
  }

  function setNodeType({ key }: KeyboardEvent): boolean {
    const { selection } = getState()
    const row = nodeTypeRows.find(row => row.key === key.toLowerCase())
    if (selection.type !== 'point' || !row) return false
    const { featureId, pointIndex } = selection
    dispatch({ type: 'SET_NODE_TYPE', featureId, pointIndex, nodeType: row.type })
    return true
  }

  function remove(preserveShape: boolean) {
    const { activeTool, activePoints, selection } = getState()
    if (activeTool === 'spline' && activePoints.length > 0) {
      dispatch({ type: 'UNDO_POINT' })
    } else if (selection.type === 'none') {
      const pick = session.inputs.get().layerPick
      if (pick && !pick.busy) pick.onDelete()
    } else if (selection.type === 'point') {
      requestPointDelete(session, selection.featureId, selection.pointIndex, preserveShape)
    } else {
      requestShapeDelete(session, selectedIds(selection))
    }
  }

  function plainKey(event: KeyboardEvent, ctrl: boolean) {
    const { activeTool, activePoints } = getState()
    const choose = (tool: EditorTool) => {
      if (offeredTools(session).includes(tool)) dispatch({ type: 'SET_TOOL', tool })
    }
    switch (event.key.toLowerCase()) {
      case 'v':
        choose('select')
        break
      case 'p':
        choose('spline')
        break
      case '0':
        editor.viewport.set(wholeView)
        break
      case 'enter':
        if (activeTool !== 'spline' || activePoints.length === 0) break
        event.preventDefault()
        finishShape(session)
        break
      case 'escape':
        session.inputs.get().layerPick?.onDeselect()
        dispatch({ type: 'CLEAR_SELECTION' })
        dispatch({ type: 'CLEAR_ACTIVE_POINTS' })
        break
      case 'delete':
      case 'backspace':
        remove(!ctrl)
    }
  }

  return (event: KeyboardEvent) => {
    if (event.defaultPrevented || isFieldKeyEvent(event) || isBehindDialog()) return
    // What is being dragged must not be taken away from under the pointer.
    const { isDragging, dragType } = getState()
    const ctrl = event.ctrlKey || event.metaKey
    if (isDragging && dragType !== 'pan') {
      // The browser would undo what was typed last instead, and leave the keys in that field.
      if (ctrl && /^[zy]$/i.test(event.key)) event.preventDefault()
      return
    }
    const isDone =
      (ctrl && withCtrl(event)) ||
      (!ctrl && !event.altKey && nudge(event)) ||
      (!ctrl && event.shiftKey && setNodeType(event))
    if (isDone) event.preventDefault()
    else plainKey(event, ctrl)
  }
}

export const carriesNudgesOn = ({ key }: KeyboardEvent) => arrows.has(key) || key === 'Shift'
