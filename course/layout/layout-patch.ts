/**
 * What changed from one layout of a course to the next. The worker's differ remembers what it
 * sent last, so every patch has to be merged, in the order in which they come.
 */
import { isSame } from '../basics/is-same'
import type {
  FeatureSource,
  HoleLayout,
  LayoutDocument,
  LayoutFeature,
  LayoutLayer,
} from './layout-document'

export interface LayoutPatch {
  /** New and changed ones, whole. */
  features: LayoutFeature[]
  /** All feature ids, or null when the order is kept or `orderEdit` tells it. */
  order: string[] | null
  orderEdit?: OrderEdit
  sources: [id: string, source: FeatureSource][]
  /** All of them, or null when none changed. */
  layers: LayoutLayer[] | null
  layouts: HoleLayout[] | null
}

export interface OrderEdit {
  removed: string[]
  /** Places in the new order, rising. */
  inserted: [index: number, id: string][]
}

interface Sent {
  features: Map<string, LayoutFeature>
  names: Map<string, string>
  sources: ReadonlyMap<string, FeatureSource>
  order: string[]
  layers: string
  layouts: string
}

const nothingSent = (): Sent => ({
  features: new Map(),
  names: new Map(),
  sources: new Map(),
  order: [],
  layers: '',
  layouts: '',
})

export class LayoutDiffer {
  #sent = nothingSent()

  reset(): void {
    this.#sent = nothingSent()
  }

  /**
   * Names count through the whole course: one new shape changes those of all later ones. So they are sent
   * of a new version alone, not with each edit.
   */
  diff(layout: LayoutDocument, isNewVersion = false): LayoutPatch {
    const last = this.#sent
    const sent: Sent = {
      features: new Map(),
      names: new Map(),
      sources: layout.sources,
      order: layout.features.map(({ id }) => id),
      layers: JSON.stringify(layout.layers),
      layouts: JSON.stringify(layout.layouts),
    }
    const features = layout.features.filter(feature => {
      const { id, name } = feature
      const known = last.features.get(id)
      sent.features.set(id, feature)
      const sentName = last.names.get(id) ?? name
      const isNew =
        !known ||
        (known !== feature && !isSame({ ...known, name }, feature)) ||
        (isNewVersion && sentName !== name)
      sent.names.set(id, isNew ? name : sentName)
      return isNew
    })
    const sources = [...layout.sources].filter(
      ([id, source]) => !isSame(last.sources.get(id), source),
    )
    const isOrderKept =
      sent.order.length === last.order.length &&
      sent.order.every((id, index) => id === last.order[index]) &&
      sent.sources.size === last.sources.size
    const edit =
      isOrderKept || last.order.length === 0 ? undefined : orderEditOf(last.order, sent.order)
    this.#sent = sent
    return {
      features,
      order: isOrderKept || edit ? null : sent.order,
      ...(edit && { orderEdit: edit }),
      sources,
      layers: sent.layers === last.layers ? null : layout.layers,
      layouts: sent.layouts === last.layouts ? null : layout.layouts,
    }
  }
}

/** None when ids that stayed have changed places. */
function orderEditOf(before: readonly string[], after: readonly string[]): OrderEdit | undefined {
  const beforeIds = new Set(before)
  const afterIds = new Set(after)
  const kept = before.filter(id => afterIds.has(id))
  const inserted: OrderEdit['inserted'] = []
  let next = 0
  for (const [index, id] of after.entries()) {
    if (!beforeIds.has(id)) inserted.push([index, id])
    else if (kept[next++] !== id) return undefined
  }
  return { removed: before.filter(id => !afterIds.has(id)), inserted }
}

export function mergeBuildPatch(
  before: LayoutDocument | null | undefined,
  patch: LayoutPatch,
): LayoutDocument {
  const changed = new Map(patch.features.map(feature => [feature.id, feature]))
  const previous = before?.features ?? []
  const sources = new Map(before?.sources)
  let features: LayoutFeature[]
  if (patch.order) {
    const known = new Map(previous.map(feature => [feature.id, feature]))
    features = patch.order.map(id => changed.get(id) ?? known.get(id) ?? failForMissing(id))
    const stays = new Set(patch.order)
    for (const id of sources.keys()) if (!stays.has(id)) sources.delete(id)
  } else {
    const { removed, inserted } = patch.orderEdit ?? { removed: [], inserted: [] }
    const gone = new Set(removed)
    const kept = previous
      .filter(({ id }) => !gone.has(id))
      .map(feature => changed.get(feature.id) ?? feature)
    features = []
    let next = 0
    for (const [index, id] of inserted) {
      while (features.length < index && next < kept.length) features.push(kept[next++]!)
      features.push(changed.get(id) ?? failForMissing(id))
    }
    for (; next < kept.length; next++) features.push(kept[next]!)
    for (const id of removed) sources.delete(id)
  }
  for (const [id, source] of patch.sources) sources.set(id, source)
  return {
    features,
    sources,
    layers: patch.layers ?? before?.layers ?? [],
    layouts: patch.layouts ?? before?.layouts ?? [],
  }
}

function failForMissing(id: string): never {
  throw new Error(
    `A build told only what changed names a shape the one before it didn't have: ${id}`,
  )
}
