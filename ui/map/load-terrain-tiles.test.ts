import { zlibSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { type TerrainTileKey, terrainTileKeyAt } from '../../course/sources/terrain/terrain-grid'
import { encodeTerrainTile } from '../../course/sources/terrain/terrain-tile'

vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: 'https://server.test' })
const { frameFit } = await import('./frame-fit')
const { loadTerrainTiles } = await import('./load-terrain-tiles')

const [lon, lat] = [8.9127, 49.1344]
/** Some 60 m, less than a finest tile's side. */
const [eastward, northward] = [0.0008, 0.0005]

/** A canvas of 60 m with the finest tiles under and round it, then its wide surroundings. */
async function wideSurroundings({ hasGaps = false } = {}) {
  const flat = async (key: TerrainTileKey) => {
    const heights = new Float32Array(257 ** 2).fill(5)
    if (hasGaps) heights[0] = Number.NaN
    return (await encodeTerrainTile({ key, heights }, async payload => zlibSync(payload))).bytes
  }
  const near = [-1, 0, 1].flatMap(y =>
    [-1, 0, 1].map(x => terrainTileKeyAt(0, lon + x * eastward, lat + y * northward)),
  )
  const files = await Promise.all(near.map(flat))
  const outer = await flat(terrainTileKeyAt(1, lon, lat))
  const bytesAt = (place: number) => files[place] ?? outer
  const tiles = Array.from({ length: 1000 }, (_, offset) => ({
    pack: 'https://pack',
    offset,
    length: bytesAt(offset).length,
    hash: 'h',
  }))
  /** How many tiles each request was for. */
  const asked: number[] = []
  return {
    canvas: {
      fit: frameFit({ center: [lon, lat], canvasSize: 60 }),
      rawHeightmap: null,
      canvasSizeMeters: 60,
      terrainTiles: { tiles },
    },
    asked,
    async fetcher(_address: string, init?: RequestInit) {
      const places: [number][] = JSON.parse(String(init?.body))
      asked.push(places.length)
      if (hasGaps && places.some(([place]) => place === 150)) {
        return new Response('', { status: 502 })
      }
      return new Response(new Blob(places.map(([place]) => new Uint8Array(bytesAt(place)))))
    },
  }
}

test('one request brings the tiles of a canvas for its shapes and its hillshade, and leaves its surroundings alone', async () => {
  const { canvas, fetcher, asked } = await wideSurroundings()
  const load = () => loadTerrainTiles(canvas, fetcher)
  const [tiles, again] = await Promise.all([load(), load()])
  expect(tiles?.slice(0, 9).every(({ key }) => key.level === 0)).toBe(true)
  expect(again).toEqual(tiles)
  expect(asked).toHaveLength(1)
  expect(asked[0]).toBeLessThan(100)
})

test.each([
  { missing: 'one is', from: 4, count: 1, requests: 1 },
  // The list's other end may have them.
  { missing: 'all are', from: 0, count: 9, requests: 2 },
])('coarser tiles cover the finest where $missing missing', async ({ from, count, requests }) => {
  const { canvas, fetcher, asked } = await wideSurroundings()
  const others = { terrainTiles: { tiles: canvas.terrainTiles.tiles.toSpliced(from, count) } }
  expect(await loadTerrainTiles({ ...canvas, ...others }, fetcher)).not.toBeNull()
  expect(asked).toHaveLength(requests)
})

test('a server may list the finest tiles last', async () => {
  const { canvas, fetcher, asked } = await wideSurroundings()
  const others = { terrainTiles: { tiles: canvas.terrainTiles.tiles.toReversed() } }
  const found = await loadTerrainTiles({ ...canvas, ...others }, fetcher)
  expect(found?.filter(({ key }) => key.level === 0)).toHaveLength(9)
  expect(asked.reduce((sum, count) => sum + count)).toBeLessThan(200)
})

test('gaps need the coarser tiles, too, and the first that fails ends the load', async () => {
  const { canvas, fetcher, asked } = await wideSurroundings({ hasGaps: true })
  await expect(loadTerrainTiles(canvas, fetcher)).rejects.toThrow('terrain tile fetch 502')
  expect(asked.reduce((sum, count) => sum + count)).toBeLessThan(500)
})

test('a map does not wait for the thousands of tiles under a very wide canvas', async () => {
  const { canvas, fetcher, asked } = await wideSurroundings()
  expect(await loadTerrainTiles({ ...canvas, canvasSizeMeters: 12_000 }, fetcher)).toBeNull()
  expect(asked).toEqual([])
})
