/*
 * Adds one node to an outline and works out the handles on both sides of it. Without valid
 * controls only the lists of points and types grow; past an open end a straight segment is added;
 * elsewhere the segment at that place is divided. Dividing a segment that has handles puts the
 * node on the curve, so the given point then only picks the nearest spot there.
 */
import type { Line, Point } from '../../../course/geometry/point'
import type { NodeType } from '../../../course/layout/layout-document'
import {
  cubicPoint,
  isClosed,
  isPair,
  type Outline,
  splitCubic,
  straightPair,
  validControls,
} from './bezier-controls'
import { heededNodeTypes } from './node-types'

const searchSteps = 48

type InsertedNode = { points: Point[]; controls?: Line[]; nodeTypes?: NodeType[] }

/** Puts a node into the outline at a place of the node list, without changing how it looks. */
export function insertNode(shape: Outline, index: number, point: Point): InsertedNode {
  const { points } = shape
  const count = points.length
  const place = Math.min(count, Math.max(0, index))
  const nodeTypes = heededNodeTypes(shape)?.toSpliced(place, 0, 'smooth')
  const present = validControls(shape)
  if (!present || count < 2) return { points: points.toSpliced(place, 0, point), nodeTypes }

  const closed = isClosed(shape)
  if (!closed && (place === 0 || place === count)) {
    const controls: Line[] =
      place === 0
        ? [straightPair(point, points[0]!), ...present]
        : [...present, straightPair(points.at(-1)!, point)]
    return { points: points.toSpliced(place, 0, point), controls, nodeTypes }
  }

  // Segment i starts at node i. In a ring of 4 nodes, places 0 and 4 both divide segment 3, whose
  // end is node 0 because 4 % 4 is 0.
  const segment = place === 0 ? count - 1 : place - 1
  const start = points[segment]!
  const end = points[place % count]!
  const pair = present[segment]
  const halves = isPair(pair)
    ? splitNearest(start, pair, end, point)
    : { first: pair ?? [], node: point, second: straightPair(point, end) }
  // Before the first node of a ring, the second half becomes its first segment.
  const controls = present.with(segment, halves.first).toSpliced(place, 0, halves.second)
  return { points: points.toSpliced(place, 0, halves.node), controls, nodeTypes }
}

function splitNearest(start: Point, pair: [Point, Point], end: Point, [x, y]: Point) {
  let nearest = Infinity
  let at = 0
  // Both ends are tried too, so a point beyond the curve can put the node right on its start or
  // end. Among equally near spots the first wins.
  for (let step = 0; step <= searchSteps; step++) {
    const t = step / searchSteps
    const [px, py] = cubicPoint(start, pair, end, t)
    const distance = Math.hypot(px - x, py - y)
    if (distance < nearest) {
      nearest = distance
      at = t
    }
  }
  return splitCubic(start, pair, end, at)
}
