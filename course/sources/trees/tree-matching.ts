/**
 * Joins the trees that map, canopy, forests, laser surveys and stored tiles know,
 * without doubling any. Distances are metres in a plane around a reference latitude.
 */
import {
  crownAtHeight,
  type ForestCrownTable,
  pooledCrownTable,
  regionForestTypes,
} from '../../catalogs/trees/crown-model'
import type { ForestType } from '../../catalogs/trees/crown-surveys'
import { metresPerLatDegree, metresPerLonDegree } from '../../geometry/degree-length'
import { PointGrid } from '../../geometry/point-grid'
import type { PlacedTree, TreeSource } from './placed-tree'
import { plantingRegionAt } from './planting-region'

interface LocatedTree {
  lon: number
  lat: number
}

interface MeasuredTree extends LocatedTree {
  heightM: number | null
  crownM: number | null
}

export type CrownCandidate = MeasuredTree & { source?: TreeSource }

function localMetres({ lon, lat }: LocatedTree, lat0: number) {
  return { x: lon * metresPerLonDegree(lat0), y: lat * metresPerLatDegree }
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

/** One survey says too little of a forest type. */
function usableForestCrownTable(forest: string): ForestCrownTable | null {
  const table = pooledCrownTable(forest)
  return table && table.courses >= 2 ? table : null
}

export function forestTypeAt(lat: number, lon: number): ForestType | null {
  return regionForestTypes[plantingRegionAt(lat, lon, '')] ?? null
}

/** Drops the trees that stand closer to a taller one than their crowns allow. */
export function thinByCrownSpacing<Tree extends MeasuredTree>(
  trees: readonly Tree[],
  forest: string,
  table = usableForestCrownTable(forest),
): Tree[] {
  // A spacing of nothing keeps every tree, and need not hold each against its neighbours.
  if (!table?.spacingFactor || trees.length === 0) return [...trees]
  const lat0 = trees.reduce((sum, tree) => sum + tree.lat, 0) / trees.length
  const placed = trees.map(tree => ({
    tree,
    ...localMetres(tree, lat0),
    spacing: crownAtHeight(table.table, tree.heightM) * table.spacingFactor,
  }))
  const widest = placed.reduce((most, { spacing }) => Math.max(most, spacing), 4)
  const grid = new PointGrid<number>(widest)
  const kept = new Set<Tree>()
  const tallestFirst = [...placed].sort(
    ({ tree: a }, { tree: b }) =>
      (b.heightM ?? 0) - (a.heightM ?? 0) || a.lat - b.lat || a.lon - b.lon,
  )
  for (const { tree, x, y, spacing } of tallestFirst) {
    const crowded = grid.within(x, y, widest).some(({ item, d }) => d < (spacing + item) / 2)
    if (crowded) continue
    grid.add(x, y, spacing)
    kept.add(tree)
  }
  return trees.filter(tree => kept.has(tree))
}

/** The thinned trees with the crowns of their heights, where the forest type is known well. */
export function crownsForForest<Tree extends MeasuredTree>(
  trees: readonly Tree[],
  forest: ForestType,
): { crowns: Tree[]; forest: ForestType | null } {
  const table = usableForestCrownTable(forest)
  if (!table) return { crowns: [...trees], forest: null }
  const crowns = thinByCrownSpacing(trees, forest, table).map(tree => ({
    ...tree,
    crownM: crownAtHeight(table.table, tree.heightM),
  }))
  return { crowns, forest }
}

/** How near a stored tree must stand for a laser tree to be the same one. */
export function lidarSuppressRadius(heightM: number | null, forest: ForestType | null): number {
  const table = (forest && pooledCrownTable(forest)) ?? pooledCrownTable('temperate_mixed')
  const crown = table && heightM && heightM > 0 ? crownAtHeight(table.table, heightM) : 0
  return clamp(crown / 2, 2, 7)
}

/** Pairs crowns with trees, closest pairs first; gives the crown's index by the tree's. */
function matchCrownsToTrees(
  trees: readonly { x: number; y: number }[],
  crowns: readonly { x: number; y: number; crownM: number }[],
): Map<number, number> {
  const grid = new PointGrid<number>(4)
  trees.forEach(({ x, y }, tree) => {
    grid.add(x, y, tree)
  })
  const pairs = crowns.flatMap(({ x, y, crownM }, crown) =>
    grid
      .within(x, y, clamp(crownM / 2 + 1, 1.5, 4))
      .map(({ item: tree, d }) => ({ tree, crown, d })),
  )
  pairs.sort((a, b) => a.d - b.d || a.tree - b.tree || a.crown - b.crown)
  const crownOfTree = new Map<number, number>()
  const taken = new Set<number>()
  for (const { tree, crown } of pairs) {
    if (crownOfTree.has(tree) || taken.has(crown)) continue
    crownOfTree.set(tree, crown)
    taken.add(crown)
  }
  return crownOfTree
}

/**
 * The crowns without a map tree, then the map trees, which take the sizes that they
 * lack from the crowns over them.
 */
export function lendCanopySizes<
  Tree extends MeasuredTree & { sizeFromCanopy: boolean },
  Crown extends CrownCandidate,
>(osmTrees: readonly Tree[], candidates: readonly Crown[], defaultSource: TreeSource = 'canopy') {
  const sourced = candidates.map(crown => ({ ...crown, source: crown.source ?? defaultSource }))
  const first = osmTrees[0]
  if (!first) return { trees: sourced, crownsUnderOsm: 0, sizesLent: 0 }

  const crownOfTree = matchCrownsToTrees(
    osmTrees.map(tree => localMetres(tree, first.lat)),
    candidates.map(crown => ({ ...localMetres(crown, first.lat), crownM: crown.crownM ?? 0 })),
  )
  const matched = new Set(crownOfTree.values())
  let sizesLent = 0
  const sizedTrees = osmTrees.map((tree, index) => {
    const crown = candidates[crownOfTree.get(index) ?? -1]
    const heightM = tree.heightM || crown?.heightM || null
    const crownM = tree.crownM || crown?.crownM || null
    if (heightM === (tree.heightM || null) && crownM === (tree.crownM || null)) return tree
    sizesLent++
    return { ...tree, heightM, crownM, sizeFromCanopy: true }
  })
  return {
    trees: [...sourced.filter((_, index) => !matched.has(index)), ...sizedTrees],
    crownsUnderOsm: matched.size,
    sizesLent,
  }
}

const elementKey = ({ osm }: PlacedTree) => osm && `${osm.type}/${osm.id}`

/** The stored trees, then the traced ones that they do not cover. */
export function suppressTracedTrees(
  traced: readonly PlacedTree[],
  stored: readonly PlacedTree[],
  forest: ForestType | null = null,
): { trees: PlacedTree[]; suppressed: number } {
  const first = stored[0]
  if (!first) return { trees: [...traced], suppressed: 0 }

  const elements = new Set(stored.map(elementKey))
  const removedGrid = new PointGrid<TreeSource>(2)
  const storedGrid = new PointGrid<PlacedTree>(7)
  for (const tree of stored) {
    const { x, y } = localMetres(tree, first.lat)
    storedGrid.add(x, y, tree)
    if (tree.removed && tree.source !== 'osm') removedGrid.add(x, y, tree.source)
  }
  const isCovered = (tree: PlacedTree) => {
    if (tree.osm && elements.has(elementKey(tree))) return true
    const { x, y } = localMetres(tree, first.lat)
    if (tree.source === 'lidar') {
      const radius = lidarSuppressRadius(tree.heightM, forest)
      if (storedGrid.within(x, y, radius).length > 0) return true
    }
    return !tree.osm && removedGrid.nearest(x, y, 2)?.item === tree.source
  }
  const added = traced.filter(tree => !isCovered(tree))
  return {
    trees: [...stored.map(({ id: _, ...tree }) => tree), ...added],
    suppressed: traced.length - added.length,
  }
}
