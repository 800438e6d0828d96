import { clipLineToBox, clipSegmentToBox, samePoint } from '../../geometry/canvas-geometry'
import { lineLength, nodeDistances } from '../../geometry/line-distance'
import type { AxisBox, Line } from '../../geometry/point'
import { copyRingProvenance } from '../document/shape-provenance'
import { deckTagKey, deckTagsForPart } from './deck-heights'
import type { RoadLine } from './map-context'

/** One entry per piece inside the box; only a line in one piece keeps its provenance. */
export function clipLines<T extends { points: Line }>(entries: readonly T[], box: AxisBox): T[] {
  return entries.flatMap(entry => {
    const pieces = clipLineToBox(entry.points, box)
    const [only] = pieces
    if (only && pieces.length === 1) copyRingProvenance(only, entry.points)
    return pieces.map(points => ({ ...entry, points }))
  })
}

/** Deck heights count from a line's first point, which a piece no longer has. */
export function clipRoads(roads: readonly RoadLine[], box: AxisBox): RoadLine[] {
  return roads.flatMap(road => {
    const pieces = clipLines([road], box)
    if (!road.tags?.[deckTagKey]) return pieces
    const starts = pieceStarts(
      road.points,
      pieces.map(({ points }) => points),
      box,
    )
    const length = lineLength(road.points)
    return pieces.map((piece, index) => {
      const from = starts[index]!
      const to = from + lineLength(piece.points)
      return { ...piece, tags: deckTagsForPart(road.tags, length, from, to) }
    })
  })
}

/** How far along the line each of its pieces begins; they come in the line's order. */
function pieceStarts(line: Line, pieces: readonly Line[], box: AxisBox): number[] {
  const distances = nodeDistances(line)
  let index = 1
  return pieces.map(piece => {
    for (; index < line.length; index++) {
      const start = line[index - 1]!
      const inside = clipSegmentToBox(start, line[index]!, box)
      if (!inside || !samePoint(inside[0], piece[0]!) || !samePoint(inside[1], piece[1]!)) continue
      const from = distances[index - 1]! + lineLength([start, piece[0]!])
      index += piece.length - 1
      return from
    }
    return 0
  })
}
