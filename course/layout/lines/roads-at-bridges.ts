import { lineLength, partOfLine } from '../../geometry/line-distance'
import type { Line } from '../../geometry/point'
import { markRingPiece } from '../../sources/document/shape-provenance'
import type { RoadLine, TracedBridge } from '../../sources/map/map-context'

const shortestPieceM = 0.5

/** A bridge whose ends lie farther from the road than this is none of its bridges. */
const sameSpotM = 1

export type CarryingBridge = Pick<TracedBridge, 'points'> & Partial<TracedBridge>

interface Span {
  fromM: number
  toM: number
}

/** The road lines without the stretches that bridges carry. */
export function cutRoadsAtBridges(
  roadLines: readonly RoadLine[],
  bridges: readonly CarryingBridge[],
): RoadLine[] {
  const spansByRoad = new Map<RoadLine, Span[]>()
  for (const { sourceIndex, fromM, toM, points } of bridges) {
    // A bridge that a player drew lies on no road line.
    if (sourceIndex === undefined || fromM === undefined || toM === undefined) continue
    const span = { fromM, toM }
    const isCarried = (road: RoadLine | undefined) => road && liesOn(road.points, points, span)
    // The road's place in the list is another one once roads were added or removed.
    const named = roadLines[sourceIndex]
    const road = isCarried(named) ? named : roadLines.find(isCarried)
    if (!road) continue
    const spans = spansByRoad.get(road)
    if (spans) spans.push(span)
    else spansByRoad.set(road, [span])
  }
  return roadLines.flatMap(road => {
    const spans = spansByRoad.get(road)
    if (!spans) return [road]
    return openStretches(lineLength(road.points), spans).map(([from, to]) => ({
      ...road,
      points: markRingPiece(partOfLine(road.points, from, to), road.points),
    }))
  })
}

/** Tells whether the bridge still stands on that stretch of the line. */
function liesOn(line: Line, bridge: Line, { fromM, toM }: Span): boolean {
  if (line.length < 2 || bridge.length < 2) return false
  const stretch = partOfLine(line, fromM, toM)
  return [0, -1].every(end => {
    const [x, y] = bridge.at(end)!
    const [lineX, lineY] = stretch.at(end)!
    return Math.hypot(lineX - x, lineY - y) <= sameSpotM
  })
}

function openStretches(length: number, spans: readonly Span[]): [number, number][] {
  const stretches: [number, number][] = []
  let cursor = 0
  for (const { fromM, toM } of [...spans].sort((a, b) => a.fromM - b.fromM)) {
    if (fromM - cursor >= shortestPieceM) stretches.push([cursor, fromM])
    cursor = Math.max(cursor, toM)
  }
  if (length - cursor >= shortestPieceM) stretches.push([cursor, length])
  return stretches
}
