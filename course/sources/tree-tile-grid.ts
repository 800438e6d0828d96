/**
 * The world-wide grid of tree tiles: 1200 rows per degree of latitude, with as many
 * columns as keep tiles about square. A tree stands on one of 16384 steps per axis.
 */
export interface TreeTileKey {
  y: number
  x: number
}

export interface TreeTileBounds {
  minLon: number
  maxLon: number
  minLat: number
  maxLat: number
}

const rowsPerDegree = 1200
const firstRow = -90 * rowsPerDegree
const lastRow = 90 * rowsPerDegree - 1
const steps = 16384

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

/** The number of columns in a row. */
export function treeTileColumns(row: number): number {
  const middle = (((row + 0.5) / rowsPerDegree) * Math.PI) / 180
  return Math.max(1, Math.round(360 * rowsPerDegree * Math.cos(middle)))
}

export function treeTileBounds({ y, x }: TreeTileKey): TreeTileBounds {
  const columns = treeTileColumns(y)
  return {
    minLon: (x / columns) * 360 - 180,
    maxLon: ((x + 1) / columns) * 360 - 180,
    minLat: y / rowsPerDegree,
    maxLat: (y + 1) / rowsPerDegree,
  }
}

export function treeTilePosition(lon: number, lat: number) {
  const y = clamp(Math.floor(lat * rowsPerDegree), firstRow, lastRow)
  const columns = treeTileColumns(y)
  const turn = (lon + 180) / 360
  const column = (turn - Math.floor(turn)) * columns
  const x = Math.min(columns - 1, Math.floor(column))
  const north = clamp(lat * rowsPerDegree - y, 0, 1)
  return {
    tile: { y, x },
    xq: clamp(Math.floor((column - x) * steps), 0, steps - 1),
    yq: Math.min(steps - 1, Math.floor(north * steps)),
  }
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
