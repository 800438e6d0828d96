import { isPlainObject } from '../../catalogs/json-value'
import type { TreeTileRow } from '../trees/tree-tile-row'
import { readableGolfShapes, readableParkingTiers, readableRocks } from './readable-rows'
import type { SourceProvider } from './source-provider'
import type { CourseRows, TreeTileText } from './trace-input'

/** Gives a trace the rows that were fetched for a course; they are all it is drawn from. */
export function rowSourceProvider(rows: CourseRows): SourceProvider {
  return {
    getOsmContext: async () => ({ syncedAt: rows.revision, layers: rows.map }),
    getGolfShapes: async () => (rows.golf ? readableGolfShapes(rows.golf) : null),
    getParkingTiers: async () => readableParkingTiers(rows.parkingTiers),
    getTreeStores: async () => rows.treeStores,
    getRocks: async () => readableRocks(rows.rocks),
    getTreeTiles: async () =>
      Array.isArray(rows.treeTiles) ? rows.treeTiles.filter(isPlainObject).flatMap(treeTile) : [],
    fetchBinary: async url => {
      throw new Error(`The rows are all a course is drawn from: nothing to download (${url})`)
    },
  }
}

/** Nothing for a tile whose bytes cannot be read. */
export function treeTile({ tileY, tileX, trees, osmIds, taxa }: TreeTileText): TreeTileRow[] {
  if (!Number.isSafeInteger(tileY) || !Number.isSafeInteger(tileX)) return []
  try {
    return [{ tileY, tileX, trees: bytesOfBase64(trees), osmIds, taxa }]
  } catch {
    // Like a tile whose bytes cannot be read, it is left out alone.
    return []
  }
}

function bytesOfBase64(text: string): Uint8Array {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}
