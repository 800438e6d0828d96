import { addTo } from '../../basics/add-to'
import { lineLength, nearestOnLine, partOfLine } from '../../geometry/line-distance'
import type { Line } from '../../geometry/point'
import { markRingPiece } from '../../sources/document/shape-provenance'
import type { RoadLine, TracedBridge } from '../../sources/map/map-context'

const shortestPieceM = 0.5

/** A bridge this near to its stretch has not been moved. */
const sameSpotM = 1

/** A moved bridge still carries the road that both its ends lie this near to. */
const besideRoadM = 5

/** Moved farther than this, it has left its road. */
const farthestMovedM = 15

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
  for (const bridge of bridges) {
    const stretch = carriedStretch(roadLines, bridge)
    if (!stretch) continue
    addTo(spansByRoad, stretch.road, stretch.span)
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

function carriedStretch(
  roadLines: readonly RoadLine[],
  { sourceIndex, fromM, toM, points }: CarryingBridge,
): { road: RoadLine; span: Span } | undefined {
  // A bridge that a player drew lies on no road line.
  if (sourceIndex === undefined || fromM === undefined || toM === undefined) return undefined
  const span = { fromM, toM }
  const named = roadLines[sourceIndex]
  // The road's place in the list is another one once roads were added or removed.
  const roads = named ? [named, ...roadLines] : roadLines
  const unmoved = roads.find(road => distanceFrom(road.points, span, points) <= sameSpotM)
  if (unmoved) return { road: unmoved, span }
  for (const road of roads) {
    const beside = spanBeside(road.points, points)
    if (beside) return { road, span: beside }
  }
  const isNear = named && distanceFrom(named.points, span, points) <= farthestMovedM
  return isNear ? { road: named, span } : undefined
}

/** How far the bridge's ends lie from those of the stretch. */
function distanceFrom(line: Line, { fromM, toM }: Span, bridge: Line): number {
  if (line.length < 2 || bridge.length < 2) return Number.POSITIVE_INFINITY
  const stretch = partOfLine(line, fromM, toM)
  const distances = [0, -1].map(end => lineLength([bridge.at(end)!, stretch.at(end)!]))
  return Math.max(...distances)
}

function spanBeside(line: Line, bridge: Line): Span | undefined {
  if (line.length < 2 || bridge.length < 2) return undefined
  const places = [bridge[0]!, bridge.at(-1)!].map(end => nearestOnLine(end, line))
  if (places.some(({ distance }) => distance > besideRoadM)) return undefined
  const along = places.map(place => place.along)
  const span = { fromM: Math.min(...along), toM: Math.max(...along) }
  // A short bridge lies near to a road that runs below it, too.
  return span.toM - span.fromM >= lineLength(bridge) / 2 ? span : undefined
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
