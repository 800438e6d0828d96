/** A stream is cut where it runs through mapped water. Its pieces are edited one by one, and stored as one line. */
import type { Line } from '../../geometry/point'
import type { LineStretch } from '../../layout/lines/line-stretch'
import { mergeStreamPieces, StreamPieceError } from '../../layout/lines/merge-stream-pieces'
import { carryNodeValues } from '../../layout/lines/node-widths'
import type { FeatureSource, LayoutFeature } from '../../layout/records'
import type { CurveRecord, PointList } from '../../sources/document/document'
import { featureGeometry } from './feature-geometry'

export const pieceMessage =
  'That is one stretch of a stream cut where it runs through mapped water: taking it off alone would join the stretches either side across the water. Delete its nodes, or every stretch of the stream.'

/** The piece as it was edited, with the nodes of the stream that it has. */
export function editedPiece(
  before: LayoutFeature,
  after: LayoutFeature,
  pieceNodes: NonNullable<FeatureSource['pieceNodes']>,
): LineStretch {
  const { points, curve } = featureGeometry(after)
  const nodes = carryNodeValues(before.points, points, pieceNodes) ?? points.map(() => null)
  return { points, nodes, curve }
}

/** The stream with its edited pieces, or why they don't fit into it. */
export function wholeStream(
  { points, curve }: PointList,
  pieces: readonly LineStretch[],
): { outline: { points: Line; curve?: CurveRecord } } | { refusal: string } {
  try {
    return { outline: mergeStreamPieces(points, curve, pieces) }
  } catch (error) {
    if (!(error instanceof StreamPieceError)) throw error
    return { refusal: error.message }
  }
}
