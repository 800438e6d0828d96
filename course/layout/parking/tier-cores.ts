/** Finds the flat parts of a car park, one for each of its tiers. */
import type { Point } from '../../geometry/point'
import { fitGridPlane, type HeightPlane, heightOn } from '../ground/height-plane'
import { cellBeside, sides, type TierGrid } from './tier-grid'

export interface TierCore {
  /**
   * Indices into the grid, row * w + column.
   */
  cells: number[]
  plane: HeightPlane
  /** In columns and rows. */
  centre: Point
}

/** Rise per metre of the smoothed ground. */
const steepestFlat = 0.08
/**
 * Half of what a core needs, because regions can still merge: two level ones of 130 cells make a
 * core of 260, while one alone is dropped.
 */
const fewestRegionCells = 125
const fewestCoreCells = 250
/** Planes no farther apart than this are one tier. */
export const sameLevelM = 0.5

export function tierCoresOf(grid: TierGrid): TierCore[] {
  const regions = flatRegions(grid)
    .filter(cells => cells.length >= fewestRegionCells)
    .map(cells => coreOf(cells, grid))
  return mergeLevelCores(regions, grid).filter(({ cells }) => cells.length >= fewestCoreCells)
}

/**
 * Needs at least one cell, or the centre becomes NaN.
 */
function coreOf(cells: number[], { w, heights }: TierGrid): TierCore {
  let column = 0
  let row = 0
  for (const cell of cells) {
    column += cell % w
    row += Math.floor(cell / w)
  }
  return {
    cells,
    plane: fitGridPlane(cells, w, heights),
    centre: [column / cells.length, row / cells.length],
  }
}

function mergeLevelCores(cores: TierCore[], grid: TierGrid): TierCore[] {
  // Each merge changes a plane, a centre and the order by size, so the search starts over. It ends
  // because every round leaves one core fewer.
  for (;;) {
    cores.sort((a, b) => b.cells.length - a.cells.length)
    const pair = firstLevelPair(cores)
    if (!pair) return cores
    const [kept, merged] = pair
    cores[kept] = coreOf([...cores[kept]!.cells, ...cores[merged]!.cells], grid)
    // The merged index is always the higher of the two, so removing it does not shift the kept
    // one.
    cores.splice(merged, 1)
  }
}

function firstLevelPair(cores: readonly TierCore[]): [number, number] | undefined {
  for (const [i, a] of cores.entries()) {
    for (let j = i + 1; j < cores.length; j++) {
      const b = cores[j]!
      if (planeGap(a.plane, b.plane, a.centre, b.centre) <= sameLevelM) return [i, j]
    }
  }
  return undefined
}

/** How far apart two planes are on average at two places. */
export function planeGap(a: HeightPlane, b: HeightPlane, p: Point, q: Point): number {
  // Measured at both centres, so tilted planes that happen to cross near one of them are not taken
  // for level. Gaps of 0.2 and 0.6 average 0.4 and still merge.
  const gapAt = (point: Point) => Math.abs(heightOn(a, point) - heightOn(b, point))
  return (gapAt(p) + gapAt(q)) / 2
}

/** Connected cells that are flat and lie among flat ones. */
function flatRegions(grid: TierGrid): number[][] {
  const { w, h } = grid
  const flat = flatCells(grid)
  // Keeps flat cells whose four neighbours are flat too. Strips one or two cells wide vanish,
  // which cuts thin links between tiers.
  const open = new Uint8Array(w * h)
  for (let row = 1; row < h - 1; row++) {
    for (let cell = row * w + 1; cell < row * w + w - 1; cell++) {
      if (flat[cell] && flat[cell - 1] && flat[cell + 1] && flat[cell - w] && flat[cell + w]) {
        open[cell] = 1
      }
    }
  }
  const regions: number[][] = []
  for (let first = 0; first < open.length; first++) {
    if (!open[first]) continue
    // Cleared as soon as a cell is queued, here and below, so that none enters a region twice.
    open[first] = 0
    const region = [first]
    // The loop also visits cells pushed while it runs, which makes the region its own queue.
    for (const cell of region) {
      for (const side of sides) {
        const next = cellBeside(grid, cell, side)
        if (next < 0 || !open[next]) continue
        open[next] = 0
        region.push(next)
      }
    }
    regions.push(region)
  }
  return regions
}

function flatCells(grid: TierGrid): Uint8Array {
  const { w, h, inside } = grid
  const smooth = smoothedHeights(grid)
  const flat = new Uint8Array(w * h)
  for (let row = 1; row < h - 1; row++) {
    for (let cell = row * w + 1; cell < row * w + w - 1; cell++) {
      if (!inside[cell]) continue
      // Neighbours on either side are two metres apart, hence the halving. Slopes of 0.05 across
      // and 0.07 down combine to 0.086, which is too steep although each alone would pass.
      const across = (smooth[cell + 1]! - smooth[cell - 1]!) / 2
      const down = (smooth[cell + w]! - smooth[cell - w]!) / 2
      if (Math.sqrt(across * across + down * down) < steepestFlat) flat[cell] = 1
    }
  }
  return flat
}

function smoothedHeights({ w, h, heights }: TierGrid): Float64Array {
  const smooth = new Float64Array(w * h)
  for (let row = 0; row < h; row++) {
    for (let column = 0; column < w; column++) {
      let sum = 0
      let count = 0
      // The window is cut off at the grid's edge, so a corner averages four cells instead of nine.
      // Heights outside the car park count as well.
      for (let y = Math.max(0, row - 1); y <= Math.min(h - 1, row + 1); y++) {
        for (let x = Math.max(0, column - 1); x <= Math.min(w - 1, column + 1); x++) {
          sum += heights[y * w + x]!
          count++
        }
      }
      smooth[row * w + column] = sum / count
    }
  }
  return smooth
}
