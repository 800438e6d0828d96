/*
 * Edits layers and the place of shapes in them. Membership is recorded twice, in the `featureIds`
 * of a layer and in the `layerId` of a shape, so the handlers that move shapes write both in one
 * new state. Showing, fading and locking layers, or choosing the active one, is marked with
 * `withoutStep`; adding, deleting, renaming and reordering are unmarked and can be undone as steps
 * of their own.
 */
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import type { SplineEditorState } from '../editor-state'
import {
  changeShapes,
  deselect,
  type ReducerTable,
  removeShapes,
  reordered,
  shapeById,
  withoutShapes,
  withoutStep,
  withShapes,
} from './reducer-parts'

const layerById = ({ layers }: SplineEditorState, id: string) =>
  layers.find(layer => layer.id === id)

const changeLayer = (
  state: SplineEditorState,
  id: string,
  change: (layer: LayoutLayer) => Partial<LayoutLayer>,
): SplineEditorState => ({
  ...state,
  layers: state.layers.map(layer => (layer.id === id ? { ...layer, ...change(layer) } : layer)),
})

/**
 * A shape that already has this visibility stays the same record, so only real changes make new
 * objects.
 */
const shown = (shape: LayoutFeature, visible: boolean) =>
  shape.visible === visible ? shape : { ...shape, visible }

export const layerReducers = {
  ADD_LAYER: (state, { layer }) => ({
    ...state,
    layers: [...state.layers, layer],
    activeLayerId: layer.id,
  }),
  // Takes the layer's shapes along, as listed in its `featureIds`. If the deleted layer was the
  // active one, the first layer left takes over; otherwise the active layer stays.
  DELETE_LAYER(state, { layerId }) {
    const layer = layerById(state, layerId)
    if (!layer) return state
    const gone = new Set(layer.featureIds)
    const rest = removeShapes(state, gone)
    const layers = rest.layers.filter(({ id }) => id !== layerId)
    return {
      ...state,
      features: rest.features,
      layers,
      selection: deselect(state.selection, gone),
      activeLayerId: state.activeLayerId === layerId ? (layers[0]?.id ?? '') : state.activeLayerId,
    }
  },
  RENAME_LAYER: (state, { layerId, name }) => changeLayer(state, layerId, () => ({ name })),
  SET_ACTIVE_LAYER: withoutStep((state, { layerId }) => ({ ...state, activeLayerId: layerId })),
  TOGGLE_LAYER_VISIBILITY: withoutStep((state, { layerId }) => {
    const layer = layerById(state, layerId)
    if (!layer) return state
    // The shapes take the layer's new visibility instead of flipping their own. A shape hidden by
    // itself in a visible layer is therefore shown again after the layer is hidden and shown.
    const visible = !layer.visible
    return changeLayer(
      changeShapes(state, layer.featureIds, shape => shown(shape, visible)),
      layerId,
      () => ({ visible }),
    )
  }),
  SET_ALL_VISIBILITY: withoutStep((state, { visible }) => ({
    ...state,
    layers: state.layers.map(layer => ({ ...layer, visible })),
    features: state.features.map(shape => shown(shape, visible)),
  })),
  SET_LAYER_OPACITY: withoutStep((state, { layerId, opacity }) =>
    changeLayer(state, layerId, () => ({ opacity })),
  ),
  TOGGLE_LAYER_LOCK: withoutStep((state, { layerId }) =>
    changeLayer(state, layerId, ({ locked }) => ({ locked: !locked })),
  ),
  REORDER_LAYERS(state, { fromIndex, toIndex }) {
    const layers = reordered(state.layers, fromIndex, toIndex)
    return layers ? { ...state, layers } : state
  },
  // The shape goes to the end of the target's list. It is taken out of all lists before it is
  // added, so it never stands in two.
  MOVE_FEATURE_TO_LAYER(state, { featureId, layerId }) {
    const shape = shapeById(state, featureId)
    if (!shape || shape.layerId === layerId || !layerById(state, layerId)) return state
    const moved = new Set([featureId])
    return {
      ...changeShapes(state, [featureId], () => ({ ...shape, layerId })),
      layers: state.layers
        .map(layer => withoutShapes(layer, moved))
        .map(layer => (layer.id === layerId ? withShapes(layer, [featureId]) : layer)),
    }
  },
  REORDER_FEATURE_IN_LAYER(state, { layerId, fromIndex, toIndex }) {
    const layer = layerById(state, layerId)
    const featureIds = layer && reordered(layer.featureIds, fromIndex, toIndex)
    return featureIds ? changeLayer(state, layerId, () => ({ featureIds })) : state
  },
  MOVE_FEATURES_TO_POSITION(state, { featureIds, targetLayerId, targetIndex }) {
    const target = layerById(state, targetLayerId)
    if (featureIds.length === 0 || !target) return state
    const moved = new Set(featureIds)
    // Shapes keep the order they have in the layers and their lists, whatever the order of the ids
    // in the action.
    const inPaintOrder = state.layers.flatMap(layer => layer.featureIds.filter(id => moved.has(id)))
    // Those that stand before the place leave the list first.
    const leaving = target.featureIds.slice(0, targetIndex).filter(id => moved.has(id)).length
    // `targetIndex` counts in the list as it was before the move, so it is lowered by the shapes
    // that leave from in front of it. With [a, b, c, d], moving a and c to 3 gives `leaving` 2;
    // [b, d] remains, and insertion at 1 gives [b, a, c, d].
    return {
      ...changeShapes(state, featureIds, shape => ({ ...shape, layerId: targetLayerId })),
      layers: state.layers
        .map(layer => withoutShapes(layer, moved))
        .map(layer =>
          layer.id === targetLayerId
            ? {
                ...layer,
                featureIds: layer.featureIds.toSpliced(
                  Math.max(0, targetIndex - leaving),
                  0,
                  ...inPaintOrder,
                ),
              }
            : layer,
        ),
    }
  },
} satisfies ReducerTable<
  | 'ADD_LAYER'
  | 'DELETE_LAYER'
  | 'RENAME_LAYER'
  | 'SET_ACTIVE_LAYER'
  | 'TOGGLE_LAYER_VISIBILITY'
  | 'SET_ALL_VISIBILITY'
  | 'SET_LAYER_OPACITY'
  | 'TOGGLE_LAYER_LOCK'
  | 'REORDER_LAYERS'
  | 'MOVE_FEATURE_TO_LAYER'
  | 'REORDER_FEATURE_IN_LAYER'
  | 'MOVE_FEATURES_TO_POSITION'
>
