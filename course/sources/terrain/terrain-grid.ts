/**
 * The world grid of terrain tiles. Level 0 is the finest; each level doubles the
 * tile's side. Rows hold fewer tiles toward the poles, so tiles stay nearly square.
 */
import type { GeoBox } from '../../catalogs/canvas-plan'
import { metresPerDegree } from '../../geometry/degree-length'
import type { Projector } from '../../geometry/point'

export interface TerrainTileKey {
  level: number
  y: number
  x: number
}

export const terrainCells = 256
export const terrainSamples = terrainCells + 1
export const coarsestTerrainLevel = 10

export function terrainRowsPerDegree(level: number): number {
  return 1200 / 2 ** level
}

export function terrainRowAt(level: number, lat: number): number {
  const rowsPerDegree = terrainRowsPerDegree(level)
  const poleRow = Math.round(90 * rowsPerDegree)
  return Math.min(poleRow - 1, Math.max(-poleRow, Math.floor(lat * rowsPerDegree)))
}

export function terrainColumnCount(level: number, y: number): number {
  const rowsPerDegree = terrainRowsPerDegree(level)
  const middle = (((y + 0.5) / rowsPerDegree) * Math.PI) / 180
  return Math.max(1, Math.round(360 * rowsPerDegree * Math.cos(middle)))
}

/** How far round the world a longitude lies, from the date line: 0 to 1. */
export function worldFraction(lon: number): number {
  const turns = (lon + 180) / 360
  return turns - Math.floor(turns)
}

export function terrainTileKeyAt(level: number, lon: number, lat: number): TerrainTileKey {
  const y = terrainRowAt(level, lat)
  const columns = terrainColumnCount(level, y)
  return { level, y, x: Math.min(columns - 1, Math.floor(worldFraction(lon) * columns)) }
}

export function terrainTileBounds({ level, y, x }: TerrainTileKey): GeoBox {
  const columns = terrainColumnCount(level, y)
  const rowsPerDegree = terrainRowsPerDegree(level)
  return {
    minLon: (x / columns) * 360 - 180,
    maxLon: ((x + 1) / columns) * 360 - 180,
    minLat: y / rowsPerDegree,
    maxLat: (y + 1) / rowsPerDegree,
  }
}

export function terrainTileName({ level, y, x }: TerrainTileKey): string {
  return `${level}/${y}/${x}`
}

export function terrainCellSizeM(level: number): number {
  return metresPerDegree / terrainRowsPerDegree(level) / terrainCells
}

/** A tile's south-west corner on the canvas, then the ways along its south and west edges. */
export type TileAffine = [x0: number, y0: number, ex: number, ey: number, nx: number, ny: number]

export function tileAffine(key: TerrainTileKey, project: Projector): TileAffine {
  const { minLon, maxLon, minLat, maxLat } = terrainTileBounds(key)
  const [x0, y0] = project(minLon, minLat)
  const [eastX, eastY] = project(maxLon, minLat)
  const [northX, northY] = project(minLon, maxLat)
  return [x0, y0, eastX - x0, eastY - y0, northX - x0, northY - y0]
}

export function withTerrainTileAffines<T extends { key: TerrainTileKey }>(
  tiles: readonly T[],
  project: Projector,
): (T & { affine: TileAffine })[] {
  return tiles.map(tile => ({ ...tile, affine: tileAffine(tile.key, project) }))
}
