/** Tiles travel to the server many at a time, each behind its length. */
import { readFile } from 'node:fs/promises'
import type { StoredTile } from './cut-tiles'

const lengthBytes = 4
const largestBatch = 8 * 1024 * 1024

/** Fills one batch after another; a tile that is too big for any travels alone. */
export function packTileBatches<T extends { size: number }>(tiles: readonly T[]): T[][] {
  const batches: T[][] = []
  let room = 0
  for (const tile of tiles) {
    const needed = lengthBytes + tile.size
    if (needed > room || batches.length === 0) {
      batches.push([])
      room = largestBatch
    }
    batches.at(-1)!.push(tile)
    room -= needed
  }
  return batches
}

export async function readTileBatch(tiles: readonly StoredTile[]) {
  const size = tiles.reduce((sum, tile) => sum + lengthBytes + tile.size, 0)
  const bytes = new Uint8Array(size)
  const lengths = new DataView(bytes.buffer)
  let offset = 0
  for (const tile of tiles) {
    lengths.setUint32(offset, tile.size, true)
    bytes.set(await readFile(tile.path), offset + lengthBytes)
    offset += lengthBytes + tile.size
  }
  return bytes
}
