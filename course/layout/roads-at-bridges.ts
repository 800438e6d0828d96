import type { RoadLine, TracedBridge } from '../sources/map-context'
import type { Line, Point } from '../sources/point'
import { markRingPiece } from '../sources/shape-provenance'
import { lineDistances } from './line-distances'

const shortestPieceM = 0.5

/** The road lines without the stretches that bridges carry. */
export function cutRoadsAtBridges(
  roadLines: readonly RoadLine[],
  bridges: readonly Partial<TracedBridge>[],
): RoadLine[] {
  const spansByRoad = new Map<number, { fromM: number; toM: number }[]>()
  for (const { sourceIndex, fromM, toM } of bridges) {
    // A bridge that a player drew lies on no road line.
    if (sourceIndex === undefined || fromM === undefined || toM === undefined) continue
    const spans = spansByRoad.get(sourceIndex)
    if (spans) spans.push({ fromM, toM })
    else spansByRoad.set(sourceIndex, [{ fromM, toM }])
  }
  return roadLines.flatMap((road, index) => {
    const spans = spansByRoad.get(index)
    if (!spans || road.points.length < 2) return [road]
    const distances = lineDistances(road.points)
    return openStretches(distances.at(-1)!, spans).map(([from, to]) => ({
      ...road,
      points: markRingPiece(stretchOf(road.points, distances, from, to), road.points),
    }))
  })
}

function openStretches(
  length: number,
  spans: { fromM: number; toM: number }[],
): [number, number][] {
  const stretches: [number, number][] = []
  let cursor = 0
  for (const { fromM, toM } of [...spans].sort((a, b) => a.fromM - b.fromM)) {
    if (fromM - cursor >= shortestPieceM) stretches.push([cursor, fromM])
    cursor = Math.max(cursor, toM)
  }
  if (length - cursor >= shortestPieceM) stretches.push([cursor, length])
  return stretches
}

function stretchOf(line: Line, distances: readonly number[], from: number, to: number): Line {
  return [
    pointAtDistance(line, distances, from),
    ...line.filter((_, index) => distances[index]! > from && distances[index]! < to),
    pointAtDistance(line, distances, to),
  ]
}

function pointAtDistance(line: Line, distances: readonly number[], distance: number): Point {
  const end = distances.findIndex(
    (reached, index) => index > 0 && reached > distances[index - 1]! && reached >= distance,
  )
  if (end < 0) return [...line.at(-1)!]
  const [ax, ay] = line[end - 1]!
  const [bx, by] = line[end]!
  const start = distances[end - 1]!
  const t = (distance - start) / (distances[end]! - start)
  return [ax + (bx - ax) * t, ay + (by - ay) * t]
}
