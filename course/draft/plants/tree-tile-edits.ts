/** Lays a draft's tree edits onto the tiles that the trees are stored in. */
import { memoizePerRecord } from '../../basics/memoize-per-record'
import type { TurfTest } from '../../catalogs/surfaces/turf-test'
import type { MixShare } from '../../catalogs/trees/regional-planting-mixes'
import { speciesNumberOf } from '../../catalogs/trees/tree-numbers'
import { boxesMeet, isInBox, ringBounds } from '../../geometry/canvas-geometry'
import { metresPerLatDegree, metresPerLonDegree } from '../../geometry/degree-length'
import type { AxisBox, LatLon } from '../../geometry/point'
import {
  type PlacedTree,
  packTree,
  toDecimetres,
  treeFlags,
  treeSources,
} from '../../sources/trees/placed-tree'
import { treeSpeciesForId } from '../../sources/trees/tree-lookups'
import type { TreeRecord } from '../../sources/trees/tree-tile-codec'
import {
  type TreeTileKey,
  treeId,
  treeLonLat,
  treeTileBounds,
  treeTileKey,
  treeTilePosition,
} from '../../sources/trees/tree-tile-grid'
import { type TreeTileRow, treesOfRow, withTrees } from '../../sources/trees/tree-tile-row'
import type { DraftChange, TreeEdit } from '../changes/draft-change'
import { type AddedTree, felledTest, foldTreeEdits, type TreeEditFold } from './fold-tree-edits'

/** Metres by which trees that were seen from above are moved. */
export type CanopyShift = { east: number; north: number }

export const treeEditsOf = (changes: readonly DraftChange[]): TreeEdit[] =>
  changes.flatMap(change => (change.op === 'tree' ? [change.edit] : []))

const canopySource = treeSources.indexOf('canopy')
const tileOf = ({ tileY, tileX }: TreeTileRow): TreeTileKey => ({ y: tileY, x: tileX })

function shifted({ lon, lat }: LatLon, { east, north }: CanopyShift): LatLon {
  return { lon: lon + east / metresPerLonDegree(lat), lat: lat + north / metresPerLatDegree }
}

type Fate = 'gone' | 'stays' | { at: LatLon; isMoved: boolean }

/** What the edits do to each tree of a tile; null where they reach none. */
function treeFates(fold: TreeEditFold, shift: CanopyShift | null) {
  const { removed, moved, species, sized, cleared, removedTraced } = fold
  const ids = [removed, moved, species, sized].flatMap(edits => [...edits.keys()])
  // An id begins with that of its tile.
  const namedTiles = new Set(ids.map(id => id.split(':', 2).join(':')))
  const clearedBoxes = cleared
    .flat()
    .flatMap(polygon => (polygon[0] ? [{ polygon, box: ringBounds(polygon[0]) }] : []))

  return (tile: TreeTileKey): ((tree: TreeRecord) => Fate) | null => {
    const { minLon, minLat, maxLon, maxLat } = treeTileBounds(tile)
    const tileBox: AxisBox = { minX: minLon, minY: minLat, maxX: maxLon, maxY: maxLat }
    const near = clearedBoxes.flatMap(({ polygon, box }) =>
      boxesMeet(box, tileBox) ? [polygon] : [],
    )
    const traced = removedTraced.filter(({ lon, lat }) => isInBox([lon, lat], tileBox))
    const isReached =
      shift || namedTiles.has(treeTileKey(tile)) || near.length > 0 || traced.length > 0
    if (!isReached) return null

    const isFelled = felledTest({ removed, moved, cleared: [near], removedTraced: traced })
    return tree => {
      const id = treeId(tile, tree)
      const at = treeLonLat(tile, tree.xq, tree.yq)
      if (isFelled(id, at, treeSources[tree.source])) return 'gone'
      const place = moved.get(id)
      if (place) return { at: place, isMoved: true }
      const isEdited = (tree.flags & treeFlags.EDITED) !== 0 || species.has(id) || sized.has(id)
      return shift && tree.source === canopySource && !isEdited
        ? { at: shifted(at, shift), isMoved: false }
        : 'stays'
    }
  }
}

const isRemoved = ({ flags }: TreeRecord) => (flags & treeFlags.REMOVED) !== 0
const givenShift = (shift: CanopyShift | null | undefined) =>
  shift && (shift.east !== 0 || shift.north !== 0) ? shift : null

function readTrees(row: TreeTileRow): TreeRecord[] {
  try {
    return treesOfRow(row)
  } catch {
    return []
  }
}

/**
 * Null when there is nothing to lay. Tiles that no edit reaches stay the same rows. `renames`
 * receives for each tree with a new id the one that the draft knows it by.
 */
export function applyTreeEditsToTiles(
  rows: readonly TreeTileRow[],
  changes: readonly DraftChange[],
  canopyShift?: CanopyShift | null,
  renames?: Map<string, string>,
): TreeTileRow[] | null {
  const edits = treeEditsOf(changes)
  const shift = givenShift(canopyShift)
  if (edits.length === 0 && !shift) return null
  const fold = foldTreeEdits(edits)
  const fatesIn = treeFates(fold, shift)

  const tiles = new Map<string, { row: TreeTileRow; trees: TreeRecord[] | null }>(
    rows.map(row => [treeTileKey(tileOf(row)), { row, trees: null }]),
  )
  const treesAt = (tile: TreeTileKey): TreeRecord[] => {
    const key = treeTileKey(tile)
    let entry = tiles.get(key)
    if (!entry) {
      const row = { tileY: tile.y, tileX: tile.x, trees: new Uint8Array(), osmIds: [] }
      tiles.set(key, (entry = { row, trees: [] }))
    }
    return (entry.trees ??= readTrees(entry.row))
  }

  const read = rows.flatMap(row => {
    const tile = tileOf(row)
    const fateOf = fatesIn(tile)
    return fateOf ? [{ tile, fateOf, trees: treesAt(tile) }] : []
  })
  for (const { tile } of read) tiles.get(treeTileKey(tile))!.trees = []
  const place = (record: TreeRecord, at: LatLon, knownAs: string) => {
    const { tile, xq, yq } = treeTilePosition(at.lon, at.lat)
    treesAt(tile).push({ ...record, xq, yq })
    const id = treeId(tile, { xq, yq })
    if (id !== knownAs) renames?.set(id, knownAs)
  }
  for (const { tile, fateOf, trees } of read) {
    for (const tree of trees) {
      const fate = isRemoved(tree) ? 'stays' : fateOf(tree)
      if (fate === 'gone') continue
      const id = treeId(tile, tree)
      const edited = isRemoved(tree) ? tree : withLookEdits(tree, id, fold)
      if (fate === 'stays') treesAt(tile).push(edited)
      else {
        const flags = fate.isMoved ? edited.flags | treeFlags.EDITED : edited.flags
        place({ ...edited, flags }, fate.at, id)
      }
    }
  }
  for (const [key, tree] of fold.added) place(addedRecord(tree), tree, key)
  return [...tiles.values()].map(({ row, trees }) => (trees ? withTrees(row, trees) : row))
}

function withLookEdits(tree: TreeRecord, id: string, fold: TreeEditFold): TreeRecord {
  const edited = { ...tree }
  if (fold.species.has(id)) {
    edited.species = speciesNumberOf(fold.species.get(id))
    edited.flags = (edited.flags | treeFlags.EDITED) & ~treeFlags.SPECIES_FROM_MIX
    if (fold.speciesFromMix.has(id) && edited.species > 0) {
      edited.flags |= treeFlags.SPECIES_FROM_MIX
    }
  }
  const size = fold.sized.get(id)
  if (size) {
    edited.heightDm = toDecimetres(size.heightM)
    if (size.crownM !== null) edited.crownDm = toDecimetres(size.crownM)
    edited.flags |= treeFlags.EDITED
  }
  return edited
}

const plainTree: Omit<PlacedTree, keyof AddedTree> = {
  leafType: null,
  leafCycle: null,
  taxon: null,
  source: 'player',
  edited: true,
  removed: false,
  sizeFromCanopy: false,
  broadleafForm: false,
  osm: null,
}

function addedRecord(tree: AddedTree): TreeRecord {
  // A draft may name a species that this program does not know.
  const species = speciesNumberOf(tree.species) > 0 ? tree.species : null
  const { packed } = packTree({ ...plainTree, ...tree, species })
  const flags = species && tree.fromMix ? packed.flags | treeFlags.SPECIES_FROM_MIX : packed.flags
  return { ...packed, flags }
}

const storedCount = memoizePerRecord(
  (row: TreeTileRow) => readTrees(row).filter(tree => !isRemoved(tree)).length,
)

/** How many trees stand as the draft has them. */
export function treeCountAfterEdits(
  rows: readonly TreeTileRow[],
  changes: readonly DraftChange[],
): number {
  const fold = foldTreeEdits(treeEditsOf(changes))
  const fatesIn = treeFates(fold, null)
  let count = fold.added.size
  for (const row of rows) {
    const fateOf = fatesIn(tileOf(row))
    count += fateOf
      ? readTrees(row).filter(tree => !isRemoved(tree) && fateOf(tree) !== 'gone').length
      : storedCount(row)
  }
  return count
}

/** Finds trees by their place or id as the draft has them. */
export function treeLookupAfterEdits(
  rows: readonly TreeTileRow[],
  changes: readonly DraftChange[],
  canopyShift?: CanopyShift | null,
  reach = 1.5,
) {
  const shift = givenShift(canopyShift)
  const fold = foldTreeEdits(treeEditsOf(changes))
  const fatesIn = treeFates(fold, shift)
  const trees = new Map<string, LatLon>()
  for (const row of rows) {
    const tile = tileOf(row)
    const fateOf = fatesIn(tile)
    for (const tree of readTrees(row)) {
      if (isRemoved(tree)) continue
      const fate = fateOf?.(tree) ?? 'stays'
      if (fate === 'gone') continue
      const at = fate === 'stays' ? treeLonLat(tile, tree.xq, tree.yq) : fate.at
      trees.set(treeId(tile, tree), at)
    }
  }
  for (const [key, { lon, lat }] of fold.added) trees.set(key, { lon, lat })

  return {
    has: (id: string) => trees.has(id),
    at: (lon: number, lat: number) => nearestOf(trees, { lon, lat }, reach),
  }
}

/** Tells what the course's mix gives a tree as the draft has it; null for a tree with a type of its own. */
export function mixSpeciesAfterEdits(
  rows: readonly TreeTileRow[],
  changes: readonly DraftChange[],
  canopyShift: CanopyShift | null,
  mix: readonly Readonly<MixShare>[],
  onTurf: TurfTest | null,
): (id: string) => string | null {
  const names = new Map<string, string>()
  const edited = applyTreeEditsToTiles(rows, changes, canopyShift, names) ?? rows
  const namesNow = new Map([...names].map(([name, knownAs]) => [knownAs, name]))
  return id => treeSpeciesForId(edited, namesNow.get(id) ?? id, mix, onTurf)
}

/** Of equally near ones the last. */
export function nearestOf<Key>(
  places: Iterable<readonly [Key, LatLon]>,
  { lon, lat }: LatLon,
  reach: number,
): Key | null {
  const lonScale = metresPerLonDegree(lat)
  let nearest: Key | null = null
  let least = reach
  for (const [key, place] of places) {
    const north = (place.lat - lat) * metresPerLatDegree
    if (Math.abs(north) > least) continue
    const distance = Math.hypot((place.lon - lon) * lonScale, north)
    if (distance > least) continue
    nearest = key
    least = distance
  }
  return nearest
}
