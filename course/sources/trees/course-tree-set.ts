/**
 * Where a course's trees stand. Its tiles are taken as they are, unless the course
 * owns its trees: then the trees traced from its sources replace those of the
 * tiles over the canvas.
 */
import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import { canvasBox, isInBox } from '../../geometry/canvas-geometry'
import { makeCanvasProjector } from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import type { Point } from '../../geometry/point'
import { datumConverter } from '../trace/canvas-datum'
import { type PlacedTree, packTree, treeFlags, unpackTree } from './placed-tree'
import { type TreeSources, tracedTreesOf } from './traced-trees'
import { suppressTracedTrees } from './tree-matching'
import type { TreeRecord } from './tree-tile-codec'
import { treeTileKey } from './tree-tile-grid'
import {
  filterTrees,
  type PlacedTileRow,
  type TreeTileRow,
  treeCanvasPosition,
  treesOfRow,
  withTrees,
  withTreeTileAffines,
} from './tree-tile-row'

/** The course's frame, as far as its trees need it. */
export type TreeCanvas = Pick<Frame, 'center' | 'canvasSize' | 'outputCrs'> &
  Partial<Pick<Frame, 'outerCanvasSize' | 'osmShiftMeters'>>

export interface CourseTreeSources extends TreeSources {
  /** A ready set, used as it is. */
  treeSet?: TreeSetResult | null
  treeTiles?: PlacedTileRow[] | null
  groundSettings?: GroundSetting[] | null
}

export interface TreeSetResult {
  tiles: PlacedTileRow[]
  /** The trees that stand, on the canvas. */
  points: { point: Point; heightM: number | null; crownM: number | null }[]
  /** How many traced trees were merged into the tiles. */
  traced: number
  tracedTrees: PlacedTree[]
}

const treeSets = new WeakMap<CourseTreeSources, TreeSetResult>()

/** Made once for each sources object and kept as long as that lives. */
export function buildTreeSet(canvas: TreeCanvas, sources: CourseTreeSources): TreeSetResult {
  const known = sources.treeSet ?? treeSets.get(sources)
  if (known) return known

  const given = sources.treeTiles ?? []
  const { kept, traced } = ownsTrees(sources)
    ? replaceTrees(canvas, sources, given)
    : { kept: given, traced: [] }
  const tiles = mergeTreesIntoTiles(kept, traced, canvas)
  const points = tiles.flatMap(tile =>
    treesOfRow(tile)
      .filter(tree => !(tree.flags & treeFlags.REMOVED))
      .map(({ xq, yq, heightDm, crownDm }) => ({
        point: treeCanvasPosition(tile.affine, xq, yq),
        heightM: heightDm / 10 || null,
        crownM: crownDm / 10 || null,
      })),
  )
  const treeSet = { tiles, points, traced: traced.length, tracedTrees: traced }
  treeSets.set(sources, treeSet)
  return treeSet
}

function ownsTrees({ groundSettings }: CourseTreeSources): boolean {
  return (groundSettings ?? []).some(
    ({ key, value, shape }) => key === 'trees.stored' && !shape && value === true,
  )
}

function replaceTrees(canvas: TreeCanvas, sources: CourseTreeSources, given: PlacedTileRow[]) {
  const { canvasSize, outerCanvasSize = canvasSize } = canvas
  const box = canvasBox(canvasSize, outerCanvasSize)
  const kept = given.flatMap(tile => {
    const outside = filterTrees(
      tile,
      ({ xq, yq }) => !isInBox(treeCanvasPosition(tile.affine, xq, yq), box),
    )
    return outside ? [outside] : []
  })

  const { toCanvas, toLonLat } = datumConverter(canvas, 'source')
  const candidates = tracedTreesOf(sources, toLonLat).filter(({ lon, lat }) =>
    isInBox(toCanvas([lon, lat]), box),
  )
  const edited = kept.flatMap(tile =>
    treesOfRow(tile)
      .filter(tree => tree.flags & treeFlags.EDITED)
      .map(tree => unpackTree({ y: tile.tileY, x: tile.tileX }, tree)),
  )
  return { kept, traced: suppressTracedTrees(candidates, edited).trees.slice(edited.length) }
}

/** The tiles with the trees added, by row and column; without trees in their given order. */
export function mergeTreesIntoTiles(
  tiles: readonly PlacedTileRow[],
  trees: readonly PlacedTree[],
  canvas: TreeCanvas,
): PlacedTileRow[] {
  if (trees.length === 0) return [...tiles]
  const added = new Map<string, { tile: { y: number; x: number }; records: TreeRecord[] }>()
  for (const tree of trees) {
    const { tile, packed } = packTree(tree)
    const key = treeTileKey(tile)
    const records = added.get(key)?.records
    if (records) records.push(packed)
    else added.set(key, { tile, records: [packed] })
  }
  const merged = tiles.map(row => {
    const key = treeTileKey({ y: row.tileY, x: row.tileX })
    const records = added.get(key)?.records
    added.delete(key)
    return records ? withTrees(row, [...treesOfRow(row), ...records]) : row
  })
  const emptyTile = { trees: new Uint8Array(), osmIds: [] }
  const fresh = [...added.values()].map(
    ({ tile, records }): TreeTileRow =>
      withTrees({ ...emptyTile, tileY: tile.y, tileX: tile.x }, records),
  )
  const project = makeCanvasProjector(canvas, canvas.canvasSize, canvas.osmShiftMeters)
  return [...merged, ...withTreeTileAffines(fresh, project)].sort(
    (a, b) => a.tileY - b.tileY || a.tileX - b.tileX,
  )
}
