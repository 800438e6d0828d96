import { zlibSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { inflateTile } from './inflate-tile'
import {
  encodeTerrainTile,
  readTerrainTile,
  sampleTerrainTile,
  terrainTileRange,
} from './terrain-tile'

const key = { level: 1, y: -30, x: 4 }
const side = 257
const compress = async (payload: Uint8Array) => zlibSync(payload, { level: 9 })
const encode = (heights: Float32Array) => encodeTerrainTile({ key, heights }, compress)
const flat = (metres = 12.34) => new Float32Array(side * side).fill(metres)
const payloadLength = (bytes: Uint8Array) => new DataView(bytes.buffer).getUint32(28, true)

describe('a tile reads back what was written', () => {
  test('to the centimetre, below sea level, with gaps left empty', async () => {
    const heights = flat().map((_, i) => Math.sin(i / 900) * 40 - 15 + (i % side) / 50)
    heights[0] = heights[300] = heights[side * side - 1] = Number.NaN
    const { bytes, emptySamples } = await encode(heights)
    const tile = readTerrainTile(bytes, inflateTile)

    expect(tile.key).toEqual(key)
    expect(emptySamples).toBe(3)
    expect(payloadLength(bytes)).toBe(140355)
    const wrong = heights.findIndex((height, i) =>
      Number.isNaN(height)
        ? !Number.isNaN(tile.heights[i])
        : tile.heights[i] !== Math.fround(Math.round(height * 100) / 100),
    )
    expect(wrong).toBe(-1)
  })

  test('across a cliff too high for two-byte steps', async () => {
    const heights = flat(0)
    heights[5] = 900
    const { bytes, highestCm } = await encode(heights)
    expect(highestCm).toBe(90000)
    expect(payloadLength(bytes)).toBe(264196)
    expect(readTerrainTile(bytes, inflateTile).heights.subarray(4, 7)).toEqual(
      new Float32Array([0, 900, 0]),
    )
  })

  test('when it holds no height at all', async () => {
    const { bytes, lowestCm } = await encode(flat(Number.NaN))
    expect(lowestCm).toBeNull()
    expect(terrainTileRange(bytes, inflateTile)).toBeNull()
  })
})

test('the bytes follow the format', async () => {
  const heights = flat(0.99)
  heights[0] = 1
  heights[1] = 1.02
  const { bytes } = await encode(heights)
  expect([...bytes.subarray(0, 32)]).toEqual([
    ...[0x54, 0x47, 0x54, 0x54, 1, 1, 0, 1],
    ...[0xe2, 0xff, 0xff, 0xff, 4, 0, 0, 0],
    ...[99, 0, 0, 0, 2, 0, 0, 0],
    ...[102, 0, 0, 0, 0x02, 0x04, 0x02, 0],
  ])
  const payload = inflateTile.decompress(bytes.subarray(32), 132098)
  const deltas = new DataView(payload.buffer, payload.byteOffset)
  expect([0, 1, 2, side, side + 1].map(i => deltas.getInt16(2 * i, true))).toEqual([
    1, 2, -3, -1, -2,
  ])
})

test('a damaged tile is refused with the reason', async () => {
  const { bytes } = await encode(flat())
  const changed = (offset: number, value: number) => {
    const copy = bytes.slice()
    copy[offset] = value
    return () => readTerrainTile(copy, inflateTile)
  }
  expect(() => readTerrainTile(bytes.subarray(0, 31), inflateTile)).toThrow(
    'a terrain tile is at least its 32-byte header',
  )
  expect(changed(0, 0)).toThrow('not a terrain tile (no TGTT)')
  expect(changed(4, 2)).toThrow('terrain tile format 2 is not 1')
  expect(changed(6, 128)).toThrow('a terrain tile of 384 cells')
  expect(changed(28, 1)).toThrow("a terrain tile's payload is 132098 bytes, not 132097")
  // A length of 4 GB must not be believed, nor four-byte steps read past the end.
  expect(changed(31, 255)).toThrow("a terrain tile's payload is 132098 bytes, not")
  expect(changed(20, 4)).toThrow('too short')
  expect(changed(bytes.length - 1, 0)).toThrow("a terrain tile's payload is damaged")
  await expect(encode(new Float32Array(66048))).rejects.toThrow(
    'a terrain tile holds 66049 heights, not 66048',
  )
})

test('heights are read north up, between samples, and never out of a gap', () => {
  const cell = 1 / 600 / 256
  const lat = -29 / 600
  const heights = flat(0)
  heights.fill(10, 0, side)
  heights[side * 2] = Number.NaN
  const tile = { key: { level: 1, y: -30, x: 0 }, heights }
  expect(sampleTerrainTile(tile, -180, lat)).toBeCloseTo(10)
  expect(sampleTerrainTile(tile, -180, lat - 0.25 * cell)).toBeCloseTo(7.5)
  expect(sampleTerrainTile(tile, -180, lat - 1.4 * cell)).toBeCloseTo(0)
  expect(sampleTerrainTile(tile, -180, lat - 2 * cell)).toBeNaN()
})
