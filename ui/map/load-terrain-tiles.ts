/**
 * Fetches the terrain tiles under a course's canvas. A record also lists those of the surroundings,
 * thousands of them, and doesn't say which is which.
 */
import { fetchableAddress } from '../../bridge/own-schemes'
import { invertCanvasFit } from '../../course/geometry/canvas-fit'
import { metresPerDegree } from '../../course/geometry/degree-length'
import { inflateTile } from '../../course/sources/terrain/inflate-tile'
import {
  terrainRowsPerDegree,
  terrainTileKeyAt,
  terrainTileName,
} from '../../course/sources/terrain/terrain-grid'
import { type EncodedTerrainTile, readTerrainTile } from '../../course/sources/terrain/terrain-tile'
import type { PackedTile, TerrainCanvas } from '../../server/types/terrain-canvas'
import { packTileUrl } from './course-imagery'

export type Fetcher = (url: string) => Promise<Response>

/** Browsers refuse thousands of requests at a time. */
const tilesAtOnce = 100

/** A map waits for its ground, and that of a wider canvas takes minutes to fetch and unpack. */
const widestCanvasM = 5000

type Ground = Pick<TerrainCanvas, 'canvasSizeMeters' | 'rawHeightmap'>

/** Whether the maps of a canvas are drawn without hillshade and slopes. */
export const isTooWideForHeights = ({ canvasSizeMeters, rawHeightmap }: Ground) =>
  canvasSizeMeters > widestCanvasM && !rawHeightmap

/** Null for a canvas without tiles, or with too many. */
export async function loadTerrainTiles(
  canvas: Ground & Pick<TerrainCanvas, 'fit' | 'terrainTiles'>,
  fetcher: Fetcher,
): Promise<EncodedTerrainTile[] | null> {
  const tiles = canvas.terrainTiles?.tiles ?? []
  if (tiles.length === 0 || isTooWideForHeights(canvas)) return null
  const uncovered = finestTilesUnder(canvas)
  const found: EncodedTerrainTile[] = []
  const waiting = tiles.entries()
  const fetchWaiting = async () => {
    for (const [place, packed] of waiting) {
      const tile = await readTile(packed, fetcher)
      found[place] = tile
      // Coarser tiles show only where heights are missing.
      if (!tile.hasGaps) uncovered.delete(terrainTileName(tile.key))
      if (uncovered.size === 0) return
    }
  }
  try {
    await Promise.all(Array.from({ length: tilesAtOnce }, fetchWaiting))
  } finally {
    // After a failure, the others needn't go on.
    uncovered.clear()
  }
  return found
}

type FetchedTile = EncodedTerrainTile & { hasGaps: boolean }

/** A course's shapes and then its hillshade are made from the same tiles. */
const tilesRead = new WeakMap<PackedTile, FetchedTile>()

async function readTile(packed: PackedTile, fetcher: Fetcher): Promise<FetchedTile> {
  const known = tilesRead.get(packed)
  if (known) return known
  const bytes = await fetchTile(packed, fetcher)
  // Read once here, so that a damaged one fails with the others' download.
  const { key, heights } = readTerrainTile(bytes, inflateTile)
  const tile = { key, bytes, hasGaps: heights.includes(Number.NaN) }
  tilesRead.set(packed, tile)
  return tile
}

async function fetchTile({ pack, offset, length, hash }: PackedTile, fetcher: Fetcher) {
  const address = packTileUrl({ packUrl: pack, offset, length, hash })
  const response = await fetcher(fetchableAddress(address))
  if (!response.ok) throw new Error(`terrain tile fetch ${response.status}`)
  return new Uint8Array(await response.arrayBuffer())
}

function finestTilesUnder({
  fit,
  canvasSizeMeters: size,
}: Pick<TerrainCanvas, 'fit' | 'canvasSizeMeters'>): Set<string> {
  const toLonLat = invertCanvasFit(fit)
  // Four to a tile's side, so that none is missed but for a sliver at the edge.
  const steps = Math.ceil((4 * size * terrainRowsPerDegree(0)) / metresPerDegree)
  const names = new Set<string>()
  for (let row = 0; row <= steps; row++) {
    for (let column = 0; column <= steps; column++) {
      const { lon, lat } = toLonLat((column / steps) * size, (row / steps) * size)
      names.add(terrainTileName(terrainTileKeyAt(0, lon, lat)))
    }
  }
  return names
}
