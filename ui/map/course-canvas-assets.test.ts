import { expect, test, vi } from 'vitest'
import { applyCanvasFit } from '../../course/geometry/canvas-fit'
import { encodeHeightmap16, readRawHeightmap } from '../../course/sources/terrain/heightmap16'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'

vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: 'https://server.test' })
const { canvasAssetsWithImagery, hillshadeSourceOf } = await import('./course-canvas-assets')
const { canvasForFrame, frameFit, frameProjectors } = await import('./frame-fit')
const { loadCanvasHeightmap } = await import('./load-heightmap')
const { hillshadeKeyOf, shadeRows } = await import('./hillshade')
const overlays = await import('./imagery-overlays')

const frame = { center: [8.9127, 49.1344] as [number, number], canvasSize: 1000 }
const noPictures = { googleInner: null, googleOuter: null, bingInner: null, bingOuter: null }

const record = (more: Partial<TerrainCanvas> = {}): TerrainCanvas => ({
  buildId: 'b1',
  fit: frameFit(frame),
  canvasSizeMeters: frame.canvasSize,
  minMeters: 0,
  maxMeters: 100,
  rawHeightmap: 'https://store.test/raw',
  hillshade: 'https://store.test/shade',
  satellite: { ...noPictures, googleInner: 'google', bingInner: 'bing' },
  overlayOffsets: {},
  measured: {},
  ...more,
})

const tile = { pack: 'https://p', offset: 0, length: 1, hash: 'h' }

test('a build is served as it is where it lies on the frame, and fitted to it elsewhere', () => {
  const near = record({ canvasSizeMeters: 1000.2 })
  expect(canvasForFrame(frame, near)).toBe(near)
  const far = record({ canvasSizeMeters: 1000.3 })
  expect(canvasForFrame(frame, far)).toMatchObject({
    buildId: 'b1@8.9127,49.1344,1000',
    canvasSizeMeters: 1000,
    rawHeightmap: null,
    hillshade: null,
    heightmapOn: { url: far.rawHeightmap, canvasSizeMeters: 1000.3 },
  })
  const tiled = { ...far, terrainTiles: { tiles: [tile] } }
  expect(canvasForFrame(frame, tiled)).toMatchObject({ heightmapOn: null, terrainTiles: {} })
  expect(canvasForFrame(frame, record({ rawHeightmap: null }))).toBeNull()
  expect(canvasForFrame({ ...frame, canvasSize: 0 }, near)).toBeNull()

  expect(hillshadeSourceOf(frame, near)).toBeNull()
  expect(hillshadeSourceOf(frame, { ...near, hillshade: null })).not.toBeNull()
  expect(hillshadeSourceOf(frame, far)).not.toBeNull()
})

test('a heightmap of another frame is sampled where the two overlap', async () => {
  // The ground rises to the east, on a canvas half as wide.
  const small = { ...frame, canvasSize: 500 }
  const { toCanvas, toWorld } = frameProjectors(small)
  const slope = { height: (lon: number, lat: number) => toCanvas(lon, lat)[0] / 5 }
  const { buffer, ...range } = encodeHeightmap16(slope, toWorld, 500, 33)
  const canvas = record({ canvasSizeMeters: 500, fit: frameFit(small), ...range })
  const served = canvasForFrame(frame, canvas)!
  const fetcher = async () => new Response(buffer.slice())
  const { buffer: sampled, ...loaded } = await loadCanvasHeightmap(served, fetcher)
  const { sample, size } = readRawHeightmap(sampled, loaded)
  expect([size, loaded.canvasSizeMeters]).toEqual([33, 1000])
  expect(sample(500, 500)).toBeCloseTo(50, 0)
  expect(sample(625, 500)).toBeCloseTo(75, 0)
  expect(sample(50, 500)).toBe(loaded.minMeters)
})

test('ground that does not come is told with its status', async () => {
  const refusing = async () => new Response('', { status: 502 })
  const load = (more: Partial<TerrainCanvas>) => loadCanvasHeightmap(record(more), refusing)
  await expect(load({})).rejects.toThrow('heightmap fetch 502')
  const tiled = { rawHeightmap: null, terrainTiles: { tiles: [tile] } }
  await expect(load(tiled)).rejects.toThrow('terrain tile fetch 502')
  await expect(load({ rawHeightmap: null })).rejects.toThrow('the course has no terrain to read')
})

test('slopes that face the north-west are bright', () => {
  const shadeOf = (rise: number) => {
    const pixels = new Uint8ClampedArray(4 * 9)
    const ground = { canvasSizeMeters: 2, sample: (x: number, y: number) => rise * (x + y) }
    for (const _ of shadeRows(ground, 3, pixels));
    return pixels[4 * 4]!
  }
  expect(shadeOf(0)).toBe(180)
  expect(shadeOf(0.2)).toBeGreaterThan(220)
  expect(shadeOf(-0.2)).toBeLessThan(110)
})

test('stored tiles take the place of pictures, as far as the surroundings reach', () => {
  const { toWorld } = frameProjectors(frame)
  const tileAt = (x: number) => {
    const [lon, lat] = toWorld(x, 500)
    const angle = (lat * Math.PI) / 180
    const row = (1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2
    const place = [((lon + 180) / 360) * 2 ** 18, row * 2 ** 18].map(Math.floor)
    return [18, place[0]!, place[1]!, 'h', 'p', 0, 1] as [
      number,
      number,
      number,
      string,
      string,
      number,
      number,
    ]
  }
  const imagery = {
    sources: { google: [tileAt(500), tileAt(-900), tileAt(-1200)] },
    urlOf: ([, x]: unknown[]) => `tile-${x}`,
  }
  const assets = canvasAssetsWithImagery(frame, record(), imagery)
  expect(assets.files).toMatchObject({ googleOverlay: null, bingOverlay: 'bing' })
  expect(assets.imagery?.googleOverlay).toHaveLength(2)
  expect(assets.imagery?.bingOverlay).toBeUndefined()
  const [x0, y0, ax, ay, bx, by] = assets.imagery!.googleOverlay![0]!.affine
  const [x, y] = applyCanvasFit(frameFit(frame), ...toWorld(500, 500))
  expect(x0 < x && x < x0 + ax + bx && y0 < y && y < y0 + ay + by).toBe(true)
})

test('a dragged picture gives the offset that lays it there again', () => {
  const canvas = record({
    outerSizeMeters: 3000,
    overlayOffsets: { googleInner: { x: 1, y: 0 } },
    measured: { bing: { x: -2, y: 3 } },
  })
  const shown = new Set(['bingOverlayOuter'])
  const list = overlays.canvasImageryOverlays(frame, canvas, shown, { movable: true })
  expect(list.map(({ id, offsetX, offsetY, visible }) => [id, offsetX, offsetY, visible])).toEqual([
    ['hillshade', 0, 0, false],
    ['googleOverlay', 1, 0, false],
    ['googleOverlayOuter', -1000, -1000, false],
    ['bingOverlay', -2, -3, false],
    ['bingOverlayOuter', -1002, -1003, true],
  ])
  const moved = (id: string, dx: number, dy: number) =>
    overlays.changedOverlayOffsets(
      frame,
      canvas,
      list.map(one =>
        one.id === id ? { ...one, offsetX: one.offsetX + dx, offsetY: one.offsetY + dy } : one,
      ),
    )
  expect(moved('googleOverlay', 0.004, 0)).toEqual({})
  expect(moved('googleOverlay', 0.02, 0)).toEqual({ googleInner: { x: 1.02, y: 0 } })
  expect(moved('googleOverlayOuter', 0, 2)).toEqual({ googleOuter: { x: 0, y: -2 } })
})

test('a hillshade is kept when only addresses and alignments change, and made anew for other ground', () => {
  const key = (more: Partial<TerrainCanvas>) => hillshadeKeyOf(record(more))
  const known = key({ rawHeightmap: 'https://store.test/raw?signature=1' })
  const next = { rawHeightmap: 'https://store.test/raw?signature=2' }
  expect(key({ ...next, overlayOffsets: { googleInner: { x: 1, y: 2 } } })).toBe(known)
  expect(key({ ...next, buildId: 'b2' })).not.toBe(known)
  const onTiles = (hash: string) => key({ terrainTiles: { tiles: [{ ...tile, hash }] } })
  expect(onTiles('a')).not.toBe(onTiles('b'))
})
