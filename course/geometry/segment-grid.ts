/** Finds the stretches of an edge that run along one of many lines, such as fences. */
import { addTo } from '../basics/add-to'
import { clampToBox, grownBox, ringBounds } from './canvas-geometry'
import type { AxisBox, Line, Point } from './point'

export interface AlongStretch {
  /** From where to where on the edge, in metres. */
  lo: number
  hi: number
  seg: number
}

const cellM = 20
const columnKey = 1_048_576
const shortestSegmentM = 1e-6
/** A misplaced node a thousand kilometres away would ask for more cells than memory holds. */
const longestInCellsM = 2000
/** The sine of 15 degrees. */
const largestSine = 0.25881904510252074

export class SegmentGrid {
  readonly segs: [Point, Point][] = []
  readonly grid = new Map<number, number[]>()
  /** Segments too long for the cells; they count as near to everything. */
  private readonly long: number[] = []
  /** No cell outside it holds a segment. */
  private readonly box: AxisBox

  constructor(
    lines: readonly Line[],
    readonly alongM = 3,
  ) {
    const ends: Point[] = []
    for (const line of lines) {
      for (let index = 1; index < line.length; index++) {
        const a = line[index - 1]!
        const b = line[index]!
        const length = Math.hypot(b[0] - a[0], b[1] - a[1])
        if (length < shortestSegmentM) continue
        const seg = this.segs.push([a, b]) - 1
        if (length > longestInCellsM) {
          this.long.push(seg)
          continue
        }
        ends.push(a, b)
        for (const key of this.cells(a, b)) {
          addTo(this.grid, key, seg)
        }
      }
    }
    this.box = grownBox(ringBounds(ends), 2 * alongM + cellM)
  }

  get isEmpty(): boolean {
    return this.segs.length === 0
  }

  private *cells(a: Point, b: Point): Generator<number> {
    const cellOf = (value: number) => Math.floor(value / cellM)
    const [minX, maxX] = [Math.min(a[0], b[0]) - this.alongM, Math.max(a[0], b[0]) + this.alongM]
    const [minY, maxY] = [Math.min(a[1], b[1]) - this.alongM, Math.max(a[1], b[1]) + this.alongM]
    for (let i = cellOf(minX); i <= cellOf(maxX); i++) {
      for (let j = cellOf(minY); j <= cellOf(maxY); j++) yield i * columnKey + j
    }
  }

  /** The places of the segments about a box, in order. */
  near(min: Point, max: Point): number[] {
    if (this.grid.size === 0) return [...this.long]
    const found = new Set(this.long)
    // A misplaced node of the boundary may lie as far away.
    for (const key of this.cells(clampToBox(min, this.box), clampToBox(max, this.box))) {
      for (const seg of this.grid.get(key) ?? []) found.add(seg)
    }
    return [...found].sort((a, b) => a - b)
  }

  alongWith(a: Point, b: Point): AlongStretch[] {
    const length = Math.hypot(b[0] - a[0], b[1] - a[1])
    const u: Point = [(b[0] - a[0]) / length, (b[1] - a[1]) / length]
    return this.near(a, b).flatMap(seg => {
      const range = this.rangeAlong(seg, a, u)
      if (!range) return []
      const lo = Math.max(0, range[0])
      const hi = Math.min(length, range[1])
      return lo < hi ? [{ lo, hi, seg }] : []
    })
  }

  /** Where the segment keeps within reach of the line through `a` in direction `u`. */
  private rangeAlong(seg: number, a: Point, u: Point): [number, number] | undefined {
    const [p, q] = this.segs[seg]!
    const dx = q[0] - p[0]
    const dy = q[1] - p[1]
    if (Math.abs(u[0] * dy - u[1] * dx) / Math.hypot(dx, dy) > largestSine) return undefined
    const [start, startSide] = inEdge(p, a, u)
    const [end, endSide] = inEdge(q, a, u)
    if (Math.abs(end - start) <= 1e-9) return undefined
    const slope = (endSide - startSide) / (end - start)
    let range: [number, number] = [Math.min(start, end), Math.max(start, end)]
    if (Math.abs(slope) < 1e-12) return Math.abs(startSide) <= this.alongM ? range : undefined
    const reached = [-this.alongM, this.alongM]
      .map(side => start + (side - startSide) / slope)
      .sort((m, n) => m - n)
    range = [Math.max(range[0], reached[0]!), Math.min(range[1], reached[1]!)]
    return range[0] < range[1] ? range : undefined
  }

  /** The segment's point that lies a distance `t` beyond `a` in direction `u`. */
  pointAt(seg: number, a: Point, u: Point, t: number): Point {
    const [p, q] = this.segs[seg]!
    const [start] = inEdge(p, a, u)
    const [end] = inEdge(q, a, u)
    const fraction = (t - start) / (end - start)
    return [p[0] + (q[0] - p[0]) * fraction, p[1] + (q[1] - p[1]) * fraction]
  }
}

/** Along the edge and to its side. */
function inEdge([x, y]: Point, a: Point, u: Point): [number, number] {
  const dx = x - a[0]
  const dy = y - a[1]
  return [dx * u[0] + dy * u[1], dy * u[0] - dx * u[1]]
}
