import type { EditorAction, SplineEditorState } from './editor-state'
import { documentReducers } from './reducer/document'
import { dragReducers } from './reducer/drags'
import { historyReducers, isUndoStep, pushHistory } from './reducer/history'
import { layerReducers } from './reducer/layers'
import { nodeReducers } from './reducer/nodes'
import { overlayReducers } from './reducer/overlays'
import type { Reducer, ReducerTable } from './reducer/reducer-parts'
import { selectionReducers } from './reducer/selection'
import { shapeReducers } from './reducer/shapes'
import { transformReducers } from './reducer/transforms'

const reducers: ReducerTable<EditorAction['type']> = {
  ...documentReducers,
  ...selectionReducers,
  ...shapeReducers,
  ...transformReducers,
  ...nodeReducers,
  ...layerReducers,
  ...overlayReducers,
  ...dragReducers,
  ...historyReducers,
}

/**
 * The only way in which the editor's state changes. Records are never changed in place, so a
 * shape whose record is the same has not changed: edit reports and caches rely on it.
 */
export function splineEditorReducer(
  state: SplineEditorState,
  action: EditorAction,
): SplineEditorState {
  if (namesLockedShape(state, action)) return state
  const reduce = reducers[action.type] as Reducer<EditorAction>
  const next = reduce(state, action)
  if (next === state || !isUndoStep(state, action, reduce)) return next
  return { ...next, ...pushHistory(state) }
}

/** Such an action is ignored whole, even where its other shapes are free. */
function namesLockedShape({ lockedFeatureIds }: SplineEditorState, action: EditorAction): boolean {
  if (lockedFeatureIds.size === 0) return false
  if ('featureId' in action) return lockedFeatureIds.has(action.featureId)
  return 'featureIds' in action && action.featureIds.some(id => lockedFeatureIds.has(id))
}
