/** The server hands out tree tiles in blocks of eight by eight. */
import type { LonLatBox } from '../trace/source-provider'
import { treeTileColumns, treeTilePosition } from './tree-tile-grid'

export type TreeBlockKey = { by: number; bx: number }

const tilesPerBlock = 8

export function tileBlocksFor({ minLon, minLat, maxLon, maxLat }: LonLatBox): TreeBlockKey[] {
  const blocks = new Map<string, TreeBlockKey>()
  const rowAt = (lat: number) => treeTilePosition(minLon, lat).tile.y
  // A box that seems to span the world lies across the 180th meridian.
  const [west, east] = maxLon - minLon > 180 ? [maxLon, minLon] : [minLon, maxLon]
  for (let row = rowAt(minLat); row <= rowAt(maxLat); row++) {
    const columns = treeTileColumns(row)
    const columnAt = (lon: number) =>
      Math.min(columns - 1, Math.floor((((lon + 180) / 360) % 1) * columns))
    const first = columnAt(west)
    const last = columnAt(east)
    const count = ((last - first + columns) % columns) + 1
    for (let step = 0; step < count; step++) {
      const column = (first + step) % columns
      const block = { by: Math.floor(row / tilesPerBlock), bx: Math.floor(column / tilesPerBlock) }
      blocks.set(`${block.by}:${block.bx}`, block)
    }
  }
  return [...blocks.values()]
}
