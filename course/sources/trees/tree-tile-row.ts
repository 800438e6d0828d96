/** Tree tiles as they are stored and handed around, and their place on the canvas. */

import { isInBox } from '../../geometry/canvas-geometry'
import type { AxisBox, Point, Projector } from '../../geometry/point'
import { type TileAffine, tileAffine } from '../terrain/terrain-grid'
import { decodeTreeTile, encodeTreeTile, type TreeRecord } from './tree-tile-codec'
import { stepFraction, terrainKeyOf } from './tree-tile-grid'

export interface TreeTileRow {
  tileY: number
  tileX: number
  trees: Uint8Array
  /** One decimal text per OpenStreetMap tree, in stored order. */
  osmIds: string[]
  taxa?: (string | null)[] | null
  affine?: TileAffine
}

export type PlacedTileRow = TreeTileRow & { affine: TileAffine }

export function treesOfRow(row: TreeTileRow): TreeRecord[] {
  return decodeTreeTile(row.trees, row.osmIds, row.taxa)
}

/** The same tile with other trees. */
export function withTrees<Row extends TreeTileRow>(row: Row, trees: readonly TreeRecord[]): Row {
  const { bytes, osmIds, osmTaxa } = encodeTreeTile(trees)
  return { ...row, trees: bytes, osmIds: osmIds.map(String), taxa: osmTaxa }
}

/** The row with the trees that pass: itself when all do, nothing when none does. */
export function filterTrees<Row extends TreeTileRow>(
  row: Row,
  test: (tree: TreeRecord) => boolean,
): Row | undefined {
  const trees = treesOfRow(row)
  const kept = trees.filter(test)
  if (kept.length === 0) return undefined
  return kept.length === trees.length ? row : withTrees(row, kept)
}

/** Inside a tile the projection is taken as linear. */
export function withTreeTileAffines(
  rows: readonly TreeTileRow[],
  project: Projector,
): PlacedTileRow[] {
  return rows.map(row => ({
    ...row,
    affine: tileAffine(terrainKeyOf({ y: row.tileY, x: row.tileX }), project),
  }))
}

export function treeCanvasPosition(affine: Readonly<TileAffine>, xq: number, yq: number): Point {
  const [x0, y0, ex, ey, nx, ny] = affine
  const east = stepFraction(xq)
  const north = stepFraction(yq)
  return [x0 + east * ex + north * nx, y0 + east * ey + north * ny]
}

/** Only the trees inside the box. A row that cannot be read is left out. */
export function cropTreeTiles(rows: readonly PlacedTileRow[], box: AxisBox): PlacedTileRow[] {
  return rows.flatMap(row => {
    try {
      const inside = filterTrees(row, ({ xq, yq }) =>
        isInBox(treeCanvasPosition(row.affine, xq, yq), box),
      )
      return inside ? [inside] : []
    } catch {
      return []
    }
  })
}
