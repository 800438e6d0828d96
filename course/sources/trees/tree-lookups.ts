/** The species that trees show. */
import type { MixShare } from '../../catalogs/trees/regional-planting-mixes'
import { speciesIdOf, speciesNumberOf } from '../../catalogs/trees/tree-numbers'
import { mixHasSpecies, treeSpeciesOf } from '../../catalogs/trees/tree-species-choice'
import type { Point } from '../../geometry/point'
import { treeFlags, unpackTree } from './placed-tree'
import type { TreeRecord } from './tree-tile-codec'
import { treeLonLat } from './tree-tile-grid'
import {
  type PlacedTileRow,
  type TreeTileRow,
  treeCanvasPosition,
  treesOfRow,
  withTrees,
} from './tree-tile-row'

type Mix = readonly Readonly<MixShare>[]
type TurfTest = (point: Point) => boolean

const tileOf = (row: TreeTileRow) => ({ y: row.tileY, x: row.tileX })
const isRemoved = (tree: TreeRecord) => (tree.flags & treeFlags.REMOVED) !== 0
const isFromMix = (tree: TreeRecord) => (tree.flags & treeFlags.SPECIES_FROM_MIX) !== 0

function drawSpecies(row: TreeTileRow, tree: TreeRecord, onTurf: boolean, mix: Mix) {
  return treeSpeciesOf({ ...unpackTree(tileOf(row), tree), species: null, onTurf }, mix)
}

/**
 * Gives a species to every tree that has none, or whose species came from the mix
 * and is no longer in it. The turf test takes canvas points.
 */
export function stampMixSpecies(
  rows: readonly PlacedTileRow[],
  mix: Mix,
  onTurf: TurfTest | null,
): PlacedTileRow[] {
  return rows.map(row => {
    let changed = false
    const trees = treesOfRow(row).map(tree => {
      const keeps =
        tree.species > 0 && (!isFromMix(tree) || mixHasSpecies(speciesIdOf(tree.species), mix))
      if (keeps || isRemoved(tree)) return tree
      const turf = onTurf?.(treeCanvasPosition(row.affine, tree.xq, tree.yq)) ?? false
      const species = speciesNumberOf(drawSpecies(row, tree, turf, mix))
      if (species === 0 || species === tree.species) return tree
      changed = true
      return { ...tree, species }
    })
    return changed ? withTrees(row, trees) : row
  })
}

/**
 * The species that the mix gives a tree; null for a tree with a species of its own.
 * The turf test takes longitude and latitude.
 */
export function treeSpeciesForId(
  rows: readonly TreeTileRow[],
  id: string,
  mix: Mix,
  onTurf: TurfTest | null,
): string | null {
  const [tileY, tileX, yq, xq] = id.split(':').map(Number)
  const row = rows.find(candidate => candidate.tileY === tileY && candidate.tileX === tileX)
  const tree = row && readableTrees(row).find(({ xq: x, yq: y }) => x === xq && y === yq)
  if (!tree) return null
  if (tree.species > 0) {
    if (!isFromMix(tree)) return null
    const species = speciesIdOf(tree.species)
    if (mixHasSpecies(species, mix)) return species
  }
  const { lon, lat } = treeLonLat(tileOf(row), tree.xq, tree.yq)
  return drawSpecies(row, tree, onTurf?.([lon, lat]) ?? false, mix) ?? null
}

/** The trees that still stand; none when the tile cannot be read. */
function readableTrees(row: TreeTileRow): TreeRecord[] {
  try {
    return treesOfRow(row).filter(tree => !isRemoved(tree))
  } catch {
    return []
  }
}
