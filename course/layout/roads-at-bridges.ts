import type { RoadLine, TracedBridge } from '../sources/map-context'
import type { Line, Point } from '../sources/point'
import { markRingPiece } from '../sources/shape-provenance'
import { lineDistances } from './line-distances'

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
    const distances = lineDistances(road.points)
    return openStretches(distances.at(-1)!, spans).map(([from, to]) => ({
      ...road,
      points: markRingPiece(stretchOf(road.points, distances, from, to), road.points),
    }))
  })
}

/** Tells whether the bridge still stands on that stretch of the line. */
function liesOn(line: Line, bridge: Line, { fromM, toM }: Span): boolean {
  const [first] = bridge
  const last = bridge.at(-1)
  if (!first || !last || line.length < 2) return false
  const distances = lineDistances(line)
  const isAt = ([x, y]: Point, distance: number) => {
    const [lineX, lineY] = pointAtDistance(line, distances, distance)
    return Math.hypot(lineX - x, lineY - y) <= sameSpotM
  }
  return isAt(first, fromM) && isAt(last, toM)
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
