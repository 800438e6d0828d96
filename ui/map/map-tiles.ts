/** Which tiles a map shows, and which of them are there. */
import type { AxisBox } from '../../course/geometry/point'
import type { ImagerySource } from '../../server/types/course-imagery'
import type { CourseImagery } from './course-imagery'
import type { TileKey } from './imagery-tiles'

/** The deepest level tried. */
export const imageryMaxZoom = { esri: 20, bing: 20 }
const shallowestDepth = 14
const shallowestStoredLevel = 8
const storedFallbackLevels = 2

/** `unitsPerPixel` is in units of the Web Mercator unit square. */
export function tileLevelFor(unitsPerPixel: number, max = 20): number {
  return Math.min(max, Math.max(0, Math.round(Math.log2(1 / (unitsPerPixel * 256)))))
}

/** Row by row from the top, each row from the left; rows go on beyond the date line. */
export function tilesCovering(box: AxisBox, z: number): TileKey[] {
  const count = 2 ** z
  const cell = (value: number) => Math.min(count - 1, Math.max(0, Math.floor(value * count)))
  const column = (value: number) => Math.floor(value * count)
  const isWholeWorld = column(box.maxX) - column(box.minX) >= count
  const first = isWholeWorld ? 0 : column(box.minX)
  const last = isWholeWorld ? count - 1 : column(box.maxX)
  const tiles: TileKey[] = []
  for (let y = cell(box.minY); y <= cell(box.maxY); y++) {
    for (let x = first; x <= last; x++) tiles.push({ z, x: ((x % count) + count) % count, y })
  }
  return tiles
}

/** The service has no pictures beyond some depth, which differs from place to place. */
export function imageryDepthBackoff(depth: number, failedLevel: number): number {
  return failedLevel === depth && depth > shallowestDepth ? depth - 1 : depth
}

export type TileLookup = (tile: TileKey) => string | null

export const tileName = ({ z, x, y }: TileKey) => `${z}/${x}/${y}`

export function storedTileLookup(
  imagery: CourseImagery | null | undefined,
  provider: ImagerySource,
): TileLookup | null {
  const rows = imagery?.sources[provider]
  if (!imagery || !rows?.length) return null
  const byName = new Map(rows.map(row => [tileName({ z: row[0], x: row[1], y: row[2] }), row]))
  return tile => {
    const row = byName.get(tileName(tile))
    return row ? imagery.urlOf(row) : null
  }
}

export type StoredTile = { tile: TileKey; url: string }

/** The stored picture of each tile or, where there is none, the one around it; coarse first. */
export function storedTilesCovering(cover: readonly TileKey[], urlOf: TileLookup): StoredTile[] {
  const found = new Map<string, StoredTile>()
  for (const { z, x, y } of cover) {
    for (let up = 0; up <= storedFallbackLevels && z - up >= shallowestStoredLevel; up++) {
      const tile = { z: z - up, x: x >> up, y: y >> up }
      const url = found.get(tileName(tile))?.url ?? urlOf(tile)
      if (url === null) continue
      found.set(tileName(tile), { tile, url })
      break
    }
  }
  return [...found.values()].sort((a, b) => a.tile.z - b.tile.z)
}

const tilePaths = {
  imagery: 'World_Imagery',
  roads: 'Reference/World_Transportation',
  places: 'Reference/World_Boundaries_and_Places',
}

export function worldTilePath(layer: keyof typeof tilePaths, { z, x, y }: TileKey): string {
  // Missing pictures then fail instead of coming back as grey ones.
  const query = layer === 'imagery' ? '?blankTile=false' : ''
  return `/ArcGIS/rest/services/${tilePaths[layer]}/MapServer/tile/${z}/${y}/${x}${query}`
}
