/**
 * Tree tiles lie on the finest grid of terrain tiles: 1200 rows per degree of latitude, with
 * as many columns as keep tiles about square. A tree stands on one of 16384 steps per axis.
 */
import type { GeoBox } from '../../catalogs/canvas-plan'
import {
  type TerrainTileKey,
  terrainColumnCount,
  terrainRowsPerDegree,
  terrainTileBounds,
  terrainTileKeyAt,
  worldFraction,
} from '../terrain/terrain-grid'

export interface TreeTileKey {
  y: number
  x: number
}

const level = 0
const rowsPerDegree = terrainRowsPerDegree(level)
const steps = 16384

export function terrainKeyOf({ y, x }: TreeTileKey): TerrainTileKey {
  return { level, y, x }
}

/** The number of columns in a row. */
export function treeTileColumns(row: number): number {
  return terrainColumnCount(level, row)
}

export function treeTileBounds(tile: TreeTileKey): GeoBox {
  return terrainTileBounds(terrainKeyOf(tile))
}

export function treeTilePosition(lon: number, lat: number) {
  const { y, x } = terrainTileKeyAt(level, lon, lat)
  const east = worldFraction(lon) * treeTileColumns(y) - x
  const north = lat * rowsPerDegree - y
  return { tile: { y, x }, xq: stepAt(east), yq: stepAt(north) }
}

function stepAt(fraction: number): number {
  return Math.min(steps - 1, Math.max(0, Math.floor(fraction * steps)))
}

/** How far into its tile a step's centre lies, from 0 to 1. */
export function stepFraction(step: number): number {
  return (step + 0.5) / steps
}

/** The centre of the step. */
export function treeLonLat({ y, x }: TreeTileKey, xq: number, yq: number) {
  return {
    lon: ((x + stepFraction(xq)) / treeTileColumns(y)) * 360 - 180,
    lat: (y + stepFraction(yq)) / rowsPerDegree,
  }
}

export function treeTileKey({ y, x }: TreeTileKey): string {
  return `${y}:${x}`
}

/** Two trees on the same step share an id. */
export function treeId(tile: TreeTileKey, { xq, yq }: { xq: number; yq: number }): string {
  return `${treeTileKey(tile)}:${yq}:${xq}`
}

export function treeIdAt(lon: number, lat: number): string {
  const { tile, ...step } = treeTilePosition(lon, lat)
  return treeId(tile, step)
}
