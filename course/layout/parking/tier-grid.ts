/** A car park as a grid of square metres, turned to lie along its tiers. */
import { ringBounds } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { type Polygon, unionPolygons } from '../../geometry/polygon-operations'
import type { Ground } from '../ground/height-plane'
import { emptyMask, fillRingCells } from '../ground/raster-grid'

export interface TierGrid {
  w: number
  h: number
  /** 1 where a cell's centre lies in the car park. */
  inside: Uint8Array
  heights: Float64Array
  /** From columns and rows, counted at the corners of cells, to the canvas. */
  toCanvas: (column: number, row: number) => Point
}

const marginM = 3
const mostCells = 4_000_000

/** None for car parks too large to search. */
export function tierGridOf(
  outer: Ring,
  holes: readonly Ring[],
  ground: Ground,
  angle: number,
): TierGrid | undefined {
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const turned = (ring: Ring) => ring.map(([x, y]): Point => [x * cos + y * sin, y * cos - x * sin])
  const turnedOuter = turned(outer)
  const { minX, minY, maxX, maxY } = ringBounds(turnedOuter)
  const left = minX - marginM
  const top = minY - marginM
  const w = Math.ceil(maxX + marginM - left)
  const h = Math.ceil(maxY + marginM - top)
  if (!(w * h <= mostCells)) return undefined

  const centres = { cell: 1, originX: left + 0.5, originY: top + 0.5, w, h }
  const inside = emptyMask(centres)
  fillRingCells(centres, [turnedOuter], inside)
  fillRingCells(centres, holes.map(turned), inside, 0)

  const toCanvas = (column: number, row: number): Point => {
    const u = left + column
    const v = top + row
    return [u * cos - v * sin, u * sin + v * cos]
  }
  const heights = new Float64Array(w * h)
  for (let row = 0; row < h; row++) {
    for (let column = 0; column < w; column++) {
      heights[row * w + column] = ground.sample(...toCanvas(column + 0.5, row + 0.5))
    }
  }
  return { w, h, inside, heights, toCanvas }
}

/** Left, right, up and down: the order decides between neighbours that are equally near. */
export const sides = [0, 1, 2, 3] as const

/** The cell on that side, or -1 beyond the grid. */
export function cellBeside(
  { w, h }: Pick<TierGrid, 'w' | 'h'>,
  cell: number,
  side: (typeof sides)[number],
): number {
  switch (side) {
    case 0:
      return cell % w > 0 ? cell - 1 : -1
    case 1:
      return cell % w < w - 1 ? cell + 1 : -1
    case 2:
      return cell >= w ? cell - w : -1
    case 3:
      return cell < w * (h - 1) ? cell + w : -1
  }
}

/** Outlines, in columns and rows, of the cells that pass. */
export function runsToPolygons(passes: (cell: number) => boolean, w: number, h: number): Polygon[] {
  const rectangles: Polygon[] = []
  for (let row = 0; row < h; row++) {
    let start = -1
    for (let column = 0; column <= w; column++) {
      const passed = column < w && passes(row * w + column)
      if (passed && start < 0) start = column
      if (passed || start < 0) continue
      rectangles.push([
        [
          [start, row],
          [column, row],
          [column, row + 1],
          [start, row + 1],
        ],
      ])
      start = -1
    }
  }
  return unionPolygons(rectangles)
}
