/**
 * The sample grid that ground bands and grown outlines are computed on. Samples are
 * points, not squares: a ring or line marks the sample nearest to it.
 */
import { ringBounds } from '../../geometry/canvas-geometry'
import type { Line, Point, Ring } from '../../geometry/point'

export interface RasterGrid {
  /** Metres from one sample to the next. */
  cell: number
  /** Where sample 0, 0 stands on the canvas. */
  originX: number
  originY: number
  w: number
  h: number
  /** Whole samples by which burnt rings are shifted. */
  i0?: number
  j0?: number
}

/** 2048 samples on the long side, less the closing one and two spare cells at each end. */
const longestSteps = 2043

/**
 * A grid over some rings or lines. The two cells beyond the margin keep every field that
 * reaches no farther positive along the border, so that its contours close.
 */
export function ringRasterGrid(lines: readonly Line[], margin: number): RasterGrid {
  const { minX, minY, maxX, maxY } = ringBounds(lines.flat())
  const extent = Math.max(maxX - minX, maxY - minY) + 2 * margin
  const cell = Math.max(1, extent / longestSteps)
  const pad = margin + 2 * cell
  return {
    cell,
    originX: minX - pad,
    originY: minY - pad,
    w: Math.ceil((maxX - minX + 2 * pad) / cell) + 1,
    h: Math.ceil((maxY - minY + 2 * pad) / cell) + 1,
  }
}

export function emptyMask({ w, h }: RasterGrid): Uint8Array {
  return new Uint8Array(w * h)
}

/** Writes the value into every sample inside a ring; later rings overwrite earlier ones. */
export function fillRingCells(
  grid: RasterGrid,
  rings: readonly Ring[],
  mask: Uint8Array,
  value = 1,
): void {
  const { w, h } = grid
  for (const ring of rings) {
    const crossings: number[][] = []
    let [previousX, previousY] = samplePosition(grid, ring.at(-1) ?? [0, 0])
    for (const point of ring) {
      const [x, y] = samplePosition(grid, point)
      const top = Math.max(0, Math.ceil(Math.min(y, previousY)))
      const end = Math.min(h, Math.ceil(Math.max(y, previousY)))
      const slope = (x - previousX) / (y - previousY)
      for (let row = top; row < end; row++) {
        const crossing = previousX + (row - previousY) * slope
        const known = crossings[row]
        if (known) known.push(crossing)
        else crossings[row] = [crossing]
      }
      previousX = x
      previousY = y
    }
    crossings.forEach((row, index) => {
      row.sort((a, b) => a - b)
      for (let pair = 1; pair < row.length; pair += 2) {
        const from = Math.max(0, Math.ceil(row[pair - 1]!))
        const to = Math.min(w, Math.ceil(row[pair]!))
        if (from < to) mask.fill(value, index * w + from, index * w + to)
      }
    })
  }
}

/** Marks the inside of the rings and their nodes, so that even the thinnest leaves a trace. */
export function fillRings(grid: RasterGrid, rings: readonly Ring[], mask: Uint8Array): void {
  fillRingCells(grid, rings, mask)
  for (const ring of rings) {
    for (const point of ring) markSample(grid, mask, ...samplePosition(grid, point))
  }
}

export function markLines(grid: RasterGrid, lines: readonly Line[], mask: Uint8Array): void {
  const { cell, originX, originY } = grid
  for (const line of lines) {
    for (let index = 1; index < line.length; index++) {
      const [ax, ay] = line[index - 1]!
      const [bx, by] = line[index]!
      const steps = Math.max(1, Math.ceil(Math.hypot(bx - ax, by - ay) / (cell / 2)))
      for (let step = 0; step <= steps; step++) {
        const x = ax + ((bx - ax) * step) / steps
        const y = ay + ((by - ay) * step) / steps
        markSample(grid, mask, (x - originX) / cell, (y - originY) / cell)
      }
    }
  }
}

function samplePosition(
  { cell, originX, originY, i0 = 0, j0 = 0 }: RasterGrid,
  [x, y]: Point,
): Point {
  return [(x - originX) / cell - i0, (y - originY) / cell - j0]
}

function markSample({ w, h }: RasterGrid, mask: Uint8Array, x: number, y: number): void {
  const column = Math.round(x)
  const row = Math.round(y)
  if (column >= 0 && column < w && row >= 0 && row < h) mask[row * w + column] = 1
}
