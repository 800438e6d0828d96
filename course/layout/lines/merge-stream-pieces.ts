/** Writes edited pieces of a stream, which was cut where it runs through lakes, back into it. */

import type { Line, Point } from '../../geometry/point'
import type { CurveRecord } from '../../sources/document/prepared-sources'
import type { PieceNodes } from '../../sources/document/shape-provenance'
import { cubicControls, curveOf, type LineStretch } from './line-stretch'

/** Its message is meant for the player. */
export class StreamPieceError extends Error {
  override name = 'StreamPieceError'
}

/**
 * A piece without its cut ends. Points, nodes and types are parallel; controls have one entry per
 * segment between the points.
 */
interface KeptPiece {
  points: Line
  /** Per point its node of the stream; null for one that the player added. */
  nodes: PieceNodes
  /**
   * First and last are the outermost stream nodes that the piece still names; the merge replaces
   * everything from one to the other, both included.
   */
  first: number
  last: number
  controls?: Line[]
  types?: unknown[]
}

/**
 * Walks along the stream, copying the nodes outside the pieces and putting each piece in place of
 * its range. In a stream of six nodes, a piece naming 2 and 3 with one added point between them
 * gives seven points. A node inside the range that the piece no longer names is thereby removed.
 */
export function mergeStreamPieces(
  stream: Line,
  curve: CurveRecord | null | undefined,
  pieces: readonly LineStretch[],
): { points: Line; curve?: CurveRecord } {
  // Once sorted by first node, comparing neighbours is enough to find an overlap.
  const kept = pieces.map(withoutCutEnds).sort((a, b) => a.first - b.first)
  if (kept.some(({ first }, index) => index > 0 && first <= kept[index - 1]!.last)) {
    throw new StreamPieceError('Two pieces of the stream claim the same nodes.')
  }

  const points: Line = []
  const nodes: PieceNodes = []
  const types: unknown[] = []
  /** Per segment of the result its own controls; missing where the stream's hold. */
  const ownControls = new Map<number, Line>()
  const copyStream = (from: number, to: number) => {
    for (let node = from; node < to; node++) {
      points.push([...stream[node]!])
      nodes.push(node)
      types.push(curve?.nodeTypes?.[node])
    }
  }
  let next = 0
  for (const piece of kept) {
    copyStream(next, piece.first)
    // This must run before the piece's points are pushed, since points.length is then the index of
    // its first point and so of its first segment.
    for (const [index, controls] of (piece.controls ?? []).entries()) {
      ownControls.set(points.length + index, controls)
    }
    points.push(...piece.points)
    nodes.push(...piece.nodes)
    types.push(...(piece.types ?? []))
    next = piece.last + 1
  }
  copyStream(next, stream.length)
  if (points.length < 2) {
    throw new StreamPieceError('That would leave the stream with fewer than two nodes.')
  }
  if (!curve) return { points }

  const streamControls = cubicControls(stream, curve)
  // One piece without controls drops them for the whole result, and an enabled Bezier curve is
  // then left out.
  const isCurved = streamControls && kept.every(piece => piece.controls)
  const controls = points.slice(1).flatMap((_, segment) => {
    const own = ownControls.get(segment)
    // An empty entry is truthy too, so a straight segment of a piece stays straight.
    if (own) return [own]
    const from = nodes[segment]
    const to = nodes[segment + 1]
    // Only neighbouring stream nodes can reuse the stream's controls. Any other segment adds
    // nothing, which leaves the list too short for curveOf to accept.
    if (!isCurved || from == null || to !== from + 1) return []
    // A control shifts by as much as its node: if the node goes from [10, 0] to [12, 1], a control
    // at [8, 4] goes to [10, 5].
    const moved = (end: 0 | 1, node: number) => {
      const control = streamControls[from]![end]
      return control && movedWith(control, stream[node]!, points[segment + end]!)
    }
    const c1 = moved(0, from)
    const c2 = moved(1, to)
    return [c1 && c2 ? [c1, c2] : []]
  })
  const hasTypes = curve.nodeTypes?.length === stream.length && kept.every(piece => piece.types)
  const merged = curveOf(
    curve,
    points,
    isCurved ? controls : undefined,
    hasTypes ? types : undefined,
  )
  return { points, ...(merged && { curve: merged }) }
}

function movedWith(control: Point, from: Point, to: Point): Point {
  return [control[0] + to[0] - from[0], control[1] + to[1] - from[1]]
}

/** The ends made by the water are no nodes of the stream. */
function withoutCutEnds({ points, nodes, curve }: LineStretch): KeptPiece {
  const named = nodes.filter(node => node !== null)
  const [first] = named
  const last = named.at(-1)
  if (first === undefined || last === undefined) {
    throw new StreamPieceError(
      "This stretch of the stream, between two crossings of water, has none of the stream's own nodes to move: edit the stream where it has nodes.",
    )
  }
  // At most one null is taken off each end; nulls further in are added points and stay.
  const start = nodes[0] === null ? 1 : 0
  const end = points.length - (nodes.at(-1) === null ? 1 : 0)
  if (end <= start) throw new StreamPieceError("A stream's piece needs a node of its own.")
  const controls = curve?.bezierControls
  const types = curve?.nodeTypes
  // Dropping both ends of five points leaves three points and the two segments between them, hence
  // the control slice that stops one earlier.
  return {
    points: points.slice(start, end),
    nodes: nodes.slice(start, end),
    first,
    last,
    ...(controls?.length === points.length - 1 && { controls: controls.slice(start, end - 1) }),
    ...(types?.length === points.length && { types: types.slice(start, end) }),
  }
}
