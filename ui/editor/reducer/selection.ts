/*
 * Changes what is selected, along with the active tool, layer and surface. None of it makes an
 * undo step; undo and redo only prune the selection to the shapes they restore. Lists of ids pass
 * through `selectionOf`, so an empty list becomes no selection and one id becomes a single
 * feature.
 */
import {
  noSelection,
  type ReducerTable,
  selectedIds,
  selectionOf,
  shapeById,
  withoutStep,
} from './reducer-parts'

export const selectionReducers = {
  SET_TOOL: withoutStep((state, { tool }) => ({
    ...state,
    activeTool: tool,
    selection: tool === 'select' ? state.selection : noSelection,
  })),
  SELECT_FEATURES: withoutStep((state, { featureIds }) => {
    // Ids without a shape are left out, and the rest keep the order of the action.
    const present = new Set(state.features.map(({ id }) => id))
    return { ...state, selection: selectionOf(featureIds.filter(id => present.has(id))) }
  }),
  SELECT_FEATURE: withoutStep((state, { featureId }) => ({
    ...state,
    selection: { type: 'feature', featureId },
    activeLayerId: shapeById(state, featureId)?.layerId ?? state.activeLayerId,
  })),
  TOGGLE_FEATURE_SELECTION: withoutStep((state, { featureId }) => {
    // A selected node doesn't count as its shape here: toggling that shape selects it whole
    // instead of deselecting it.
    const ids = state.selection.type === 'point' ? [] : selectedIds(state.selection)
    const toggled = ids.includes(featureId)
      ? ids.filter(id => id !== featureId)
      : [...ids, featureId]
    return { ...state, selection: selectionOf(toggled) }
  }),
  SELECT_POINT: withoutStep((state, { featureId, pointIndex }) => ({
    ...state,
    selection: { type: 'point', featureId, pointIndex },
  })),
  CLEAR_SELECTION: withoutStep(state =>
    state.selection.type === 'none' ? state : { ...state, selection: noSelection },
  ),
  SELECT_ALL_FEATURES: withoutStep((state, { surface, layerId, shown = state.features }) => {
    // Shapes in hidden or locked layers can't be picked up by selecting all, even if they are
    // visible themselves.
    const layers = state.layers.filter(layer => layer.visible && !layer.locked)
    const open = new Set(layers.map(({ id }) => id))
    // `surface` and `layerId` narrow the choice only when given. A caller's `shown` list replaces
    // the full one but must pass the same tests.
    const found = shown.filter(
      shape =>
        shape.visible &&
        open.has(shape.layerId) &&
        !state.lockedFeatureIds.has(shape.id) &&
        (surface === undefined || shape.surface === surface) &&
        (layerId === undefined || shape.layerId === layerId),
    )
    return { ...state, selection: selectionOf(found.map(({ id }) => id)) }
  }),
  SET_SURFACE: withoutStep((state, { surface }) =>
    surface === state.selectedSurface ? state : { ...state, selectedSurface: surface },
  ),
} satisfies ReducerTable<
  | 'SET_TOOL'
  | 'SELECT_FEATURES'
  | 'SELECT_FEATURE'
  | 'TOGGLE_FEATURE_SELECTION'
  | 'SELECT_POINT'
  | 'CLEAR_SELECTION'
  | 'SELECT_ALL_FEATURES'
  | 'SET_SURFACE'
>
