/**
 * Cubic curves through points. Every segment of a path has an entry of controls: two points
 * for a curve, none for a straight segment.
 */
import { samePoint } from './canvas-geometry'
import type { Line, Point, Ring } from './point'

/** The segment p1 to p2 of the Catmull-Rom curve through the four; alpha 0.5 is centripetal. */
export function catmullRomSegmentControls(
  p0: Point,
  p1: Point,
  p2: Point,
  p3: Point,
  alpha = 0.5,
): [Point, Point] {
  const spacing = (a: Point, b: Point) =>
    Math.max(Math.hypot(b[0] - a[0], b[1] - a[1]) ** alpha, 1e-9)
  const d1 = spacing(p0, p1)
  const d2 = spacing(p1, p2)
  const d3 = spacing(p2, p3)
  const first = (axis: 0 | 1) =>
    (d1 * d1 * p2[axis] - d2 * d2 * p0[axis] + (2 * d1 * d1 + 3 * d1 * d2 + d2 * d2) * p1[axis]) /
    (3 * d1 * (d1 + d2))
  const second = (axis: 0 | 1) =>
    (d3 * d3 * p1[axis] - d2 * d2 * p3[axis] + (2 * d3 * d3 + 3 * d3 * d2 + d2 * d2) * p2[axis]) /
    (3 * d3 * (d3 + d2))
  return [
    [first(0), first(1)],
    [second(0), second(1)],
  ]
}

/** One entry per segment of the smooth curve through the points. */
export function catmullRomControls(points: readonly Point[], closed: boolean, alpha = 0.5): Line[] {
  const count = points.length
  if (count < 2) return []
  if (count === 2) return [[]]
  const beyond = (end: Point, inner: Point): Point => [2 * end[0] - inner[0], 2 * end[1] - inner[1]]
  const before = closed ? points.at(-1)! : beyond(points[0]!, points[1]!)
  const after = closed ? points[0]! : beyond(points.at(-1)!, points.at(-2)!)
  return Array.from({ length: closed ? count : count - 1 }, (_, index) =>
    catmullRomSegmentControls(
      points[index - 1] ?? before,
      points[index]!,
      points[index + 1] ?? after,
      points[index + 2] ?? (closed ? points[(index + 2) % count]! : after),
      alpha,
    ),
  )
}

function cubicBezierPoint(p0: Point, c1: Point, c2: Point, p3: Point, t: number): Point {
  const u = 1 - t
  const w0 = u * u * u
  const w1 = 3 * u * u * t
  const w2 = 3 * u * t * t
  const w3 = t * t * t
  return [
    w0 * p0[0] + w1 * c1[0] + w2 * c2[0] + w3 * p3[0],
    w0 * p0[1] + w1 * c1[1] + w2 * c2[1] + w3 * p3[1],
  ]
}

/** The curve in 16 equal steps, both ends included. */
export function sampleCubicBezier17(p0: Point, c1: Point, c2: Point, p3: Point): Point[] {
  // A plain loop: curve fitting samples hundreds of thousands of curves in one build.
  const samples: Point[] = []
  for (let k = 0; k <= 16; k++) samples.push(cubicBezierPoint(p0, c1, c2, p3, k / 16))
  return samples
}

/** The end of the last segment is left out: add the last node of an open line. */
export function sampleBezierPath(
  points: readonly Point[],
  controls: readonly (readonly Point[])[],
  steps = 6,
): Point[] {
  const samples = Math.max(2, Math.round(steps))
  return controls.flatMap(([c1, c2], index) => {
    const from = points[index]
    const to = points[index + 1] ?? points[0]
    if (!from || !to) return []
    if (!c1 || !c2) return [from]
    return Array.from({ length: samples }, (_, j) =>
      cubicBezierPoint(from, c1, c2, to, j / samples),
    )
  })
}

/** Every corner becomes a circular arc and every side stays straight. */
export function roundedCornerRing(
  ring: readonly Point[],
  radius: number,
): { points: Ring; bezierControls: Line[] } {
  const points: Ring = []
  const bezierControls: Line[] = []
  for (const [index, corner] of ring.entries()) {
    const previous = ring.at(index - 1)!
    const next = ring[(index + 1) % ring.length]!
    // Without two sides there is no corner to round.
    if (samePoint(corner, previous) || samePoint(corner, next)) {
      points.push([corner[0], corner[1]])
      bezierControls.push([])
      continue
    }
    const before = Math.hypot(previous[0] - corner[0], previous[1] - corner[1])
    const after = Math.hypot(next[0] - corner[0], next[1] - corner[1])
    const d: Point = [(previous[0] - corner[0]) / before, (previous[1] - corner[1]) / before]
    const f: Point = [(next[0] - corner[0]) / after, (next[1] - corner[1]) / after]
    const cosine = Math.min(1, Math.max(-1, d[0] * f[0] + d[1] * f[1]))
    const halfAngle = Math.acos(cosine) / 2
    const slope = Math.tan(halfAngle)
    const cut = Math.min(radius / slope, 0.4 * Math.min(before, after))
    const turn = Math.PI - 2 * halfAngle
    const handle = (4 / 3) * Math.tan(turn / 4) * cut * slope
    const along = (direction: Point, distance: number): Point => [
      corner[0] + direction[0] * distance,
      corner[1] + direction[1] * distance,
    ]
    points.push(along(d, cut), along(f, cut))
    bezierControls.push([along(d, cut - handle), along(f, cut - handle)], [])
  }
  return { points, bezierControls }
}
