/** The server hands out tree tiles in blocks of eight by eight. */
import { worldFraction } from '../terrain/terrain-grid'
import type { LonLatBox } from '../trace/source-provider'
import { treeTileColumns, treeTilePosition } from './tree-tile-grid'

export type TreeBlockKey = { by: number; bx: number }

const tilesPerBlock = 8

/**
 * Blocks come in the order first met, south to north; the map keeps one entry for the many tiles
 * that share a block.
 */
export function tileBlocksFor({ minLon, minLat, maxLon, maxLat }: LonLatBox): TreeBlockKey[] {
  const blocks = new Map<string, TreeBlockKey>()
  const rowAt = (lat: number) => treeTilePosition(minLon, lat).tile.y
  for (let row = rowAt(minLat); row <= rowAt(maxLat); row++) {
    const columns = treeTileColumns(row)
    // A fraction of 1 would land one column past the end, hence the minimum.
    const columnAt = (lon: number) =>
      Math.min(columns - 1, Math.floor(worldFraction(lon) * columns))
    const first = columnAt(minLon)
    const last = columnAt(maxLon)
    // The remainder carries a box across the date line: with 100 columns, first 98 and last 1 give
    // 4 columns: 98, 99, 0, 1.
    const count = ((last - first + columns) % columns) + 1
    for (let step = 0; step < count; step++) {
      const column = (first + step) % columns
      const block = { by: Math.floor(row / tilesPerBlock), bx: Math.floor(column / tilesPerBlock) }
      blocks.set(`${block.by}:${block.bx}`, block)
    }
  }
  return [...blocks.values()]
}
