/** What trees are planted clear of, filed so that each place asks only what is near. */

import { addTo } from '../../basics/add-to'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import { pointSegmentDistance, ringBounds } from '../../geometry/canvas-geometry'
import { insideTest } from '../../geometry/inside-test'
import { outlineDistance } from '../../geometry/outline-distance'
import type { AxisBox, Line, Point, Ring } from '../../geometry/point'

export interface PlantingObstacles {
  houses: readonly Ring[]
  /** Ground to keep clear. */
  areas: readonly Ring[]
  water: readonly Ring[]
  lines: readonly PlantingLine[]
  /** Trees that already stand. */
  trees: readonly Point[]
  /**
   * In metres; indexPlantingObstacles puts 6 when it is left out.
   */
  treeClearM?: number
}

export interface PlantingLine {
  points: Line
  /**
   * The bare half width. The metre of clearance is added only when the line's segments are filed,
   * so it must not be included here.
   */
  halfWidthM: number
}

interface Boxed<Item> {
  item: Item
  box: AxisBox
}

export interface IndexedPlantingObstacles {
  /**
   * plantingPoints looks for this key to tell an indexed set from a plain one, which it would
   * index first.
   */
  indexed: true
  houses: readonly Boxed<Ring>[]
  areas: readonly Boxed<Ring>[]
  water: readonly Boxed<Ring>[]
  lines: readonly Boxed<PlantingLine>[]
  trees: readonly Point[]
  treeClearM: number
}

export const noPlantingObstacles: PlantingObstacles = {
  houses: [],
  areas: [],
  water: [],
  lines: [],
  trees: [],
}

/** Worth doing once where many areas are planted around the same obstacles. */
export function indexPlantingObstacles(obstacles: PlantingObstacles): IndexedPlantingObstacles {
  const boxed = (rings: readonly Ring[]) =>
    rings.map(ring => ({ item: ring, box: ringBounds(ring) }))
  return {
    indexed: true,
    houses: boxed(obstacles.houses),
    areas: boxed(obstacles.areas),
    water: boxed(obstacles.water),
    lines: obstacles.lines.map(line => ({ item: line, box: ringBounds(line.points) })),
    trees: obstacles.trees,
    treeClearM: obstacles.treeClearM ?? 6,
  }
}

/**
 * The reach is the distance in metres that a new tree must keep from the obstacle, with any half
 * width of a line already in it.
 */
type PlantingObstacle =
  | { kind: 'ring'; ring: Ring; reach: number }
  | { kind: 'segment'; a: Point; b: Point; reach: number }
  | { kind: 'tree'; at: Point; reach: number }

/** A lake with thousands of points may lie beside hundreds of woods. */
const outlineOf = memoizePerRecord((ring: Ring) => ({
  box: ringBounds(ring),
  isInside: insideTest(ring),
  distanceTo: outlineDistance(ring),
}))

/**
 * Side of a square cell in metres.
 */
const CELL_M = 16

/**
 * Files each obstacle under every cell that its bounding box, grown by its reach, touches. A
 * lookup therefore reads a single cell and misses nothing, but may return obstacles that are not
 * near enough; isBlocked or isCovered makes the exact test.
 */
export class PlantingObstacleGrid {
  readonly cols: number
  readonly rows: number
  readonly cells = new Map<number, PlantingObstacle[]>()

  constructor(private readonly box: AxisBox) {
    // The extra column takes points on the far edge: a box 32 m wide has columns 0 to 2, and x =
    // maxX falls in column 2.
    this.cols = Math.floor((box.maxX - box.minX) / CELL_M) + 1
    this.rows = Math.floor((box.maxY - box.minY) / CELL_M) + 1
  }

  addRing(ring: Ring, reach: number): void {
    this.file({ kind: 'ring', ring, reach }, outlineOf(ring).box)
  }

  addSegment(a: Point, b: Point, reach: number): void {
    this.file({ kind: 'segment', a, b, reach }, ringBounds([a, b]))
  }

  addTree(at: Point, reach: number): void {
    this.file({ kind: 'tree', at, reach }, ringBounds([at]))
  }

  /** The obstacles that may reach the point. */
  at([x, y]: Point): readonly PlantingObstacle[] {
    const column = this.column(x)
    const row = this.row(y)
    // Without this check a column of -1 would give the key of the last cell in the row before.
    const outside = column < 0 || column >= this.cols || row < 0 || row >= this.rows
    return (!outside && this.cells.get(row * this.cols + column)) || []
  }

  private column(x: number): number {
    return Math.floor((x - this.box.minX) / CELL_M)
  }

  private row(y: number): number {
    return Math.floor((y - this.box.minY) / CELL_M)
  }

  private file(obstacle: PlantingObstacle, { minX, minY, maxX, maxY }: AxisBox): void {
    const { reach } = obstacle
    // Clamping both ends keeps keys within the grid. In a box from 0 to 100, a house from x = 10
    // to 30 with a reach of 1.5 goes into columns 0 and 1. For an obstacle wholly outside, the
    // start passes the end and nothing is filed.
    const lastColumn = Math.min(this.cols - 1, this.column(maxX + reach))
    const lastRow = Math.min(this.rows - 1, this.row(maxY + reach))
    for (let row = Math.max(0, this.row(minY - reach)); row <= lastRow; row++) {
      for (let column = Math.max(0, this.column(minX - reach)); column <= lastColumn; column++) {
        const key = row * this.cols + column
        addTo(this.cells, key, obstacle)
      }
    }
  }
}

export function isBlocked(point: Point, obstacle: PlantingObstacle): boolean {
  switch (obstacle.kind) {
    case 'ring': {
      const { isInside, distanceTo } = outlineOf(obstacle.ring)
      // Both tests are needed: far inside a lake the outline is a long way off, yet the point is
      // blocked.
      return isInside(point) || distanceTo(point) <= obstacle.reach
    }
    case 'segment':
      return pointSegmentDistance(point, obstacle.a, obstacle.b) <= obstacle.reach
    case 'tree': {
      const [x, y] = obstacle.at
      // Unlike the other kinds, a tree exactly at the reach does not block.
      return Math.hypot(point[0] - x, point[1] - y) < obstacle.reach
    }
  }
}

/** Whether the point lies on the obstacle itself, leaving the clearance around a line aside. */
export function isCovered(point: Point, obstacle: PlantingObstacle, lineClearM: number): boolean {
  if (obstacle.kind === 'ring') return outlineOf(obstacle.ring).isInside(point)
  if (obstacle.kind === 'tree') return false
  // lineClearM must equal the clearance that was added on filing. A half width of 3 is filed with
  // a reach of 4, and 4 - 1 gives the bare 3 again.
  return pointSegmentDistance(point, obstacle.a, obstacle.b) <= obstacle.reach - lineClearM
}
