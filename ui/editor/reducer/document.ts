/** Documents that come in whole: the host's, and shapes out of a drawing. */
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import { toBezierFeature } from '../bezier/to-bezier-feature'
import { pointDistance } from '../canvas/hit-tests'
import type { EditorSelection, SplineEditorState } from '../editor-state'
import {
  type ActionOf,
  idsByLayer,
  noSelection,
  pruneSelection,
  type ReducerTable,
  selectedIds,
  withoutStep,
} from './reducer-parts'

export const documentReducers = {
  REPLACE_DOCUMENT: withoutStep((state, action) => {
    const features = action.features.map(toBezierFeature)
    const shown = new Map(state.layers.map(layer => [layer.id, layer]))
    // How a person looks at the layers outlives the document.
    const layers = action.layers.map(layer => {
      const known = shown.get(layer.id)
      if (!known) return layer
      const { visible, opacity, locked } = known
      return { ...layer, visible, opacity, locked }
    })
    const named = [action.activeLayerId, state.activeLayerId, layers[0]?.id]
    return {
      ...state,
      features,
      layers,
      activeLayerId: named.find(id => layers.some(layer => layer.id === id)) ?? state.activeLayerId,
      holeLayouts: action.holeLayouts ? [...action.holeLayouts] : state.holeLayouts,
      lockedFeatureIds: new Set(action.lockedFeatureIds),
      sharedFeatures: new Map(Object.entries(action.sharedFeatures ?? {})),
      companions: action.companions ?? new Map(),
      history: [],
      historyIndex: -1,
      selection: pruneSelection(renamedSelection(state, features), features),
      documentVersion: state.documentVersion + 1,
    }
  }),
  IMPORT_FEATURES(state, action) {
    const layers = action.replaceExisting
      ? layersInstead(state, action.layers)
      : [
          ...state.layers,
          ...action.layers.filter(({ id }) => !state.layers.some(layer => layer.id === id)),
        ]
    const first = layers[0]
    if (!first) return state
    const layerIds = new Set(layers.map(({ id }) => id))
    const imported = action.features
      .map(toBezierFeature)
      .map(feature => (layerIds.has(feature.layerId) ? feature : { ...feature, layerId: first.id }))
    return {
      ...state,
      layers: listed(layers, imported),
      features: action.replaceExisting ? imported : [...state.features, ...imported],
      selection: noSelection,
      activeLayerId: layerIds.has(state.activeLayerId) ? state.activeLayerId : first.id,
    }
  },
  SET_COURSE_STYLE: withoutStep((state, { style }) => ({
    ...state,
    courseStyle: { ...state.courseStyle, ...style },
  })),
} satisfies ReducerTable<'REPLACE_DOCUMENT' | 'IMPORT_FEATURES' | 'SET_COURSE_STYLE'>

function layersInstead(
  state: SplineEditorState,
  given: ActionOf<'IMPORT_FEATURES'>['layers'],
): LayoutLayer[] {
  const layers = given.length > 0 ? given : state.layers.slice(0, 1)
  return layers.map(layer => ({ ...layer, featureIds: [] }))
}

/** The layers with the imported shapes in their lists, each once. */
function listed(layers: readonly LayoutLayer[], imported: readonly LayoutFeature[]) {
  const newIds = idsByLayer(imported)
  return layers.map(layer => {
    const ids = newIds.get(layer.id)
    return ids ? { ...layer, featureIds: [...new Set([...layer.featureIds, ...ids])] } : layer
  })
}

/**
 * A submit gives new shapes other ids, and so does an undone change of type. What is selected stays
 * so, by its nodes: those of its own surface first, as a copy may lie on what it was made of.
 */
function renamedSelection(
  { selection, features, activeTool }: SplineEditorState,
  next: readonly LayoutFeature[],
): EditorSelection {
  // Whoever draws one after another reads beside the map what has become of the last.
  if (selection.type === 'none' || activeTool !== 'select') return selection
  const present = new Set(next.map(({ id }) => id))
  const lost = new Set(selectedIds(selection).filter(id => !present.has(id)))
  if (lost.size === 0) return selection
  const known = new Set(features.map(({ id }) => id))
  const added = next.filter(({ id }) => !known.has(id))
  const names = new Map(
    features.flatMap(shape => {
      if (!lost.has(shape.id)) return []
      const alike = added.filter(other => hasSameNodes(shape, other))
      const now = alike.find(({ surface }) => surface === shape.surface) ?? alike[0]
      return now ? [[shape.id, now.id]] : []
    }),
  )
  const nameNow = (id: string) => names.get(id) ?? id
  return selection.type === 'features'
    ? { ...selection, featureIds: selection.featureIds.map(nameNow) }
    : { ...selection, featureId: nameNow(selection.featureId) }
}

/** Places are stored to some centimetres. */
const hasSameNodes = (a: LayoutFeature, b: LayoutFeature) =>
  a.points.length === b.points.length &&
  a.points.every((point, index) => pointDistance(point, b.points[index]!) < 0.1)
