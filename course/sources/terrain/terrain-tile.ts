/**
 * The terrain tile file: 257 x 257 heights in whole centimetres, each written as its
 * difference from what its neighbours predict, then compressed. Readers and the writer
 * share this file, so that they cannot drift apart. Numbers are little-endian.
 */
import { memoizePerRecord } from '../../basics/memoize-per-record'
import {
  type TerrainTileKey,
  terrainCells,
  terrainColumnCount,
  terrainRowsPerDegree,
  terrainSamples,
  worldFraction,
} from './terrain-grid'

export interface TerrainTile {
  key: TerrainTileKey
  /** Metres, row after row from the north edge; NaN where nothing was measured. */
  heights: Float32Array
}

export interface EncodedTerrainTile {
  key: TerrainTileKey
  bytes: Uint8Array
}

export interface HeightRange {
  min: number
  max: number
}

export interface TerrainTileCodec {
  /** Inflates a zlib stream that should hold `length` bytes. */
  decompress: (bytes: Uint8Array, length: number) => Uint8Array
}

const headerLength = 32
const magic = [0x54, 0x47, 0x54, 0x54]
const format = 1
const sampleCount = terrainSamples * terrainSamples
const maskLength = Math.ceil(sampleCount / 8)
const hasMask = 1

/** The longest payload there is: a mask and four bytes per sample. */
export const largestTerrainPayload = maskLength + 4 * sampleCount

/** The value that the left, upper and upper left neighbours predict for a sample. */
function predicted(values: Int32Array, index: number): number {
  const column = index % terrainSamples
  if (index < terrainSamples) return column === 0 ? 0 : values[index - 1]!
  const above = values[index - terrainSamples]!
  if (column === 0) return above
  return (values[index - 1]! + above - values[index - terrainSamples - 1]!) | 0
}

function headerOf(bytes: Uint8Array): DataView {
  if (bytes.length < headerLength) {
    throw new Error('a terrain tile is at least its 32-byte header')
  }
  if (magic.some((byte, index) => bytes[index] !== byte)) {
    throw new Error('not a terrain tile (no TGTT)')
  }
  const header = new DataView(bytes.buffer, bytes.byteOffset, headerLength)
  if (header.getUint8(4) !== format) {
    throw new Error(`terrain tile format ${header.getUint8(4)} is not 1`)
  }
  const cells = header.getUint16(6, true)
  if (cells !== terrainCells) throw new Error(`a terrain tile of ${cells} cells`)
  return header
}

const keyIn = (header: DataView): TerrainTileKey => ({
  level: header.getUint8(5),
  y: header.getInt32(8, true),
  x: header.getInt32(12, true),
})

/** What a tile tells without being unpacked. */
export function readTerrainTileHeader(bytes: Uint8Array) {
  const header = headerOf(bytes)
  return { key: keyIn(header), hasGaps: (header.getUint8(21) & hasMask) !== 0 }
}

export function readTerrainTile(bytes: Uint8Array, codec: TerrainTileCodec): TerrainTile {
  const header = headerOf(bytes)
  const length = header.getUint32(28, true)
  const payload = codec.decompress(bytes.subarray(headerLength), length)
  if (payload.length !== length) {
    throw new Error(`a terrain tile's payload is ${payload.length} bytes, not ${length}`)
  }
  const base = header.getInt32(16, true)
  const width = header.getUint8(20) === 2 ? 2 : 4
  const masked = (header.getUint8(21) & hasMask) !== 0
  const start = masked ? maskLength : 0
  if (length < start + sampleCount * width) {
    throw new Error(`a terrain tile's payload of ${length} bytes is too short for its heights`)
  }

  const deltas = new DataView(payload.buffer, payload.byteOffset + start, sampleCount * width)
  const values = new Int32Array(sampleCount)
  const heights = new Float32Array(sampleCount)
  for (let index = 0; index < sampleCount; index++) {
    const delta = width === 2 ? deltas.getInt16(index * 2, true) : deltas.getInt32(index * 4, true)
    values[index] = predicted(values, index) + delta
    const empty = masked && ((payload[index >> 3]! >> (index & 7)) & 1) === 1
    heights[index] = empty ? Number.NaN : (values[index]! + base) / 100
  }
  return { key: keyIn(header), heights }
}

export interface WrittenTerrainTile {
  bytes: Uint8Array
  /** Whole centimetres; null when no sample holds a height. */
  lowestCm: number | null
  highestCm: number | null
  emptySamples: number
}

/** `compress` makes a zlib stream at level 9. */
export async function encodeTerrainTile(
  { key, heights }: TerrainTile,
  compress: (payload: Uint8Array) => Promise<Uint8Array>,
): Promise<WrittenTerrainTile> {
  if (heights.length !== sampleCount) {
    throw new Error(`a terrain tile holds ${sampleCount} heights, not ${heights.length}`)
  }
  let lowest = Number.POSITIVE_INFINITY
  let highest = Number.NEGATIVE_INFINITY
  let emptySamples = 0
  for (const height of heights) {
    if (!Number.isFinite(height)) {
      emptySamples++
      continue
    }
    const centimetres = Math.round(height * 100)
    if (centimetres < lowest) lowest = centimetres
    if (centimetres > highest) highest = centimetres
  }
  const isEmpty = emptySamples === sampleCount
  const base = isEmpty ? 0 : lowest

  const mask = new Uint8Array(emptySamples > 0 ? maskLength : 0)
  const values = new Int32Array(sampleCount)
  const deltas = new Int32Array(sampleCount)
  let width = 2
  for (let index = 0; index < sampleCount; index++) {
    const expected = predicted(values, index)
    const height = heights[index]!
    if (Number.isFinite(height)) {
      values[index] = Math.round(height * 100) - base
    } else {
      values[index] = expected
      mask[index >> 3]! |= 1 << (index & 7)
    }
    const delta = (values[index]! - expected) | 0
    deltas[index] = delta
    if (delta < -32768 || delta > 32767) width = 4
  }

  const payload = new Uint8Array(mask.length + sampleCount * width)
  payload.set(mask)
  const written = new DataView(payload.buffer, mask.length)
  for (let index = 0; index < sampleCount; index++) {
    if (width === 2) written.setInt16(index * 2, deltas[index]!, true)
    else written.setInt32(index * 4, deltas[index]!, true)
  }

  const compressed = await compress(payload)
  const bytes = new Uint8Array(headerLength + compressed.length)
  bytes.set(magic)
  const header = new DataView(bytes.buffer)
  header.setUint8(4, format)
  header.setUint8(5, key.level)
  header.setUint16(6, terrainCells, true)
  header.setInt32(8, key.y, true)
  header.setInt32(12, key.x, true)
  header.setInt32(16, base, true)
  header.setUint8(20, width)
  header.setUint8(21, emptySamples > 0 ? hasMask : 0)
  header.setInt32(24, isEmpty ? 0 : highest, true)
  header.setUint32(28, payload.length, true)
  bytes.set(compressed, headerLength)
  return {
    bytes,
    lowestCm: isEmpty ? null : lowest,
    highestCm: isEmpty ? null : highest,
    emptySamples,
  }
}

export function rangeOfHeights(heights: Float32Array): HeightRange | null {
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (const height of heights) {
    if (!Number.isFinite(height)) continue
    if (height < min) min = height
    if (height > max) max = height
  }
  return min <= max ? { min, max } : null
}

export const terrainTileRange = memoizePerRecord((bytes: Uint8Array, codec: TerrainTileCodec) =>
  rangeOfHeights(readTerrainTile(bytes, codec).heights),
)

/** The height at a place of the tile, or NaN where the tile holds none. */
export function sampleTerrainTile({ key, heights }: TerrainTile, lon: number, lat: number): number {
  const eastward = worldFraction(lon) * terrainColumnCount(key.level, key.y) - key.x
  const northward = lat * terrainRowsPerDegree(key.level) - key.y
  return sampleTerrainGrid(heights, eastward, northward)
}

/**
 * Interpolates between the four samples around a place; `eastward` and `northward` run
 * from 0 to 1 across the tile. The nearest sample decides whether there is a height at
 * all; other empty ones are left out.
 */
export function sampleTerrainGrid(
  heights: Float32Array,
  eastward: number,
  northward: number,
): number {
  const column = Math.min(1, Math.max(0, eastward)) * terrainCells
  // Row 0 is the tile's north edge, as the terrain build cuts its rasters.
  const row = (1 - Math.min(1, Math.max(0, northward))) * terrainCells

  const nearest = heights[Math.round(row) * terrainSamples + Math.round(column)]!
  if (!Number.isFinite(nearest)) return Number.NaN
  const left = Math.min(terrainCells - 1, Math.floor(column))
  const top = Math.min(terrainCells - 1, Math.floor(row))
  const right = column - left
  const down = row - top
  const corner = top * terrainSamples + left
  const northWest = heights[corner]!
  const northEast = heights[corner + 1]!
  const southWest = heights[corner + terrainSamples]!
  const southEast = heights[corner + terrainSamples + 1]!
  const height =
    (northWest * (1 - right) + northEast * right) * (1 - down) +
    (southWest * (1 - right) + southEast * right) * down
  if (Number.isFinite(height)) return height

  let sum = 0
  let weights = 0
  const add = (sample: number, weight: number) => {
    if (!Number.isFinite(sample)) return
    sum += sample * weight
    weights += weight
  }
  add(northWest, (1 - right) * (1 - down))
  add(northEast, right * (1 - down))
  add(southWest, (1 - right) * down)
  add(southEast, right * down)
  return sum / weights
}
