/** Planes laid through the ground by least squares. */

import { ringBounds } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'

/** The height at x, y is a · x + b · y + c. */
export interface HeightPlane {
  /**
   * Slopes are per unit of x and y, which are grid cells after fitGridPlane and canvas units after
   * fitRingPlane. Points passed to heightOn must use the same units.
   */
  a: number
  b: number
  c: number
}

export type Ground = Pick<CanvasHeightmap, 'sample'>

const latticeM = 2

export function heightOn({ a, b, c }: HeightPlane, [x, y]: Readonly<Point>): number {
  return a * x + b * y + c
}

/** In cells of the grid, from its column and row 0. */
export function fitGridPlane(
  cells: readonly number[],
  gridWidth: number,
  heights: ArrayLike<number>,
): HeightPlane {
  // Cells are numbered row by row: in a grid 10 wide, cell 25 is column 5, row 2.
  return fitPlane(
    cells.length,
    index => cells[index]! % gridWidth,
    index => Math.floor(cells[index]! / gridWidth),
    index => heights[cells[index]!]!,
  )
}

/**
 * Fits the heights at lattice points inside the ring. A ring too small or thin to hold one gets
 * the level plane at height 0.
 */
export function fitRingPlane(ring: Ring, ground: Ground): HeightPlane {
  const { minX, minY, maxX, maxY } = ringBounds(ring)
  const points: Point[] = []
  // Starting half a step inside the bounds centres the lattice: a width of 10 is read at 1, 3, 5,
  // 7 and 9.
  for (let x = minX + 1; x < maxX; x += latticeM) {
    for (let y = minY + 1; y < maxY; y += latticeM) {
      if (pointInRing([x, y], ring)) points.push([x, y])
    }
  }
  const heights = points.map(([x, y]) => ground.sample(x, y))
  return fitPlane(
    points.length,
    index => points[index]![0],
    index => points[index]![1],
    index => heights[index]!,
  )
}

type Reading = (index: number) => number

/**
 * Takes the means first, then sums products of the offsets from them, which leaves two equations
 * for a and b; c follows because the plane passes through the mean point.
 */
function fitPlane(count: number, x: Reading, y: Reading, height: Reading): HeightPlane {
  if (count === 0) return { a: 0, b: 0, c: 0 }
  let meanX = 0
  let meanY = 0
  let mean = 0
  for (let index = 0; index < count; index++) {
    meanX += x(index) / count
    meanY += y(index) / count
    mean += height(index) / count
  }
  let xx = 0
  let xy = 0
  let yy = 0
  let xh = 0
  let yh = 0
  for (let index = 0; index < count; index++) {
    const dx = x(index) - meanX
    const dy = y(index) - meanY
    const dh = height(index) - mean
    xx += dx * dx
    xy += dx * dy
    yy += dy * dy
    xh += dx * dh
    yh += dy * dh
  }
  const determinant = xx * yy - xy * xy
  // A single point or points in one line leave the tilt undetermined, and dividing would blow up,
  // so the plane is level at the mean height.
  if (Math.abs(determinant) < 1e-9) return { a: 0, b: 0, c: mean }
  // Heights 1, 3, 1, 3 at (0,0), (2,0), (0,2), (2,2) give xx = yy = xh = 4 and xy = yh = 0, so a =
  // 1, b = 0 and c = 2 - 1 = 1.
  const a = (xh * yy - yh * xy) / determinant
  const b = (yh * xx - xh * xy) / determinant
  return { a, b, c: mean - a * meanX - b * meanY }
}
