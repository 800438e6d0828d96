/** Where the readers get a layer's elements from: the stored map rows and what adds to them. */
import { isGoneFeature } from '../../catalogs/buildings/osm-tags'
import {
  isClosedRing,
  type LayerSource,
  type OsmElement,
  osmPoints,
} from '../../catalogs/osm-element'
import type { MapTables, TraceInput } from '../trace/trace-input'
import { mergeOsmElements } from './merge-osm-elements'
import { type OvertureFeature, overtureBuildings } from './overture-buildings'
import { readableElements } from './readable-elements'

/** The rows count only when `syncedAt` is set. */
export type MapRows = { syncedAt?: unknown; layers?: MapTables | null }

const tableOfLayer = new Map([
  ['houses', 'buildings'],
  ['golf', 'golf'],
  ['roads', 'roads'],
  ['water', 'water'],
  ['landcover', 'landcover'],
  ['trees', 'trees'],
  ['infrastructure', 'infrastructure'],
  ['landmarks', 'landmarks'],
])

/** Drawn as landmarks, also where the map has them as buildings too. */
const towerLike = new Set([
  'tower',
  'communications_tower',
  'water_tower',
  'lighthouse',
  'windmill',
  'silo',
  'storage_tank',
])

export function layerSourcesOf(
  rows: MapRows | null | undefined,
  overtureFeatures?: readonly OvertureFeature[] | null,
  directoryGolf?: { elements: OsmElement[] } | null,
  partSources?: TraceInput['partSources'],
): LayerSource {
  const layers = rows?.syncedAt == null ? undefined : rows.layers
  const tableElements = (table: string | undefined): OsmElement[] =>
    layers && table && Object.hasOwn(layers, table) ? readableElements(layers[table]?.elements) : []

  return async layer => {
    if (isSwitchedOff(layer, partSources)) return { elements: [] }
    const stored = tableElements(tableOfLayer.get(layer))
    if (layer !== 'houses') {
      const first = layer === 'golf' ? readableElements(directoryGolf?.elements) : []
      return { elements: standing(mergeOsmElements([{ elements: first }, { elements: stored }])) }
    }
    // First in the merge, the towers swallow the buildings that repeat them.
    const towers = tableElements('landmarks').filter(
      ({ tags, geometry }) =>
        towerLike.has(tags?.man_made ?? '') && isClosedRing(osmPoints(geometry)),
    )
    const merged = mergeOsmElements([
      { elements: towers },
      { elements: stored },
      { elements: overtureBuildings(overtureFeatures ?? []) },
    ])
    const seeds = new Set(towers)
    return { elements: standing(merged).filter(element => !seeds.has(element)) }
  }
}

/** An empty list of sources means that the course does without the layer. */
export function isSwitchedOff(layer: string, partSources: TraceInput['partSources']): boolean {
  if (!partSources || !Object.hasOwn(partSources, layer)) return false
  const sources = partSources[layer]
  return Array.isArray(sources) && sources.length === 0
}

const standing = ({ elements }: { elements: OsmElement[] }) =>
  elements.filter(({ tags }) => !isGoneFeature(tags))
