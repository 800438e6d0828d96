import { zlibSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { makeCanvasHeightmap } from './canvas-heightmap'
import { groundHeightmap } from './ground-heightmap'
import { encodeHeightmap16, readRawHeightmap } from './heightmap16'
import { inflateTile } from './inflate-tile'
import { terrainTileBounds, terrainTileKeyAt, terrainTileName } from './terrain-grid'
import { encodeTerrainTile, type TerrainTile } from './terrain-tile'
import { TerrainTileSet } from './terrain-tile-set'

const place: [number, number] = [-1.234, 52.345]

function tileAt(level: number, height: number): TerrainTile {
  const heights = new Float32Array(257 * 257).fill(height)
  return { key: terrainTileKeyAt(level, ...place), heights }
}

async function encodedAt(level: number, height: number) {
  const tile = tileAt(level, height)
  const { bytes } = await encodeTerrainTile(tile, async payload => zlibSync(payload))
  return { key: tile.key, bytes }
}

test.each([[0, 0], [-180, -90], [180, 90], [179.9999, 71.2], place])(
  'the tile found for %d, %d covers it',
  (lon, lat) => {
    for (const level of [0, 6, 10]) {
      const bounds = terrainTileBounds(terrainTileKeyAt(level, lon, lat))
      const wrapped = lon === 180 ? -180 : lon
      expect(bounds.minLon).toBeLessThanOrEqual(wrapped + 1e-9)
      expect(bounds.maxLon).toBeGreaterThanOrEqual(wrapped - 1e-9)
      if (Math.abs(lat) === 90) continue
      expect(bounds.minLat).toBeLessThanOrEqual(lat)
      expect(bounds.maxLat).toBeGreaterThan(lat)
    }
  },
)

test('the finest height counts, and gaps show the coarser ground', () => {
  const fine = tileAt(0, 5)
  const set = new TerrainTileSet([tileAt(6, 2), fine, tileAt(0, 99), tileAt(11, 77)])
  expect(set.levels).toEqual([0, 6])
  expect(set.size).toBe(3)
  expect(set.height(...place)).toBe(5)
  expect(set.range()).toEqual({ min: 2, max: 77 })
  fine.heights.fill(Number.NaN)
  expect(set.height(...place)).toBe(2)
  expect(set.height(100, 10)).toBeNaN()
})

test('encoded tiles stay packed until they are walked on', async () => {
  const set = TerrainTileSet.ofEncoded([await encodedAt(0, 5)], inflateTile)
  expect(set.range()).toEqual({ min: 5, max: 5 })
  expect(set.decodedCount).toBe(0)
  expect(set.height(...place)).toBe(5)
  expect(set.decodedCount).toBe(1)
})

test('wide ground never has all its tiles unpacked at once', async () => {
  const { key, bytes } = await encodedAt(0, 5)
  const row = Array.from({ length: 301 }, (_, x) => ({ key: { ...key, x }, bytes }))
  const set = TerrainTileSet.ofEncoded(row, inflateTile)
  for (const { key } of row) expect(set.tile(terrainTileName(key))?.heights[0]).toBe(5)
  expect(set.decodedCount).toBe(300)
})

test('a canvas heightmap holds to its canvas and fills gaps with its lowest ground', () => {
  const slope = makeCanvasHeightmap(
    {
      height: (lon, lat) => (lat > 900 ? Number.NaN : lon / 2),
      range: () => ({ min: -3, max: 9 }),
    },
    (x, y) => [x, y],
    1000,
    0.01,
  )
  expect(slope.metersPerPixel).toBe(0.05)
  expect(slope.sample(-5, 100)).toBe(0)
  expect(slope.sample(500, 2000)).toBe(-3)
  expect(slope.slopeDegrees(500, 500, 1)).toBeCloseTo(26.565, 3)
  expect(slope.slopeDegrees(-5, 500)).toBe(0)
})

test('a 16-bit heightmap reads back as the ground it was made from', () => {
  const source = { height: (x: number, y: number) => (x === 0 && y === 0 ? NaN : x + 10 * y) }
  const written = encodeHeightmap16(source, (x, y) => [x, y], 100, 5)
  expect(written).toMatchObject({ minMeters: 25, maxMeters: 1100 })
  const ground = readRawHeightmap(written.buffer, { canvasSizeMeters: 100, ...written })
  expect(ground.sample(25, 50)).toBeCloseTo(525, 1)
  expect(ground.sample(60, 90)).toBeCloseTo(960, 1)
  expect(ground.sample(0, 0)).toBe(25)
  expect(() =>
    readRawHeightmap(written.buffer.slice(0, 40), { canvasSizeMeters: 100, ...written }),
  ).toThrow('a heightmap is a square of 16-bit samples, not 40 bytes')

  const none = encodeHeightmap16({ height: () => NaN }, (x, y) => [x, y], 100, 2)
  expect(none).toMatchObject({ minMeters: 0, maxMeters: 1 })
  expect(new Uint8Array(none.buffer)).toEqual(new Uint8Array(8))
})

test('a course stands on its raw heightmap or on its tiles', async () => {
  const input = { center: [...place] as [number, number], canvasSize: 1000 }
  expect(groundHeightmap({ tiles: [] }, input)).toBeUndefined()
  expect(groundHeightmap({ raw: new Uint8Array(8) }, input)).toBeUndefined()
  const ground = groundHeightmap({ tiles: [await encodedAt(0, 5), await encodedAt(6, 2)] }, input)
  expect(ground?.size).toBe(2761)
  expect(ground?.sample(500, 500)).toBe(5)
  expect(ground?.sample(0, 0)).toBe(2)
})

test('a damaged tile counts as level, so that its course is shown all the same', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { key, bytes } = await encodedAt(0, 5)
  const cut = { key, bytes: bytes.slice(0, -5) }
  const input = { center: [...place] as [number, number], canvasSize: 1000 }
  const ground = groundHeightmap({ tiles: [cut] }, input)
  expect(ground?.sample(500, 500)).toBe(5)
})
