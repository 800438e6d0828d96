import { unzlibSync } from 'fflate'
import { largestTerrainPayload, type TerrainTileCodec } from './terrain-tile'

/**
 * Inflates terrain tiles in pages, workers and the host. The length comes from the file,
 * so the room for the result is limited; one spare byte shows a payload that is too long.
 */
export const inflateTile: TerrainTileCodec = {
  decompress: (bytes, length) => {
    const payload = unzlibSync(bytes, {
      out: new Uint8Array(Math.min(length, largestTerrainPayload) + 1),
    })
    // The library leaves the stream's checksum unread, and damaged ground looks like any other.
    if (payload.length === length && adler32(payload) !== checksumOf(bytes)) {
      throw new Error("a terrain tile's payload is damaged")
    }
    return payload
  },
}

/** The last four bytes of a zlib stream. */
function checksumOf(stream: Uint8Array): number {
  return new DataView(stream.buffer, stream.byteOffset, stream.length).getUint32(stream.length - 4)
}

function adler32(bytes: Uint8Array): number {
  let low = 1
  let high = 0
  for (let index = 0; index < bytes.length; ) {
    // So many can be added before a sum outgrows 32 bits.
    const end = Math.min(bytes.length, index + 5552)
    while (index < end) {
      low += bytes[index++]!
      high += low
    }
    low %= 65521
    high %= 65521
  }
  return high * 65536 + low
}
