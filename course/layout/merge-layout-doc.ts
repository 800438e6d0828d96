/** Lays the shapes of a partial build into the layout of the whole course. */
import { addTo } from '../basics/add-to'
import { byId } from '../basics/by-id'
import { broughtAlong } from './brought-along'
import { layerHeight } from './layer-order'
import type { LayoutDocument, LayoutFeature, LayoutLayer } from './layout-document'

/** A build names the ground after what it made last; both are one layer. */
const sameGround: ReadonlyMap<string, string> = new Map([
  ['Course Rough', 'Course Ground'],
  ['Course Ground', 'Course Rough'],
])

const start = Symbol('before all layers')
type Place = string | typeof start

export function mergeLayoutDoc(
  whole: LayoutDocument,
  takenOut: ReadonlySet<string>,
  part: LayoutDocument,
  putIn: readonly LayoutFeature[],
): LayoutDocument {
  const known = byId(whole.features)
  const { layerOf, newLayers } = placeLayers(whole.layers, part.layers, putIn)
  const freshName = nameKeeper(whole.features, takenOut)

  const placed = new Map<string, LayoutFeature>()
  const joining = new Map<string, string[]>()
  const leaving = new Set(takenOut)
  for (const feature of putIn) {
    const before = known.get(feature.id)
    const layerId = layerOf.get(feature.layerId) ?? before?.layerId ?? feature.layerId
    // Names count through a build, and others know the shape by the one it has.
    const name = before?.name ?? freshName(feature.name)
    const rebuilt = { ...feature, layerId, name, ...(before && broughtAlong(before, feature)) }
    // Whoever draws or names shapes remembers them by their records.
    placed.set(feature.id, before && isDrawnAlike(before, rebuilt) ? before : rebuilt)
    if (before?.layerId === layerId) {
      leaving.delete(feature.id)
      continue
    }
    if (before) leaving.add(feature.id)
    addTo(joining, layerId, feature.id)
  }

  const features = whole.features.flatMap(
    feature => placed.get(feature.id) ?? (takenOut.has(feature.id) ? [] : feature),
  )
  for (const [id, feature] of placed) if (!known.has(id)) features.push(feature)

  const sources = new Map(whole.sources)
  for (const id of takenOut) sources.delete(id)
  for (const id of placed.keys()) {
    const source = part.sources.get(id)
    if (source) sources.set(id, source)
    else sources.delete(id)
  }

  const partOrder = new Map(
    part.layers.flatMap(({ featureIds }) => featureIds).map((id, place) => [id, place]),
  )
  const withMembers = (layer: LayoutLayer): LayoutLayer => {
    const joined = joining.get(layer.id)
    const isLeft = layer.featureIds.some(id => leaving.has(id))
    if (!joined && !isLeft) return layer
    const kept = isLeft ? layer.featureIds.filter(id => !leaving.has(id)) : layer.featureIds
    return { ...layer, featureIds: joined ? [...kept, ...joined] : kept }
  }
  /** A layer that was built as a whole is painted in its new order. */
  const inPaintOrder = (layer: LayoutLayer): LayoutLayer => {
    const { featureIds } = layer
    if (featureIds.length < 2 || !featureIds.every(id => placed.has(id))) return layer
    const sorted = featureIds.toSorted((a, b) => partOrder.get(a)! - partOrder.get(b)!)
    return sorted.every((id, place) => id === featureIds[place])
      ? layer
      : { ...layer, featureIds: sorted }
  }
  const newLayersAt = (place: Place): LayoutLayer[] =>
    (newLayers.get(place) ?? []).flatMap(layer => [withMembers(layer), ...newLayersAt(layer.id)])
  const layers = [
    ...newLayersAt(start),
    ...whole.layers.flatMap(layer => [withMembers(layer), ...newLayersAt(layer.id)]),
  ]
  return { layers: layers.map(inPaintOrder), features, sources, layouts: whole.layouts }
}

const isDrawnAlike = (before: LayoutFeature, after: LayoutFeature) =>
  before.points.length === after.points.length && JSON.stringify(before) === JSON.stringify(after)

/** Finds each layer of the part its place among those of the whole course. */
function placeLayers(
  layers: readonly LayoutLayer[],
  partLayers: readonly LayoutLayer[],
  putIn: readonly LayoutFeature[],
) {
  const ids = new Set(layers.map(({ id }) => id))
  const used = new Set(putIn.map(({ layerId }) => layerId))
  const layerOf = new Map<string, string>()
  const newLayers = new Map<Place, LayoutLayer[]>()
  let last: Place = start
  for (const layer of partLayers) {
    const { id, name } = layer
    const found = ids.has(id) ? id : layers.find(other => other.name === sameGround.get(name))?.id
    if (found === undefined) {
      if (!used.has(id)) continue
      const place = layerInsertPoint(layers, layer) ?? last
      newLayers.set(place, [...(newLayers.get(place) ?? []), { ...layer, featureIds: [] }])
    }
    last = found ?? id
    layerOf.set(id, last)
  }
  return { layerOf, newLayers }
}

/** After which layer a new one is painted; undefined when it has no place of its own. */
function layerInsertPoint(layers: readonly LayoutLayer[], layer: LayoutLayer): Place | undefined {
  const height = layerHeight(layer)
  if (height === undefined) return undefined
  const higher = layers.findIndex(other => (layerHeight(other) ?? 0) > height)
  const below = higher < 0 ? layers : layers.slice(0, higher)
  return below.at(-1)?.id ?? start
}

/** Another number for a new shape whose name one of the others has. */
function nameKeeper(features: readonly LayoutFeature[], takenOut: ReadonlySet<string>) {
  let taken: Set<string> | undefined
  return (wanted: string) => {
    taken ??= new Set(features.flatMap(({ id, name }) => (takenOut.has(id) ? [] : name)))
    let name = wanted
    for (let number = features.length + 1; taken.has(name); number++) {
      name = wanted.replace(/\d+(?=\D*$|:)/, String(number))
      if (name === wanted) break
    }
    taken.add(name)
    return name
  }
}
