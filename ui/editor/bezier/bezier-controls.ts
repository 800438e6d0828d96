/**
 * A shape's cubic outline: a pair of controls for every segment between its nodes. An entry
 * may be empty, as built shapes have it for their straight segments.
 */
import type { Line, Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'

export type Outline = Pick<
  LayoutFeature,
  | 'points'
  | 'renderType'
  | 'bezierControls'
  | 'nodeTypes'
  | 'curveEnabled'
  | 'curveMode'
  | 'curveTension'
>

export type ControlPair = [Point, Point]

/** Shorter vectors have no direction. */
export const shortestLength = 1e-9
const straightTolerance = 0.002

export const isClosed = ({ renderType = 'polygon' }: Pick<LayoutFeature, 'renderType'>) =>
  renderType === 'polygon'

const segmentCount = (nodes: number, closed: boolean) => (closed ? nodes : Math.max(0, nodes - 1))

/** The outline's controls when there is an entry for each segment; others are not heeded. */
export function validControls(shape: Outline): Line[] | undefined {
  const { bezierControls, points } = shape
  const isValid = bezierControls?.length === segmentCount(points.length, isClosed(shape))
  return isValid ? bezierControls : undefined
}

export function isPair(entry: readonly Point[] | null | undefined): entry is ControlPair {
  return !!entry?.[0] && !!entry[1]
}

/** The segments on either side of a node; an open shape's ends lack one. */
export function segmentsAt(shape: Outline, node: number) {
  const last = shape.points.length - 1
  const closed = isClosed(shape)
  return {
    incoming: node > 0 ? node - 1 : closed ? last : undefined,
    outgoing: node < last || closed ? node : undefined,
  }
}

export const endNodeOf = ({ points }: Outline, segment: number) =>
  segment === points.length - 1 ? 0 : segment + 1

export const between = (a: Readonly<Point>, b: Readonly<Point>, t: number): Point => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
]

export const straightPair = (from: Point, to: Point): ControlPair => [
  between(from, to, 1 / 3),
  between(from, to, 2 / 3),
]

export function straightControls(nodes: readonly Point[], closed = true): ControlPair[] {
  return nodes.slice(0, segmentCount(nodes.length, closed)).map((node, index) => {
    const end = nodes[(index + 1) % nodes.length]!
    return straightPair(node, end)
  })
}

/** Controls on the tangents of the cardinal spline through the nodes. */
export function catmullRomToBezier(
  nodes: readonly Point[],
  tension: number,
  closed: boolean,
): ControlPair[] {
  const count = nodes.length
  if (count < 2) return []
  const reach = (1 - Math.min(1, Math.max(0, tension))) / 2
  const nodeAt = (index: number) =>
    nodes[closed ? (index + count) % count : Math.min(count - 1, Math.max(0, index))]!
  const along = (from: Point, [ax, ay]: Point, [bx, by]: Point, share: number): Point => [
    from[0] + (bx - ax) * share,
    from[1] + (by - ay) * share,
  ]
  return Array.from({ length: segmentCount(count, closed) }, (_, k) => [
    along(nodeAt(k), nodeAt(k - 1), nodeAt(k + 1), reach / 3),
    along(nodeAt(k + 1), nodeAt(k), nodeAt(k + 2), -reach / 3),
  ])
}

export const defaultTension = 0.5

/** Controls that keep the look the shape has now. */
export function bezierControlsFor(shape: Outline): ControlPair[] {
  const { points, curveEnabled, curveMode = 'catmull-rom', curveTension = defaultTension } = shape
  return curveEnabled && curveMode === 'catmull-rom'
    ? catmullRomToBezier(points, curveTension, isClosed(shape))
    : straightControls(points, isClosed(shape))
}

export function isStraightSegment(shape: Outline, segment: number): boolean {
  const start = shape.points[segment]
  const end = shape.points[endNodeOf(shape, segment)]
  if (!start || !end) return false
  const pair = shape.bezierControls?.[segment]
  if (!isPair(pair)) return true
  const chord = Math.hypot(end[0] - start[0], end[1] - start[1])
  if (chord < shortestLength) return true
  return pair.every(([x, y]) => {
    const cross = (end[0] - start[0]) * (y - start[1]) - (end[1] - start[1]) * (x - start[0])
    return Math.abs(cross) / chord <= straightTolerance * chord
  })
}

/** The two curves that the segment becomes when it is cut at t, and the point between them. */
export function splitCubic(p0: Point, [c1, c2]: ControlPair, p3: Point, t: number) {
  const a = between(p0, c1, t)
  const m = between(c1, c2, t)
  const d = between(c2, p3, t)
  const b = between(a, m, t)
  const c = between(m, d, t)
  return { first: [a, b] as ControlPair, node: between(b, c, t), second: [c, d] as ControlPair }
}

export function cubicPoint(p0: Point, [c1, c2]: ControlPair, p3: Point, t: number): Point {
  const u = 1 - t
  const [w0, w1, w2, w3] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t]
  return [
    w0 * p0[0] + w1 * c1[0] + w2 * c2[0] + w3 * p3[0],
    w0 * p0[1] + w1 * c1[1] + w2 * c2[1] + w3 * p3[1],
  ]
}

/** Quadratic segments as the equal cubic ones, the only curves that nodes are edited on. */
export function raiseQuadraticControls<Shape extends Outline>(shape: Shape): Shape {
  const { bezierControls, points } = shape
  if (!bezierControls?.some(entry => entry.length === 1)) return shape
  return {
    ...shape,
    bezierControls: bezierControls.map((entry, segment): Line => {
      const [control] = entry
      const start = points[segment]
      const end = points[endNodeOf(shape, segment)]
      if (entry.length !== 1 || !control || !start || !end) return entry
      return [between(start, control, 2 / 3), between(end, control, 2 / 3)]
    }),
  }
}
