import { unzlibSync } from 'fflate'
import { largestTerrainPayload, type TerrainTileCodec } from './terrain-tile'

/**
 * Inflates terrain tiles in pages, workers and the host. The length comes from the file,
 * so the room for the result is limited; one spare byte shows a payload that is too long.
 */
export const inflateTile: TerrainTileCodec = {
  decompress: (bytes, length) =>
    unzlibSync(bytes, { out: new Uint8Array(Math.min(length, largestTerrainPayload) + 1) }),
}
