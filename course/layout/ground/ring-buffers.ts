/** Grows, widens and joins rings and lines on the sample grid. */

import { cleanRing } from '../../geometry/clean-ring'
import type { Line, Point, Ring } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import { contourRings, type DepthRing } from './contours'
import { distanceField } from './distance-field'
import { emptyMask, fillRings, markLines, type RasterGrid, ringRasterGrid } from './raster-grid'

export function cleanRings(rings: readonly Ring[]): Ring[] {
  return rings.map(ring => cleanRing(ring)).filter(ring => ringArea(ring) > 0)
}

/** The distance from every sample to the nearest of some rings, 0 inside them. */
export function distanceToRings(grid: RasterGrid, rings: readonly Ring[]): Float32Array {
  const mask = emptyMask(grid)
  fillRings(grid, rings, mask)
  return distanceField(grid, mask)
}

export function distanceToLines(grid: RasterGrid, lines: readonly Line[]): Float32Array {
  const mask = emptyMask(grid)
  markLines(grid, lines, mask)
  return distanceField(grid, mask)
}

/** Turns distances into a field that is inside up to the reach. Changes it in place. */
function reachField(distances: Float32Array, reach: number): Float32Array {
  for (let index = 0; index < distances.length; index++) distances[index]! -= reach
  return distances
}

function withoutHoles(rings: readonly DepthRing[]): Ring[] {
  return rings.filter(({ depth }) => depth % 2 === 0).map(({ points }) => points)
}

/** The rings grown outward by a distance, with the holes left between them. */
export function offsetRings(rings: readonly Ring[], distance: number): DepthRing[] {
  const cleaned = cleanRings(rings)
  if (cleaned.length === 0) return []
  const grid = ringRasterGrid(cleaned, distance)
  return contourRings(grid, reachField(distanceToRings(grid, cleaned), distance))
}

export function growRings(rings: readonly Ring[], distance: number): Ring[] {
  return withoutHoles(offsetRings(rings, distance))
}

export function bufferLines(lines: readonly Line[], distance: number): Ring[] {
  const drawn = lines.filter(line => line.length >= 2)
  if (drawn.length === 0) return []
  const grid = ringRasterGrid(drawn, distance)
  return withoutHoles(contourRings(grid, reachField(distanceToLines(grid, drawn), distance)))
}

/** Joins rings with others that are grown by a reach of their own; at least one must be given. */
export function unionReaches(
  base: readonly Ring[],
  reaches: readonly { rings: readonly Ring[]; reachM: number }[],
): Ring[] {
  const joined = reaches.filter(({ rings }) => rings.length > 0)
  const widest = Math.max(...joined.map(({ reachM }) => reachM))
  const grid = ringRasterGrid([...base, ...joined.flatMap(({ rings }) => rings)], 2 * widest)
  const field = reachField(distanceToRings(grid, base), grid.cell)
  for (const { rings, reachM } of joined) {
    const distances = distanceToRings(grid, rings)
    for (let index = 0; index < field.length; index++) {
      field[index] = Math.min(field[index]!, distances[index]! - reachM)
    }
  }
  return withoutHoles(contourRings(grid, field))
}

/** The line with points added, so that no two are farther apart than the step. */
export function densifyLine(line: Line, step: number): Line {
  const dense: Line = line.slice(0, 1)
  for (let index = 1; index < line.length; index++) {
    const [ax, ay] = line[index - 1]!
    const [bx, by] = line[index]!
    const count = Math.max(1, Math.ceil(Math.hypot(bx - ax, by - ay) / step))
    for (let part = 1; part < count; part++) {
      const point: Point = [ax + ((bx - ax) * part) / count, ay + ((by - ay) * part) / count]
      dense.push(point)
    }
    dense.push([bx, by])
  }
  return dense
}
