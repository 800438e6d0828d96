/** The ground under a course's canvas, from whichever files its terrain build left. */
import { applyCanvasFit, canvasToLonLatOf } from '../../course/geometry/canvas-fit'
import type { CourseGround } from '../../course/sources/terrain/ground-heightmap'
import {
  encodeHeightmapRows,
  type Heightmap16,
  readRawHeightmap,
} from '../../course/sources/terrain/heightmap16'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import {
  type CourseFrame,
  canvasForFrame,
  type RawHeightmapOn,
  type ServedCanvas,
} from './frame-fit'
import { type Fetcher, loadTerrainTiles } from './load-terrain-tiles'
import { runInSlices } from './run-in-slices'
import { sampleTiles } from './sample-tiles'

export type LoadedHeightmap = Heightmap16 & { canvasSizeMeters: number }

const heightmapSampleSide = 2049
const fetchAnything: Fetcher = (url, init) => fetch(url, init)

/** `side` limits the samples of heights that are worked out here. */
export async function loadCanvasHeightmap(
  record: ServedCanvas,
  fetcher = fetchAnything,
  side = heightmapSampleSide,
): Promise<LoadedHeightmap> {
  const { canvasSizeMeters, minMeters, maxMeters, rawHeightmap, heightmapOn, fit } = record
  if (rawHeightmap) {
    const buffer = await fetchHeightmap(rawHeightmap, fetcher)
    return { buffer, canvasSizeMeters, minMeters, maxMeters }
  }
  if (heightmapOn) {
    const { source, size } = await heightsOn(heightmapOn, fetcher)
    const toLonLat = canvasToLonLatOf(fit)
    const rows = encodeHeightmapRows(source, toLonLat, canvasSizeMeters, Math.min(side, size))
    return { ...(await runInSlices(rows)), canvasSizeMeters }
  }
  const tiles = await loadTerrainTiles(record, fetcher)
  if (!tiles) throw new Error('the course has no terrain to read')
  return { ...(await sampleTiles({ tiles, fit, canvasSizeMeters, side })), canvasSizeMeters }
}

/** A heightmap of another canvas; beyond that canvas it has no heights. */
async function heightsOn(other: RawHeightmapOn, fetcher: Fetcher) {
  const heightmap = readRawHeightmap(await fetchHeightmap(other.url, fetcher), other)
  const size = other.canvasSizeMeters
  const height = (lon: number, lat: number) => {
    const [x, y] = applyCanvasFit(other.fit, lon, lat)
    return x < 0 || y < 0 || x > size || y > size ? Number.NaN : heightmap.sample(x, y)
  }
  return { source: { height }, size: heightmap.size }
}

/** What an editor build takes its heights from. */
export async function loadTerrainSource(
  input: CourseFrame & { rawHeightmapUrl?: string | null; minMaxInner?: object | null },
  record: TerrainCanvas | null | undefined,
  fetcher = fetchAnything,
): Promise<CourseGround | null> {
  if (input.rawHeightmapUrl && input.minMaxInner) {
    return { raw: await fetchHeightmap(input.rawHeightmapUrl, fetcher) }
  }
  const canvas = canvasForFrame(input, record)
  const tiles = canvas && (await loadTerrainTiles(canvas, fetcher))
  return tiles ? { tiles } : null
}

async function fetchHeightmap(url: string, fetcher: Fetcher): Promise<ArrayBuffer> {
  const response = await fetcher(url)
  if (!response.ok) throw new Error(`heightmap fetch ${response.status}`)
  return response.arrayBuffer()
}
