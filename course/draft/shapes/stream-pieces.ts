/** A stream is cut where it runs through mapped water. Its pieces are edited one by one, and stored as one line. */
import { byId } from '../../basics/by-id'
import type { LayoutFeature } from '../../layout/layout-document'
import type { LineStretch } from '../../layout/lines/line-stretch'
import { mergeStreamPieces, StreamPieceError } from '../../layout/lines/merge-stream-pieces'
import { carryNodeValues } from '../../layout/lines/node-widths'
import { sameJson } from '../changes/canonical-value'
import { featureGeometry, sameFeatureGeometry } from './feature-geometry'
import { refuse, type ShapeGesture, type ShapeOutcome, type TouchedShape } from './shape-gesture'
import { outlineChanges, removal } from './stored-shapes'

const pieceMessage =
  'That is one stretch of a stream cut where it runs through mapped water: taking it off alone would join the stretches either side across the water. Delete its nodes, or every stretch of the stream.'

export const streamEndMessage =
  'A stream ends where it meets mapped water. Reshape that water to move the end, or drag another node of the stream.'

export function streamPieceChanges(
  touched: readonly TouchedShape[],
  gesture: ShapeGesture,
): ShapeOutcome[] {
  const pieces = touched.filter(({ source }) => source.piece)
  return [...new Set(pieces.map(({ source }) => source.pointsId))].flatMap(pointsId =>
    streamChanges(
      pieces.filter(({ source }) => source.pointsId === pointsId),
      gesture,
    ),
  )
}

/** `touched` are pieces of the same stream. */
function streamChanges(touched: readonly TouchedShape[], gesture: ShapeGesture): ShapeOutcome[] {
  const { source } = touched[0]!
  const stream = byId(gesture.sources.pointLists).get(source.pointsId!)
  if (touched.some(({ after }) => !after)) {
    return hasPieceLeft(source.pointsId, gesture)
      ? [refuse(pieceMessage)]
      : removal(source, gesture)
  }
  const edited = touched.filter(({ before, after }) => !sameFeatureGeometry(before, after!))
  if (!stream || edited.length === 0) return []
  const streamWith = (pieces: readonly LineStretch[]) =>
    mergeStreamPieces(stream.points, stream.curve, pieces)
  try {
    const outline = streamWith(edited.map(one => stretchOf(one, one.after!)))
    const before = streamWith(edited.map(one => stretchOf(one, one.before)))
    const isMoved = edited.some(one => !sameJson(one.before.points, one.after!.points))
    if (isMoved && sameJson(outline.points, before.points)) return [refuse(streamEndMessage)]
    return outlineChanges(source, outline, gesture)
  } catch (error) {
    if (!(error instanceof StreamPieceError)) throw error
    return [refuse(error.message)]
  }
}

/** The penalty areas along the stream, and stretches without a node of its own, go with it. */
const hasPieceLeft = (pointsId: string | null, { layout, shapes }: ShapeGesture) =>
  [...layout.sources].some(
    ([id, source]) => source.editable && source.pointsId === pointsId && shapes.has(id),
  )

/** The piece as it is now, with the nodes of the stream that it has. */
function stretchOf({ source, before }: TouchedShape, now: LayoutFeature): LineStretch {
  const { points, curve } = featureGeometry(now)
  const nodes = carryNodeValues(before.points, points, source.pieceNodes!)
  return { points, nodes: nodes ?? points.map(() => null), curve }
}
