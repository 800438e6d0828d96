/** Measures and tests of rings, lines and boxes on the course canvas. */

import type { AxisBox, Line, Point, Ring } from './point'
import { type PlanePoint, pointInRing } from './point-in-ring'

/** The outer canvas, grown by a margin on every side. */
export function canvasBox(canvasSize: number, outerCanvasSize: number, margin = 0): AxisBox {
  const reach = Math.max(0, (outerCanvasSize - canvasSize) / 2) + margin
  return { minX: -reach, minY: -reach, maxX: canvasSize + reach, maxY: canvasSize + reach }
}

/** The inner canvas, which the course itself lies on. */
export function innerCanvasBox(canvasSize: number): AxisBox {
  return { minX: 0, minY: 0, maxX: canvasSize, maxY: canvasSize }
}

export function isInBox([x, y]: PlanePoint, { minX, minY, maxX, maxY }: AxisBox): boolean {
  return x >= minX && x <= maxX && y >= minY && y <= maxY
}

/** Whether the boxes have at least a point in common. */
export function boxesMeet(a: AxisBox, b: AxisBox): boolean {
  return a.minX <= b.maxX && a.maxX >= b.minX && a.minY <= b.maxY && a.maxY >= b.minY
}

export function grownBox({ minX, minY, maxX, maxY }: AxisBox, margin: number): AxisBox {
  return { minX: minX - margin, minY: minY - margin, maxX: maxX + margin, maxY: maxY + margin }
}

export function clampToBox([x, y]: Readonly<Point>, box: AxisBox): Point {
  return [Math.min(Math.max(x, box.minX), box.maxX), Math.min(Math.max(y, box.minY), box.maxY)]
}

/** Positive when the ring runs clockwise on screen, where y points down. */
export function ringSignedArea(ring: readonly Point[]): number {
  let sum = 0
  let previous = ring.at(-1)
  for (const point of ring) {
    sum += previous![0] * point[1] - point[0] * previous![1]
    previous = point
  }
  return sum / 2
}

/** The mean of the ring's points. */
export function ringCentroid(ring: readonly Point[]): Point {
  if (ring.length === 0) return [0, 0]
  let x = 0
  let y = 0
  for (const point of ring) {
    x += point[0]
    y += point[1]
  }
  return [x / ring.length, y / ring.length]
}

export function pointInAnyRing(point: Point, rings: readonly Ring[]): boolean {
  return rings.some(ring => pointInRing(point, ring))
}

export function pointSegmentDistance(
  p: Readonly<Point>,
  a: Readonly<Point>,
  b: Readonly<Point>,
): number {
  // Math.hypot is an order of magnitude slower, and curve fitting calls this all the time.
  return Math.sqrt(squaredSegmentDistance(p, a, b))
}

export function squaredSegmentDistance(
  p: Readonly<Point>,
  a: Readonly<Point>,
  b: Readonly<Point>,
): number {
  const t = shareAlongSegment(p, a, b)
  const x = p[0] - (a[0] + (b[0] - a[0]) * t)
  const y = p[1] - (a[1] + (b[1] - a[1]) * t)
  return x * x + y * y
}

/** Where on the segment its nearest point to `p` lies: 0 at `a`, 1 at `b`. */
export function shareAlongSegment(
  p: Readonly<Point>,
  a: Readonly<Point>,
  b: Readonly<Point>,
): number {
  const dx = b[0] - a[0]
  const dy = b[1] - a[1]
  const lengthSquared = dx * dx + dy * dy
  const along = lengthSquared && ((p[0] - a[0]) * dx + (p[1] - a[1]) * dy) / lengthSquared
  return Math.min(1, Math.max(0, along))
}

export function nearestOnSegment(
  p: Readonly<Point>,
  a: Readonly<Point>,
  b: Readonly<Point>,
): Point {
  const t = shareAlongSegment(p, a, b)
  return [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t]
}

/** A copy that ends on its first point. */
export function closeRing(ring: readonly Point[]): Ring {
  const first = ring[0]
  return first && !samePoint(first, ring.at(-1)!) ? [...ring, first] : [...ring]
}

/** A copy without the closing repeat of its first point. */
export function openRing(ring: readonly Point[]): Ring {
  const closed = ring.length > 1 && samePoint(ring[0]!, ring.at(-1)!)
  return closed ? ring.slice(0, -1) : [...ring]
}

/** The box as a closed ring. */
export function boxRing({ minX, minY, maxX, maxY }: AxisBox): Ring {
  return [
    [minX, minY],
    [maxX, minY],
    [maxX, maxY],
    [minX, maxY],
    [minX, minY],
  ]
}

/** The smallest box around the points; of no points, one that holds nothing. */
export function ringBounds(ring: readonly PlanePoint[]): AxisBox {
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
  for (const [x, y] of ring) {
    if (x < bounds.minX) bounds.minX = x
    if (x > bounds.maxX) bounds.maxX = x
    if (y < bounds.minY) bounds.minY = y
    if (y > bounds.maxY) bounds.maxY = y
  }
  return bounds
}

const smallestClippedArea = 1

/** The part of the ring inside the box as one ring; empty when next to nothing is left. */
export function clipRingToBox(ring: readonly Point[], box: AxisBox): Ring {
  if (ring.length < 3) return []
  let clipped = copyInBox(ring, box)
  if (!clipped) {
    clipped = clipToBound(ring, 0, box.minX, x => x >= box.minX)
    clipped = clipToBound(clipped, 0, box.maxX, x => x <= box.maxX)
    clipped = clipToBound(clipped, 1, box.minY, y => y >= box.minY)
    clipped = clipToBound(clipped, 1, box.maxY, y => y <= box.maxY)
  }
  // Points too far apart for numbers have no area, and no ring either.
  return Math.abs(ringSignedArea(clipped)) >= smallestClippedArea ? clipped : []
}

/** Most shapes lie in the box as a whole, and need no clipping. */
function copyInBox(line: readonly Point[], box: AxisBox): Line | undefined {
  const copy: Line = []
  for (const point of line) {
    if (!isInBox(point, box)) return undefined
    copy.push([point[0], point[1]])
  }
  return copy
}

const largestRounding = 1e-6

function clipToBound(
  ring: readonly Point[],
  axis: 0 | 1,
  bound: number,
  isInside: (value: number) => boolean,
): Ring {
  const clipped: Ring = []
  let previous = ring.at(-1)!
  for (const point of ring) {
    const inside = isInside(point[axis])
    if (inside !== isInside(previous[axis])) clipped.push(crossing(previous, point, axis, bound))
    if (inside) clipped.push([point[0], point[1]])
    previous = point
  }
  return clipped
}

// Neighbouring rings run along their common border in opposite directions and must be cut at
// exactly the same point, so the ends are taken in a fixed order.
function crossing(a: Point, b: Point, axis: 0 | 1, bound: number): Point {
  const inOrder = a[0] < b[0] || (a[0] === b[0] && a[1] <= b[1])
  const [start, end] = inOrder ? [a, b] : [b, a]
  const t = (bound - start[axis]) / (end[axis] - start[axis])
  const point: Point = [start[0] + (end[0] - start[0]) * t, start[1] + (end[1] - start[1]) * t]
  // Rounding cuts a segment from very far away beside the bound. Otherwise it stays: the ids
  // that stored edits name depend on the last digit.
  if (Math.abs(point[axis] - bound) > largestRounding) point[axis] = bound
  return point
}

/** The part of the segment inside the box; an end inside the box is kept to the digit. */
export function clipSegmentToBox(a: Point, b: Point, box: AxisBox): [Point, Point] | undefined {
  const dx = b[0] - a[0]
  const dy = b[1] - a[1]
  if (!Number.isFinite(dx) || !Number.isFinite(dy)) return undefined
  let t0 = 0
  let t1 = 1
  for (const [p, q] of [
    [-dx, a[0] - box.minX],
    [dx, box.maxX - a[0]],
    [-dy, a[1] - box.minY],
    [dy, box.maxY - a[1]],
  ] as const) {
    if (Math.abs(p) < 1e-12) {
      if (q < 0) return undefined
      continue
    }
    const r = q / p
    if (p < 0) {
      if (r > t1) return undefined
      t0 = Math.max(t0, r)
    } else {
      if (r < t0) return undefined
      t1 = Math.min(t1, r)
    }
  }
  // a + (b - a) is often not b, and a line would fall apart at such a point.
  return [
    t0 === 0 ? [a[0], a[1]] : [a[0] + dx * t0, a[1] + dy * t0],
    t1 === 1 ? [b[0], b[1]] : [a[0] + dx * t1, a[1] + dy * t1],
  ]
}

/** The pieces of the line inside the box, each of some length. */
export function clipLineToBox(line: readonly Point[], box: AxisBox): Line[] {
  const whole = copyInBox(line, box)
  if (whole) return whole.some(point => !samePoint(point, whole[0]!)) ? [whole] : []
  const pieces: Line[] = []
  let piece: Line = []
  const closePiece = () => {
    const [first, ...others] = piece
    if (first && others.some(point => !samePoint(point, first))) pieces.push(piece)
    piece = []
  }
  for (let index = 1; index < line.length; index++) {
    const end = line[index]!
    const inside = clipSegmentToBox(line[index - 1]!, end, box)
    if (!inside) {
      closePiece()
      continue
    }
    const [p, q] = inside
    const last = piece.at(-1)
    if (last && !samePoint(last, p)) closePiece()
    if (piece.length === 0) piece.push(p)
    piece.push(q)
    if (!samePoint(q, end)) closePiece()
  }
  closePiece()
  return pieces
}

export function samePoint(a: Readonly<Point>, b: Readonly<Point>): boolean {
  return a[0] === b[0] && a[1] === b[1]
}
