/** Cuts a stretch out of a line together with its curve. */

import type { Line, Point } from '../../geometry/point'
import type { CurveRecord } from '../../sources/document/prepared-sources'
import type { PieceNodes } from '../../sources/document/shape-provenance'

/**
 * Points, nodes and the curve's optional node types run in parallel, one entry per point, while
 * its Bezier controls have one entry per segment and so one fewer.
 */
export interface LineStretch {
  points: Line
  /** Per point the node of the line that it is; null for an end made by the cut. */
  nodes: PieceNodes
  curve?: CurveRecord
}

/** A cut this near a node is made at the node. */
export const cutToleranceM = 0.02

/**
 * Keeps the nodes between both distances and interpolates an end wherever the nearest kept node is
 * farther off than the tolerance. The distances must be ascending, one per node. With nodes at 0,
 * 10 and 20, a cut from 4 to 10.01 starts at a new point 40 % along the first segment and ends on
 * the node at 10 itself.
 */
export function lineStretch(
  line: Line,
  distances: readonly number[],
  from: number,
  to: number,
  curve?: CurveRecord | null,
): LineStretch {
  const controls = cubicControls(line, curve)
  const types = curve?.nodeTypes?.length === line.length ? curve.nodeTypes : undefined
  const points: Line = []
  const nodes: PieceNodes = []
  const kept: Line[] = []
  const keptTypes: unknown[] = []
  const add = (point: Point, node: number | null) => {
    points.push([point[0], point[1]])
    nodes.push(node)
    // A cut end has no type to inherit, yet it needs an entry so that the types stay as many as
    // the points.
    keptTypes.push(node === null ? 'auto' : types?.[node])
  }

  const reaches = (limit: number) => distances.findIndex(distance => distance >= limit)
  const found = reaches(from - cutToleranceM)
  const first = found < 0 ? line.length - 1 : found
  const last = distances.findLastIndex(distance => distance <= to + cutToleranceM)
  const startsInside = first > 0 && Math.abs(distances[first]! - from) > cutToleranceM
  const endsInside = last < line.length - 1 && Math.abs(distances[last]! - to) > cutToleranceM
  const fractionOf = (segment: number, distance: number) => {
    const length = distances[segment + 1]! - distances[segment]!
    // Two nodes at one place give a segment without length; 0 avoids dividing by it.
    return length > 0 ? Math.min(1, Math.max(0, (distance - distances[segment]!) / length)) : 0
  }
  const split = (segment: number, t: number) =>
    splitSegment(line[segment]!, controls?.[segment] ?? [], line[segment + 1]!, t)

  if (startsInside) {
    const start = split(first - 1, fractionOf(first - 1, from))
    add(start.at, null)
    // Without a whole node between the cuts, both lie on one segment, and its controls are added
    // with the end instead.
    if (first <= last) kept.push(start.after)
  }
  for (let node = first; node <= last; node++) {
    const point = line[node]!
    const previous = points.at(-1)
    // A node at the place of the previous point is left out, and the controls of the empty segment
    // between them go too, which keeps one entry per segment.
    if (previous && previous[0] === point[0] && previous[1] === point[1]) kept.pop()
    else add(point, node)
    if (node < last) kept.push(controls?.[node] ?? [])
  }
  if (endsInside) {
    const t = fractionOf(last, to)
    const end = split(last, t)
    // Both cuts fall on one segment, so the part before the end is split again, with the start
    // measured against that shorter part. From 2 to 8 on a segment of 10, t is 0.8 and the second
    // split is at 0.2 / 0.8 = 0.25.
    if (startsInside && first - 1 === last) {
      const start = fractionOf(last, from)
      kept.push(splitSegment(line[last]!, end.before, end.at, t > 0 ? start / t : 0).after)
    } else kept.push(end.before)
    add(end.at, null)
  }
  const cut = curve && curveOf(curve, points, controls && kept, types && keptTypes)
  return { points, nodes, ...(cut && { curve: cut }) }
}

/** The controls of an enabled Bezier curve that has one entry for every segment. */
export function cubicControls(
  line: Line,
  curve: CurveRecord | null | undefined,
): Line[] | undefined {
  if (!curve?.curveEnabled || curve.curveMode !== 'bezier') return undefined
  return curve.bezierControls?.length === line.length - 1 ? curve.bezierControls : undefined
}

/** The curve with new controls and node types as far as they fit; none if it cannot be drawn. */
export function curveOf(
  { curveEnabled, curveMode }: CurveRecord,
  points: Line,
  controls: Line[] | undefined,
  types: unknown[] | undefined,
): CurveRecord | undefined {
  const hasControls = controls?.length === points.length - 1
  // Only an enabled Bezier curve depends on its controls; other records survive without them.
  if (curveEnabled && curveMode === 'bezier' && !hasControls) return undefined
  return {
    curveEnabled,
    ...(curveMode && { curveMode }),
    ...(hasControls && { bezierControls: controls }),
    ...(types?.length === points.length && { nodeTypes: types }),
  }
}

/**
 * De Casteljau's construction: repeated interpolation at t gives the point and the controls of
 * both halves, which together retrace the same curve. For [0, 0], [0, 8], [10, 8], [10, 0] at 0.5
 * the point is [5, 6]. The caller keeps t within 0 to 1.
 */
export function splitSegment(
  a: Point,
  controls: Line,
  b: Point,
  t: number,
): { before: Line; at: Point; after: Line } {
  const between = (p: Point, q: Point): Point => [
    p[0] + (q[0] - p[0]) * t,
    p[1] + (q[1] - p[1]) * t,
  ]
  const [c1, c2] = controls
  // Without both controls the segment is straight, and so are its halves.
  if (!c1 || !c2) return { before: [], at: between(a, b), after: [] }
  const start = between(a, c1)
  const middle = between(c1, c2)
  const end = between(c2, b)
  const before = between(start, middle)
  const after = between(middle, end)
  return { before: [start, before], at: between(before, after), after: [after, end] }
}
