/** Drawing new shapes, and changing, removing, merging and splitting those there are. */

import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import { newLayerId } from '../../../course/layout/provisional-ids'
import {
  bezierControlsFor,
  catmullRomToBezier,
  defaultTension,
  isClosed,
} from '../bezier/bezier-controls'
import type { FeatureUpdates } from '../editor-state'
import {
  changeShapes,
  deselect,
  noSelection,
  type ReducerTable,
  removeShapes,
  selectionOf,
  shapeById,
  withCompanions,
  withoutShapes,
  withShapes,
} from './reducer-parts'

/**
 * Merges the updates into the shape. One that turns to bezier without controls, neither its own
 * nor in the updates, gets them worked out here, since the mode alone would leave it with none.
 */
function updated(shape: LayoutFeature, updates: FeatureUpdates): LayoutFeature {
  const becomesBezier =
    updates.curveMode === 'bezier' && !updates.bezierControls && !shape.bezierControls
  return {
    ...shape,
    ...updates,
    ...(becomesBezier && { bezierControls: bezierControlsFor(shape) }),
  }
}

/**
 * None of these is marked with `withoutStep` or `stepOfDrag`, so each change is an undo step of
 * its own, unless the action carries `coalesce` and asks to join the step before.
 */
export const shapeReducers = {
  ADD_POINT: (state, { point }) => ({ ...state, activePoints: [...state.activePoints, point] }),
  UNDO_POINT: state => ({ ...state, activePoints: state.activePoints.slice(0, -1) }),
  // Clearing an empty list gives the same state, so it doesn't count as a change.
  CLEAR_ACTIVE_POINTS: state =>
    state.activePoints.length > 0 ? { ...state, activePoints: [] } : state,
  CLOSE_SHAPE(state, { newFeature }) {
    // The first shape of an empty document brings its own layer. An active id that matches no
    // layer falls back to the first one, so `target` is always there.
    const layers = state.layers.length > 0 ? state.layers : [firstLayer()]
    const target = layers.find(({ id }) => id === state.activeLayerId) ?? layers[0]!
    const { points, curveMode, curveTension = defaultTension, bezierControls } = newFeature
    // Controls that come with the drawing are kept; they are computed only for a bezier shape that
    // has none.
    const needsControls = curveMode === 'bezier' && !bezierControls
    const feature: LayoutFeature = {
      ...newFeature,
      layerId: target.id,
      ...(needsControls && {
        bezierControls: catmullRomToBezier(points, curveTension, isClosed(newFeature)),
      }),
    }
    // The comparison by identity works because `target` was taken from this very `layers` array,
    // also when the layer was made just now. The drawn points are cleared in the same step, so one
    // undo brings them back.
    return {
      ...state,
      features: [...state.features, feature],
      layers: layers.map(layer => (layer === target ? withShapes(layer, [feature.id]) : layer)),
      activeLayerId: target.id,
      activePoints: [],
      selection: selectionOf([feature.id]),
    }
  },
  UPDATE_FEATURE: (state, { featureId, updates }) =>
    changeShapes(state, [featureId], shape => updated(shape, updates)),
  UPDATE_FEATURES: (state, { featureIds, updates }) =>
    changeShapes(state, featureIds, shape => updated(shape, updates)),
  UPDATE_FEATURES_BATCH(state, { featureUpdates }) {
    // If a shape is listed twice, the last updates win.
    const byId = new Map(featureUpdates.map(({ featureId, updates }) => [featureId, updates]))
    // An update that names a surface counts as a change of type, even when the shape already has
    // that surface.
    const retyped = [...byId].flatMap(([id, { surface }]) => (surface ? id : []))
    // Companions of a retyped shape go away, except those that the batch updates itself.
    const gone = withCompanions(state, retyped).filter(id => !byId.has(id))
    const left = { ...state, ...removeShapes(state, new Set(gone)) }
    // The updates are merged as they are; unlike in `updated`, no bezier controls are added.
    return changeShapes(left, [...byId.keys()], shape => ({ ...shape, ...byId.get(shape.id) }))
  },
  // Companions are deleted too. Other selected shapes stay selected, while `DELETE_FEATURES`
  // clears the selection.
  DELETE_FEATURE(state, { featureId }) {
    const gone = new Set(withCompanions(state, [featureId]))
    return {
      ...state,
      ...removeShapes(state, gone),
      selection: deselect(state.selection, gone),
    }
  },
  DELETE_FEATURES: (state, { featureIds }) => ({
    ...state,
    ...removeShapes(state, new Set(withCompanions(state, featureIds))),
    selection: noSelection,
  }),
  MERGE_FEATURES(state, { featureIds, mergedFeatures }) {
    const [first] = mergedFeatures
    if (featureIds.length < 2 || !first) return state
    const sources = new Set(featureIds)
    const mergedIds = mergedFeatures.map(({ id }) => id)
    return {
      ...state,
      features: [...state.features.filter(({ id }) => !sources.has(id)), ...mergedFeatures],
      layers: state.layers.map(layer => {
        // Sources leave whichever layer they are in, but all the merged shapes go into the layer
        // of the first one.
        const remaining = withoutShapes(layer, sources)
        if (layer.id !== first.layerId) return remaining
        // The place of the lowest source in the old list. No source stands before it, so the index
        // also holds in the shortened list: merging b and d of [a, b, c, d] into m gives place 1
        // and [a, m, c]. If this layer held no source, the merged shapes go to the end.
        const place = layer.featureIds.findIndex(id => sources.has(id))
        const ids = remaining.featureIds
        return {
          ...remaining,
          featureIds: ids.toSpliced(place < 0 ? ids.length : place, 0, ...mergedIds),
        }
      }),
      selection: selectionOf(mergedIds),
    }
  },
  // The parts take the place of the shape in its layer, in their given order: splitting s in [a,
  // s, b] into p and q gives [a, p, q, b]. Fewer than two parts is no split and changes nothing.
  SPLIT_FEATURE(state, { featureId, splitFeatures }) {
    const shape = shapeById(state, featureId)
    if (!shape || splitFeatures.length < 2) return state
    const partIds = splitFeatures.map(({ id }) => id)
    return {
      ...state,
      features: [...state.features.filter(other => other !== shape), ...splitFeatures],
      layers: state.layers.map(layer => {
        if (layer.id !== shape.layerId) return layer
        const place = layer.featureIds.indexOf(featureId)
        // A shape that its layer doesn't list has no place to pass on, so its parts go to the end.
        return place < 0
          ? withShapes(layer, partIds)
          : { ...layer, featureIds: layer.featureIds.toSpliced(place, 1, ...partIds) }
      }),
      activeLayerId: shape.layerId,
      selection: selectionOf(partIds),
    }
  },
  CONVERT_TO_BEZIER: (state, { featureId }) =>
    changeShapes(state, [featureId], shape => ({
      ...shape,
      curveMode: 'bezier',
      curveEnabled: true,
      bezierControls: bezierControlsFor(shape),
    })),
} satisfies ReducerTable<
  | 'ADD_POINT'
  | 'UNDO_POINT'
  | 'CLEAR_ACTIVE_POINTS'
  | 'CLOSE_SHAPE'
  | 'UPDATE_FEATURE'
  | 'UPDATE_FEATURES'
  | 'UPDATE_FEATURES_BATCH'
  | 'DELETE_FEATURE'
  | 'DELETE_FEATURES'
  | 'MERGE_FEATURES'
  | 'SPLIT_FEATURE'
  | 'CONVERT_TO_BEZIER'
>

/**
 * Starts without shapes; `CLOSE_SHAPE` adds the new one. It can stand below its use because it is
 * called only when an action is handled, after the module has loaded.
 */
const firstLayer = (): LayoutLayer => ({
  id: newLayerId(),
  name: 'Layer 1',
  visible: true,
  opacity: 1,
  locked: false,
  featureIds: [],
})
