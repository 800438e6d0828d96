/**
 * Undo and redo. `historyIndex` is the snapshot that the next undo restores. After an edit the
 * present state is not in the list; the first undo puts it there, for redo to come back to.
 */
import type { EditorAction, HistorySnapshot, SplineEditorState } from '../editor-state'
import { pruneSelection, type Reducer, type ReducerTable, withoutStep } from './reducer-parts'

const mostSnapshots = 50

/** Whether an action that changed something can be undone as a step of its own. */
export function isUndoStep(
  { history, historyIndex, dragTarget }: SplineEditorState,
  action: EditorAction,
  { step }: Pick<Reducer<EditorAction>, 'step'>,
): boolean {
  // After an undo there is no step to join: the change would be lost to the next redo.
  const hasUndone = historyIndex < history.length - 1
  if ('coalesce' in action) return !action.coalesce || hasUndone
  if (action.type === 'START_DRAG') return action.target.type !== 'map'
  return step !== 'never' && !(step === 'unless dragging' && dragTarget)
}

const snapshotOf = (state: SplineEditorState): HistorySnapshot => ({
  features: state.features,
  layers: state.layers,
  activePoints: state.activePoints,
  overlays: state.overlays,
  holeLayouts: state.holeLayouts,
})

/** The history with the state before an edit as its last entry. */
export function pushHistory(
  state: SplineEditorState,
): Pick<SplineEditorState, 'history' | 'historyIndex'> {
  const history = [...state.history.slice(0, state.historyIndex + 1), snapshotOf(state)].slice(
    -mostSnapshots,
  )
  return { history, historyIndex: history.length - 1 }
}

function restore(
  state: SplineEditorState,
  { holeLayouts = state.holeLayouts, ...snapshot }: HistorySnapshot,
): SplineEditorState {
  return {
    ...state,
    ...snapshot,
    holeLayouts,
    selection: pruneSelection(state.selection, snapshot.features),
  }
}

export const historyReducers = {
  UNDO: withoutStep(state => {
    const { history, historyIndex } = state
    const snapshot = history[historyIndex]
    if (!snapshot) return state
    const isFirstUndo = historyIndex === history.length - 1
    return {
      ...restore(state, snapshot),
      history: isFirstUndo ? [...history, snapshotOf(state)] : history,
      historyIndex: historyIndex - 1,
    }
  }),
  REDO: withoutStep(state => {
    const snapshot = state.history[state.historyIndex + 2]
    return snapshot ? { ...restore(state, snapshot), historyIndex: state.historyIndex + 1 } : state
  }),
} satisfies ReducerTable<'UNDO' | 'REDO'>
