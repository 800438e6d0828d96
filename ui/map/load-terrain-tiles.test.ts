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
  const packed = { pack: 'https://pack', length: 1, hash: 'h' }
  const tiles = Array.from({ length: 1000 }, (_, offset) => ({ ...packed, offset }))
  let [atOnce, most, asked] = [0, 0, 0]
  return {
    canvas: {
      fit: frameFit({ center: [lon, lat], canvasSize: 60 }),
      rawHeightmap: null,
      canvasSizeMeters: 60,
      terrainTiles: { tiles },
    },
    counts: () => ({ most, asked }),
    async fetcher(address: string) {
      asked++
      most = Math.max(most, ++atOnce)
      await new Promise(resolve => setTimeout(resolve))
      atOnce--
      const offset = Number(/tile\/(\d+)\//.exec(address)![1])
      if (hasGaps && offset === 150) return new Response('', { status: 502 })
      return new Response(new Uint8Array(files[offset] ?? outer))
    },
  }
}

test('once the finest tiles cover the canvas, its surroundings are left alone', async () => {
  const { canvas, fetcher, counts } = await wideSurroundings()
  const tiles = await loadTerrainTiles(canvas, fetcher)
  expect(tiles?.slice(0, 9).every(({ key }) => key.level === 0)).toBe(true)
  expect(counts().most).toBe(100)
  const { asked } = counts()
  expect(asked).toBeLessThan(500)
  // The hillshade comes after the shapes.
  expect(await loadTerrainTiles(canvas, fetcher)).toEqual(tiles)
  expect(counts().asked).toBe(asked)
})

test('gaps need the coarser tiles, too, and the first that fails ends the load', async () => {
  const { canvas, fetcher, counts } = await wideSurroundings({ hasGaps: true })
  await expect(loadTerrainTiles(canvas, fetcher)).rejects.toThrow('terrain tile fetch 502')
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(counts().asked).toBeLessThan(500)
})

test('a map does not wait for the thousands of tiles under a very wide canvas', async () => {
  const { canvas, fetcher, counts } = await wideSurroundings()
  expect(await loadTerrainTiles({ ...canvas, canvasSizeMeters: 12_000 }, fetcher)).toBeNull()
  expect(counts().asked).toBe(0)
})
