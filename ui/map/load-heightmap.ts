/** The ground under a course's canvas, from whichever files its terrain build left. */
import { fetchableAddress } from '../../bridge/own-schemes'
import { applyCanvasFit, type CanvasFit, invertCanvasFit } from '../../course/geometry/canvas-fit'
import type { Point } from '../../course/geometry/point'
import type { CourseGround } from '../../course/sources/terrain/ground-heightmap'
import {
  encodeHeightmapRows,
  type Heightmap16,
  readRawHeightmap,
} from '../../course/sources/terrain/heightmap16'
import { inflateTile } from '../../course/sources/terrain/inflate-tile'
import {
  type EncodedTerrainTile,
  readTerrainTile,
  type TerrainTile,
} from '../../course/sources/terrain/terrain-tile'
import { TerrainTileSet } from '../../course/sources/terrain/terrain-tile-set'
import type { PackedTile, TerrainCanvas } from '../../server/types/terrain-canvas'
import { packTileUrl } from './course-imagery'
import type { RawHeightmapOn, ServedCanvas } from './frame-fit'
import { runInSlices } from './run-in-slices'

export type LoadedHeightmap = Heightmap16 & { canvasSizeMeters: number }

type Fetcher = (url: string) => Promise<Response>

const heightmapSampleSide = 2049
/** Wide surroundings have thousands of tiles, and browsers refuse that many requests at a time. */
const tilesAtOnce = 32
const fetchAnything: Fetcher = url => fetch(url)

export function canvasToLonLatOf(fit: CanvasFit): (x: number, y: number) => Point {
  const toLonLat = invertCanvasFit(fit)
  return (x, y) => {
    const { lon, lat } = toLonLat(x, y)
    return [lon, lat]
  }
}

export async function loadCanvasHeightmap(
  record: ServedCanvas,
  fetcher = fetchAnything,
): Promise<LoadedHeightmap> {
  const { canvasSizeMeters, minMeters, maxMeters, rawHeightmap, heightmapOn, fit } = record
  if (rawHeightmap) {
    const buffer = await fetchHeightmap(rawHeightmap, fetcher)
    return { buffer, canvasSizeMeters, minMeters, maxMeters }
  }
  const { source, side } = heightmapOn
    ? await heightsOn(heightmapOn, fetcher)
    : { source: await loadTiles(record, fetcher), side: heightmapSampleSide }
  if (!source) throw new Error('the course has no terrain to read')
  const rows = encodeHeightmapRows(source, canvasToLonLatOf(fit), canvasSizeMeters, side)
  return { ...(await runInSlices(rows)), canvasSizeMeters }
}

/** A heightmap of another canvas; beyond that canvas it has no heights. */
async function heightsOn(other: RawHeightmapOn, fetcher: Fetcher) {
  const heightmap = readRawHeightmap(await fetchHeightmap(other.url, fetcher), other)
  const size = other.canvasSizeMeters
  const height = (lon: number, lat: number) => {
    const [x, y] = applyCanvasFit(other.fit, lon, lat)
    return x < 0 || y < 0 || x > size || y > size ? Number.NaN : heightmap.sample(x, y)
  }
  return { source: { height }, side: Math.min(heightmapSampleSide, heightmap.size) }
}

async function loadTiles(record: TerrainCanvas, fetcher: Fetcher): Promise<TerrainTileSet | null> {
  const tiles = await fetchTerrainTiles(record, fetcher)
  return tiles && TerrainTileSet.ofEncoded(tiles, inflateTile)
}

/** What an editor build takes its heights from. */
export async function loadTerrainSource(
  input: { rawHeightmapUrl?: string | null; minMaxInner?: object | null },
  record: TerrainCanvas | null | undefined,
  fetcher = fetchAnything,
): Promise<CourseGround | null> {
  if (input.rawHeightmapUrl && input.minMaxInner) {
    return { raw: await fetchHeightmap(input.rawHeightmapUrl, fetcher) }
  }
  const tiles = record && (await fetchTerrainTiles(record, fetcher))
  return tiles ? { tiles } : null
}

async function fetchHeightmap(url: string, fetcher: Fetcher): Promise<ArrayBuffer> {
  const response = await fetcher(url)
  if (!response.ok) throw new Error(`heightmap fetch ${response.status}`)
  return response.arrayBuffer()
}

/** Null for a record without tiles. */
async function fetchTerrainTiles(
  { terrainTiles }: TerrainCanvas,
  fetcher: Fetcher,
): Promise<EncodedTerrainTile[] | null> {
  if (!terrainTiles?.tiles.length) return null
  const found: EncodedTerrainTile[] = []
  const waiting = terrainTiles.tiles.entries()
  const fetchWaiting = async () => {
    for (const [place, tile] of waiting) found[place] = await fetchTerrainTile(tile, fetcher)
  }
  await Promise.all(Array.from({ length: tilesAtOnce }, fetchWaiting))
  return found
}

async function fetchTerrainTile(
  { pack, offset, length, hash }: PackedTile,
  fetcher: Fetcher,
): Promise<EncodedTerrainTile> {
  const address = packTileUrl({ packUrl: pack, offset, length, hash })
  const response = await fetcher(fetchableAddress(address))
  if (!response.ok) throw new Error(`terrain tile fetch ${response.status}`)
  const bytes = new Uint8Array(await response.arrayBuffer())
  // Read once here, so that a damaged one fails with the others' download.
  const { key } = await readFetchedTerrainTile(bytes)
  return { key, bytes }
}

export async function readFetchedTerrainTile(bytes: Uint8Array): Promise<TerrainTile> {
  return readTerrainTile(bytes, inflateTile)
}
