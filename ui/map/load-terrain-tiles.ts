/**
 * Fetches the terrain tiles under a course's canvas. A record also lists those of the surroundings,
 * thousands of them, and doesn't say which is which.
 */
import { fetchableAddress } from '../../bridge/own-schemes'
import { invertCanvasFit } from '../../course/geometry/canvas-fit'
import { metresPerDegree } from '../../course/geometry/degree-length'
import type { Point } from '../../course/geometry/point'
import {
  terrainRowsPerDegree,
  terrainTileKeyAt,
  terrainTileName,
} from '../../course/sources/terrain/terrain-grid'
import {
  type EncodedTerrainTile,
  readTerrainTileHeader,
} from '../../course/sources/terrain/terrain-tile'
import type { PackedTile, TerrainCanvas } from '../../server/types/terrain-canvas'
import { packTilesUrl } from './course-imagery'

export type Fetcher = (url: string, init?: RequestInit) => Promise<Response>

/** A map waits for its ground, and that of a wider canvas takes minutes to fetch and unpack. */
const widestCanvasM = 5000

type Ground = Pick<TerrainCanvas, 'canvasSizeMeters' | 'rawHeightmap'>

/** Whether the maps of a canvas are drawn without hillshade and slopes. */
export const isTooWideForHeights = ({ canvasSizeMeters, rawHeightmap }: Ground) =>
  canvasSizeMeters > widestCanvasM && !rawHeightmap

/** Builds also cut tiles that only touch the canvas. */
const touchingTiles = 50

/** Null for a canvas without tiles, or with too many. */
export async function loadTerrainTiles(
  canvas: Ground & Pick<TerrainCanvas, 'fit' | 'terrainTiles'>,
  fetcher: Fetcher,
): Promise<EncodedTerrainTile[] | null> {
  const listed = canvas.terrainTiles?.tiles ?? []
  if (listed.length === 0 || isTooWideForHeights(canvas)) return null
  const uncovered = finestTilesUnder(canvas)
  const found: EncodedTerrainTile[] = []
  // The canvas's own come first. Where one is missing or has gaps, a coarser one shows.
  let next = uncovered.size + touchingTiles
  const tiles = await finestFirst(listed, next, fetcher)
  while (uncovered.size > 0 && found.length < tiles.length) {
    const read = await readTiles(tiles.slice(found.length, found.length + next), fetcher)
    for (const tile of read) {
      found.push(tile)
      if (!tile.hasGaps) cover(uncovered, tile)
    }
    next = found.length
  }
  return found
}

/** Servers list them by level, from either end. The first `count` are needed anyway. */
async function finestFirst(tiles: readonly PackedTile[], count: number, fetcher: Fetcher) {
  const [first] = await readTiles(tiles.slice(0, count), fetcher)
  if (first!.key.level === 0) return tiles
  // The farthest of the surroundings: no map needs that one.
  const [last] = await readTiles(tiles.slice(-1), fetcher).catch(() => [])
  return last && last.key.level < first!.key.level ? tiles.toReversed() : tiles
}

function cover(uncovered: Map<string, Point>, { key }: EncodedTerrainTile) {
  const name = terrainTileName(key)
  if (key.level === 0) uncovered.delete(name)
  else {
    for (const [finest, place] of uncovered) {
      if (terrainTileName(terrainTileKeyAt(key.level, ...place)) === name) uncovered.delete(finest)
    }
  }
}

type FetchedTile = EncodedTerrainTile & { hasGaps: boolean }

/** A course's shapes, its slopes and its hillshade are made from the same tiles. */
const tilesRead = new WeakMap<PackedTile, Promise<FetchedTile>>()

function readTiles(tiles: readonly PackedTile[], fetcher: Fetcher): Promise<FetchedTile[]> {
  const packs = new Map<string, PackedTile[]>()
  for (const tile of tiles) {
    if (tilesRead.has(tile)) continue
    packs.set(tile.pack, [...(packs.get(tile.pack) ?? []), tile])
  }
  for (const [pack, inPack] of packs) {
    const fetched = fetchTiles(pack, inPack, fetcher)
    let end = 0
    for (const tile of inPack) {
      const start = end
      end += tile.length
      const own = [start, end] as const
      const read = fetched.then(all => {
        const bytes = all.subarray(...own)
        return { bytes, ...readTerrainTileHeader(bytes) }
      })
      tilesRead.set(tile, read)
      read.catch(() => tilesRead.delete(tile))
    }
  }
  return Promise.all(tiles.map(tile => tilesRead.get(tile)!))
}

/** In one request: hundreds keep the window busy for seconds. */
async function fetchTiles(pack: string, tiles: readonly PackedTile[], fetcher: Fetcher) {
  const response = await fetcher(fetchableAddress(packTilesUrl(pack)), {
    method: 'POST',
    body: JSON.stringify(tiles.map(({ offset, length, hash }) => [offset, length, hash])),
  })
  if (!response.ok) throw new Error(`terrain tile fetch ${response.status}`)
  return new Uint8Array(await response.arrayBuffer())
}

/** By name, with a place of the canvas that lies on each. */
function finestTilesUnder({
  fit,
  canvasSizeMeters: size,
}: Pick<TerrainCanvas, 'fit' | 'canvasSizeMeters'>): Map<string, Point> {
  const toLonLat = invertCanvasFit(fit)
  // Four to a tile's side, so that none is missed but for a sliver at the edge.
  const steps = Math.ceil((4 * size * terrainRowsPerDegree(0)) / metresPerDegree)
  const places = new Map<string, Point>()
  for (let row = 0; row <= steps; row++) {
    for (let column = 0; column <= steps; column++) {
      const { lon, lat } = toLonLat((column / steps) * size, (row / steps) * size)
      places.set(terrainTileName(terrainTileKeyAt(0, lon, lat)), [lon, lat])
    }
  }
  return places
}
