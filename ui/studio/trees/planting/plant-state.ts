/** What a map step has of trees and rocks, and what its player picked and set there. */

import { memoizeLatest } from '../../../../course/basics/memoize-latest'
import type { TurfTest } from '../../../../course/catalogs/surfaces/turf-test'
import type { TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import type { LayerChange } from '../../../../course/draft/changes/draft-change'
import type { LayoutFeature } from '../../../../course/layout/layout-document'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import type { TreeArea } from '../../../../server/types/map-layers'
import {
  filterTreeSets,
  type Mix,
  noTreeFilter,
  type TreeCounts,
  type TreeFilter,
  treeFilterActive,
} from '../species/shown-species'
import { defaultAreaSpacingM } from '../stored/drawn-tree-areas'
import type { ShownRock } from '../stored/plant-scene'
import type { TreeSet } from '../stored/tree-set'
import { pickedPlants } from './picked-plants'
import type { PickedPlant, Places, PlantKey } from './plant-edits'

/** As the page gives it. Keep the same record while nothing of it changes. */
export type PlantSite = {
  toLonLat: Places['toLonLat']
  /** Where the course's rocks are read; null for everywhere. */
  rockBox: LonLatBox | null
  trees: readonly TreeSet[]
  rocks: readonly ShownRock[]
  areas: readonly TreeArea[]
  storedAreas: readonly TreeArea[]
  areaShapes: readonly LayoutFeature[]
  hidesTrees: boolean
  hidesRocks: boolean
  mix: Mix
  onTurf: TurfTest | null
  counts: TreeCounts
  /** What the player is about to place with each tap, or to fill with trees. */
  drawing: 'tree' | 'rock' | 'area' | null
  draft: readonly LayerChange[]
  onEdit(changes: readonly LayerChange[]): void
  onDrop(isGone: (change: LayerChange) => boolean): void
  newRef: Places['newRef']
}

export type PlantTools = {
  picked: readonly PlantKey[]
  error: string | null
  /** Of the areas that are drawn next. */
  spacingM: number
  /** Null for the course's. */
  areaMix: TreeMixEntry[] | null
  /** How many trees the last area drawn was filled with. */
  planted: number | null
  /** Of what is placed next; null for whatever the course has. */
  species: string | null
  heightM: number | null
  rockM: number | null
  filter: TreeFilter
  isFinding: boolean
}

export type PlantState = Omit<PlantSite, 'hidesTrees' | 'hidesRocks'> & {
  tools: PlantTools
  /** All trees of the course, whether or not the player sees them. */
  standing: readonly TreeSet[]
  /** What the filter leaves of all trees, also while they are hidden. */
  found: readonly TreeSet[]
  /** What the player sees; none of a kind that is hidden. */
  trees: readonly TreeSet[]
  rocks: readonly ShownRock[]
  /** What is picked, as it stands now. */
  plants: readonly PickedPlant[]
}

export const bareSite: PlantSite = {
  toLonLat: (x, y) => [x, y],
  rockBox: null,
  trees: [],
  rocks: [],
  areas: [],
  storedAreas: [],
  areaShapes: [],
  hidesTrees: false,
  hidesRocks: false,
  mix: [],
  onTurf: null,
  counts: { species: [], sources: [] },
  drawing: null,
  draft: [],
  onEdit() {},
  onDrop() {},
  newRef: kind => `new:${kind}`,
}

export const freshPlantTools: PlantTools = {
  picked: [],
  error: null,
  spacingM: defaultAreaSpacingM,
  areaMix: null,
  planted: null,
  species: null,
  heightM: null,
  rockM: null,
  filter: noTreeFilter,
  isFinding: false,
}

const none: never[] = []

/** Each list of the answer stays the same while what it comes from does. */
export function plantStateReader(): (site: PlantSite, tools: PlantTools) => PlantState {
  const find = memoizeLatest(
    (sets: PlantSite['trees'], filter: TreeFilter, mix: Mix, onTurf: TurfTest | null) =>
      treeFilterActive(filter) ? filterTreeSets(sets, filter, mix, onTurf) : sets,
  )
  const pick = memoizeLatest(pickedPlants)
  return memoizeLatest(({ hidesTrees, hidesRocks, ...site }, tools) => {
    const { mix, onTurf } = site
    const found = find(site.trees, tools.filter, mix, onTurf)
    const rocks = hidesRocks ? none : site.rocks
    // A picked tree stays so when the filter no longer shows it.
    const plants = pick(tools.picked, hidesTrees ? none : site.trees, rocks, mix, onTurf)
    const trees = hidesTrees ? none : found
    return { ...site, tools, standing: site.trees, found, trees, rocks, plants }
  })
}
