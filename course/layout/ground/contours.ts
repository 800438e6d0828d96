/**
 * Traces the zero level of a signed field (below 0 is inside) back into rings. The field
 * must be 0 or above on every border sample; then all contours close.
 */

import { ringBounds } from '../../geometry/canvas-geometry'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { simplifyRing } from '../../geometry/simplify-line'
import type { RasterGrid } from './raster-grid'

export interface ContourRing {
  ring: Ring
  /** Grows with the edge where tracing began; decides between rings of equal area. */
  order: number
}

export interface NestedContour extends ContourRing {
  area: number
  /** 0 for an outline, 1 for a hole in it, 2 for an island in that hole, and so on. */
  depth: number
}

export interface DepthRing {
  points: Ring
  depth: number
}

const top = 0
const right = 1
const bottom = 2
const left = 3

/** Which sides of a cell a contour joins, by the corners inside: 1, 2, 4, 8 clockwise. */
const cellSegments: number[][] = [
  [],
  [top, left],
  [top, right],
  [left, right],
  [right, bottom],
  [],
  [top, bottom],
  [bottom, left],
  [bottom, left],
  [top, bottom],
  [],
  [right, bottom],
  [left, right],
  [top, right],
  [top, left],
  [],
]
// Two opposite corners are inside: either the outer corners are cut off, or the inner ones.
const saddleAroundSecond = [top, right, bottom, left]
const saddleAroundFirst = [top, left, right, bottom]

export function traceContours(grid: RasterGrid, field: Float32Array): ContourRing[] {
  const { w, h, cell, originX, originY } = grid
  const edgeIds: number[] = []
  const points: Point[] = []
  const firstLinks: number[] = []
  const secondLinks: number[] = []

  const newEdge = (id: number, from: number, to: number): number => {
    const column = from % w
    const row = (from - column) / w
    const p = field[from]!
    const t = p / (p - field[to]!)
    const isRowEdge = to === from + 1
    points.push([
      originX + (isRowEdge ? column + t : column) * cell,
      originY + (isRowEdge ? row : row + t) * cell,
    ])
    firstLinks.push(-1)
    secondLinks.push(-1)
    return edgeIds.push(id) - 1
  }
  const link = (from: number, to: number) => {
    if (firstLinks[from]! < 0) firstLinks[from] = to
    else secondLinks[from] = to
  }

  // The crossed edges that the next cells share with those already seen.
  let upper = new Int32Array(w).fill(-1)
  let lower = new Int32Array(w).fill(-1)
  const sides = [-1, -1, -1, -1]
  for (let row = 0; row < h - 1; row++) {
    lower.fill(-1)
    let leftEdge = -1
    let corners = (field[row * w]! < 0 ? 2 : 0) | (field[(row + 1) * w]! < 0 ? 4 : 0)
    for (let column = 0; column < w - 1; column++) {
      const at = row * w + column
      // The last cell's right corners are this one's left corners.
      corners =
        ((corners & 2) >> 1) |
        ((corners & 4) << 1) |
        (field[at + 1]! < 0 ? 2 : 0) |
        (field[at + w + 1]! < 0 ? 4 : 0)
      if (corners === 0 || corners === 15) {
        leftEdge = -1
        continue
      }
      let segments = cellSegments[corners]!
      if (corners === 5 || corners === 10) {
        const centre = field[at]! + field[at + 1]! + field[at + w]! + field[at + w + 1]!
        segments = (corners === 5) === centre < 0 ? saddleAroundSecond : saddleAroundFirst
      }
      sides[top] = upper[column]!
      sides[right] = -1
      sides[bottom] = -1
      sides[left] = leftEdge
      for (const side of segments) {
        if (sides[side]! >= 0) continue
        if (side === top) sides[top] = newEdge(at, at, at + 1)
        else if (side === right) sides[right] = newEdge(w * h + at + 1, at + 1, at + w + 1)
        else if (side === bottom) sides[bottom] = newEdge(at + w, at + w, at + w + 1)
        else sides[left] = newEdge(w * h + at, at, at + w)
      }
      for (let index = 0; index < segments.length; index += 2) {
        const from = sides[segments[index]!]!
        const to = sides[segments[index + 1]!]!
        link(from, to)
        link(to, from)
      }
      lower[column] = sides[bottom]!
      leftEdge = sides[right]!
    }
    ;[upper, lower] = [lower, upper]
  }

  const rings: ContourRing[] = []
  const visited = new Uint8Array(points.length)
  for (let start = 0; start < points.length; start++) {
    const ring: Ring = []
    let previous = -1
    let edge = start
    while (edge >= 0 && visited[edge] === 0) {
      visited[edge] = 1
      ring.push(points[edge]!)
      const next = firstLinks[edge] === previous ? secondLinks[edge]! : firstLinks[edge]!
      previous = edge
      edge = next
    }
    if (ring.length >= 3) rings.push({ ring, order: edgeIds[start]! - w * h - 1 })
  }
  return rings
}

/** Larger rings first, each with its depth among the others. */
export function nestContours(contours: readonly ContourRing[]): NestedContour[] {
  const nested = contours
    .map(contour => ({
      ...contour,
      area: ringArea(contour.ring),
      box: ringBounds(contour.ring),
      depth: 0,
    }))
    .sort((a, b) => b.area - a.area || a.order - b.order)
  for (const [index, contour] of nested.entries()) {
    const point = contour.ring[0]!
    for (let outer = 0; outer < index; outer++) {
      const { box, ring } = nested[outer]!
      if (point[0] < box.minX || point[0] > box.maxX) continue
      if (point[1] < box.minY || point[1] > box.maxY) continue
      if (pointInRing(point, ring)) contour.depth++
    }
  }
  return nested
}

export function contourRings(grid: RasterGrid, field: Float32Array): DepthRing[] {
  return nestContours(traceContours(grid, field)).map(({ ring, depth }) => ({
    points: simplifyRing(ring, 1.5 * grid.cell),
    depth,
  }))
}

/** Outlines and islands as traced, without the holes. */
export function outerContours(grid: RasterGrid, field: Float32Array): Ring[] {
  return nestContours(traceContours(grid, field))
    .filter(({ depth }) => depth % 2 === 0)
    .map(({ ring }) => ring)
}
