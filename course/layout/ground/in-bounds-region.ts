/**
 * Finds the ground that is in bounds where no boundary is mapped: around the course, up to
 * houses, roads, fences and the canvas edge.
 */
import { addTo } from '../../basics/add-to'
import type { Line, Ring } from '../../geometry/point'
import { contourRings, type DepthRing } from './contours'
import { distanceField } from './distance-field'
import { emptyMask, markLines, type RasterGrid, ringRasterGrid } from './raster-grid'
import { cleanRings, distanceToLines, distanceToRings } from './ring-buffers'

export interface RoadStrip {
  points: Line
  widthM: number
}

/** Always in bounds around the course's surfaces. */
const skirtM = 3
const spareMarginM = 25
/** Houses this close together stand as one cluster ... */
const houseReachM = 25
/** ... whose rim, this deep, stays in bounds. */
const houseRimM = 15
const roadsideM = 4

export function inBoundsRegion(
  courseArea: readonly Ring[],
  houses: readonly Ring[],
  fenceLines: readonly Line[],
  reach: number,
  canvasSize: number,
  roads: readonly RoadStrip[],
): DepthRing[] {
  const course = cleanRings(courseArea)
  if (course.length === 0) return []
  const grid = ringRasterGrid(course, reach + spareMarginM)
  const fromCourse = distanceToRings(grid, course)
  const field = fromCourse.map(distance => distance - reach)

  const raise = (other: Float32Array, from: number, sign: 1 | -1) => {
    for (let index = 0; index < field.length; index++) {
      field[index] = Math.max(field[index]!, sign * (other[index]! - from))
    }
  }
  const fromOpenGround = houseDepth(grid, cleanRings(houses))
  if (fromOpenGround) raise(fromOpenGround, houseRimM, 1)
  const drawnRoads = roads.filter(({ points }) => points.length >= 2)
  for (const [halfWidth, lines] of roadsByHalfWidth(drawnRoads)) {
    raise(distanceToLines(grid, lines), halfWidth, -1)
  }

  const { w, h, cell, originX, originY } = grid
  for (let row = 0; row < h; row++) {
    const y = originY + row * cell
    for (let column = 0; column < w; column++) {
      const index = row * w + column
      const x = originX + column * cell
      const value = Math.min(field[index]!, fromCourse[index]! - skirtM)
      const isOutside = x < 0 || y < 0 || x > canvasSize || y > canvasSize
      field[index] = isOutside ? Math.max(value, cell) : value
    }
  }

  const fences = fenceLines.filter(line => line.length >= 2)
  if (fences.length > 0 || drawnRoads.length > 0) {
    keepConnected(grid, field, fromCourse, fences)
  }
  return contourRings(grid, field)
}

/** How far inside a cluster of houses each sample lies; none without houses. */
function houseDepth(grid: RasterGrid, houses: readonly Ring[]): Float32Array | undefined {
  if (houses.length === 0) return undefined
  const fromHouses = distanceToRings(grid, houses)
  const openGround = emptyMask(grid)
  for (let index = 0; index < openGround.length; index++) {
    if (fromHouses[index]! > houseReachM) openGround[index] = 1
  }
  return distanceField(grid, openGround)
}

/** Roads of nearly the same width share one distance field. */
function roadsByHalfWidth(roads: readonly RoadStrip[]): Map<number, Line[]> {
  const groups = new Map<number, Line[]>()
  for (const { points, widthM } of roads) {
    const halfWidth = Math.round((widthM / 2 + roadsideM) * 4) / 4
    addTo(groups, halfWidth, points)
  }
  return groups
}

/** Puts out of bounds what a fence or road cuts off from the course. */
function keepConnected(
  grid: RasterGrid,
  field: Float32Array,
  fromCourse: Float32Array,
  fences: readonly Line[],
): void {
  const { w, h, cell } = grid
  const fenced = emptyMask(grid)
  markLines(grid, fences, fenced)
  const reached = emptyMask(grid)
  const open = new Int32Array(w * h)
  let count = 0
  const visit = (index: number) => {
    if (reached[index] !== 0 || field[index]! >= 0) return
    reached[index] = 1
    open[count++] = index
  }
  for (let index = 0; index < field.length; index++) {
    const isSkirt = fromCourse[index]! <= skirtM
    if (fenced[index] !== 0 && !isSkirt) field[index] = Math.max(field[index]!, cell)
    if (isSkirt) visit(index)
  }
  while (count > 0) {
    const index = open[--count]!
    const column = index % w
    if (column > 0) visit(index - 1)
    if (column < w - 1) visit(index + 1)
    if (index >= w) visit(index - w)
    if (index < w * (h - 1)) visit(index + w)
  }
  for (let index = 0; index < field.length; index++) {
    if (field[index]! < 0 && reached[index] === 0) field[index] = cell
  }
}
