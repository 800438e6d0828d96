/** What the parts of the reducer share. */
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import type { EditorAction, EditorSelection, SplineEditorState } from '../editor-state'

export type ActionOf<Type extends EditorAction['type']> = Extract<EditorAction, { type: Type }>

export type Reducer<Action extends EditorAction> = ((
  state: SplineEditorState,
  action: Action,
) => SplineEditorState) & { step?: 'never' | 'unless dragging' }

/** Each gives the very same state when the action changes nothing. */
export type ReducerTable<Types extends EditorAction['type']> = {
  [Type in Types]: Reducer<ActionOf<Type>>
}

/** For what can't be undone, or is part of another step. The others are steps of their own. */
export const withoutStep = <Reduce extends object>(reduce: Reduce) =>
  Object.assign(reduce, { step: 'never' as const })

/** For moves: the start of a drag records one step for all of them. */
export const stepOfDrag = <Reduce extends object>(reduce: Reduce) =>
  Object.assign(reduce, { step: 'unless dragging' as const })

export const noSelection: EditorSelection = { type: 'none' }

export function selectionOf(ids: readonly string[]): EditorSelection {
  const [first, ...others] = ids
  if (first === undefined) return noSelection
  return others.length > 0
    ? { type: 'features', featureIds: [...ids] }
    : { type: 'feature', featureId: first }
}

/** A selected node counts as its shape. */
export function selectedIds(selection: EditorSelection): string[] {
  if (selection.type === 'none') return []
  return selection.type === 'features' ? selection.featureIds : [selection.featureId]
}

/** The selection once shapes are gone. */
export function deselect(selection: EditorSelection, gone: ReadonlySet<string>): EditorSelection {
  const ids = selectedIds(selection)
  return ids.some(id => gone.has(id)) ? selectionOf(ids.filter(id => !gone.has(id))) : selection
}

/** What is left of the selection among other shapes. */
export function pruneSelection(
  selection: EditorSelection,
  features: readonly LayoutFeature[],
): EditorSelection {
  if (selection.type === 'none') return selection
  if (selection.type === 'features') {
    const present = new Set(features.map(({ id }) => id))
    return selectionOf(selection.featureIds.filter(id => present.has(id)))
  }
  const { featureId } = selection
  const shape = features.find(({ id }) => id === featureId)
  if (!shape) return noSelection
  const isLostNode = selection.type === 'point' && selection.pointIndex >= shape.points.length
  return isLostNode ? { type: 'feature', featureId } : selection
}

/** With the shapes that go along when these are moved or turned whole, deleted, or given another type. */
export const withCompanions = (
  { companions }: Pick<SplineEditorState, 'companions'>,
  ids: readonly string[],
) => ids.flatMap(id => [id, ...(companions.get(id) ?? [])])

export const shapeById = ({ features }: SplineEditorState, id: string) =>
  features.find(feature => feature.id === id)

/** Shapes that the change gives back as they are stay the same records. */
export function changeShapes(
  state: SplineEditorState,
  ids: readonly string[],
  change: (shape: LayoutFeature) => LayoutFeature,
): SplineEditorState {
  const wanted = new Set(ids)
  const features = state.features.map(shape => (wanted.has(shape.id) ? change(shape) : shape))
  return { ...state, features }
}

export function removeShapes(
  state: SplineEditorState,
  gone: ReadonlySet<string>,
): Pick<SplineEditorState, 'features' | 'layers'> {
  return {
    features: state.features.filter(({ id }) => !gone.has(id)),
    layers: state.layers.map(layer => withoutShapes(layer, gone)),
  }
}

export function withoutShapes(layer: LayoutLayer, gone: ReadonlySet<string>): LayoutLayer {
  if (!layer.featureIds.some(id => gone.has(id))) return layer
  return { ...layer, featureIds: layer.featureIds.filter(id => !gone.has(id)) }
}

export const withShapes = (layer: LayoutLayer, ids: readonly string[]): LayoutLayer =>
  ids.length > 0 ? { ...layer, featureIds: [...layer.featureIds, ...ids] } : layer

/** The ids of new shapes by the layer they go into. */
export function idsByLayer(shapes: readonly LayoutFeature[]): Map<string, string[]> {
  const ids = new Map<string, string[]>()
  for (const { id, layerId } of shapes) {
    const listed = ids.get(layerId)
    if (listed) listed.push(id)
    else ids.set(layerId, [id])
  }
  return ids
}

/** The list with one entry elsewhere; nothing when it stays or either place lies outside. */
export function reordered<T>(list: readonly T[], from: number, to: number): T[] | undefined {
  const isPlace = (index: number) => Number.isInteger(index) && index >= 0 && index < list.length
  if (from === to || !isPlace(from) || !isPlace(to)) return undefined
  return list.toSpliced(from, 1).toSpliced(to, 0, list[from]!)
}
