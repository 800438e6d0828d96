import { createHash } from 'node:crypto'
import { readdir, readFile, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomically } from '../files/atomic-write'
import { sweepOldFiles } from '../files/sweep-old-files'
import { sweepUnfinishedWrites } from '../files/sweep-unfinished-writes'
import type { TileReader } from './pack-range-reader'

/** Keeps tiles in files named by their content, so that each is fetched once. */
export function createPackTileDiskCache(read: TileReader, folder: string): TileReader {
  const storing = new Set<string>()
  return async tile => {
    const path = join(folder, tile.hash.slice(0, 2), tile.hash)
    const stored = await readFile(path).catch(() => undefined)
    // A computer that went off may have left half a file.
    if (stored?.length === tile.length) {
      const now = new Date()
      utimes(path, now, now).catch(() => {})
      return stored
    }
    const bytes = await read(tile)
    if (createHash('sha256').update(bytes).digest('hex') !== tile.hash) {
      console.warn(
        `[pack-tile] ${tile.hash}: the bytes read are not the tile named; drawn, not cached`,
      )
    } else if (!storing.has(tile.hash)) {
      // Two writers of one temporary name could leave half a tile behind.
      storing.add(tile.hash)
      writeFileAtomically(path, bytes, `${path}.${process.pid}.tmp`)
        .catch(() => {})
        .finally(() => storing.delete(tile.hash))
    }
    return bytes
  }
}

export const packTileMaxAge = 60 * 24 * 3_600_000

/** Removes the tiles neither written nor read for the maximum age. */
export async function sweepPackTileCache(folder: string): Promise<number> {
  let removed = 0
  for (const name of await readdir(folder).catch(() => [])) {
    await sweepUnfinishedWrites(join(folder, name))
    removed += await sweepOldFiles(join(folder, name), packTileMaxAge)
  }
  return removed
}
