/** The bridges of the map's roads: each is a stretch that its road marks, or a road of its own. */

import { type OsmElement, osmPoints, positionsOf } from '../../course/catalogs/osm-element'
import type { LiveEdit } from '../../course/draft/live-rows'
import type { Frame } from '../../course/geometry/frame'
import { nearestOnLine, nodeDistances } from '../../course/geometry/line-distance'
import type { Line, Point } from '../../course/geometry/point'
import { bridgesFromLines } from '../../course/sources/map/bridges'
import type { TracedBridge } from '../../course/sources/map/map-context'
import { isBridgeRoad } from '../../course/sources/map/roads-stage'
import { datumConverter } from '../../course/sources/trace/canvas-datum'

export type BridgeEdit = Extract<LiveEdit, { op: 'points' | 'unit' | 'remove' }>

const spansKey = 'teskgolf:bridges'
const samePlaceM = 0.01

/** Which of the roads has a bridge there, and the words that mark the stretch. */
export function findBridge(roads: readonly OsmElement[], outline: Line, frame: Frame) {
  const { toCanvas } = datumConverter(frame, 'source')
  for (const [place, { geometry, tags = {} }] of roads.entries()) {
    const isTaggedBridge = isBridgeRoad(tags)
    const points = osmPoints(geometry).map(toCanvas)
    for (const span of isTaggedBridge ? [''] : (tags[spansKey]?.split(';') ?? [])) {
      const road = {
        points,
        isTaggedBridge,
        kind: 'road_bridge',
        tags: { [spansKey]: span },
      } as const
      const [bridge] = bridgesFromLines([road], (lon, lat) => toCanvas([lon, lat]))
      const isThere = (end: Point) => nearestOnLine(end, bridge!.points).distance < samePlaceM
      if (bridge && endsOf(outline).every(isThere)) return { place, span }
    }
  }
  return undefined
}

const endsOf = (line: Line): [Point, Point] => [line[0]!, line.at(-1)!]

export function withBridgeEdit(road: OsmElement, span: string, edit: BridgeEdit, frame: Frame) {
  if (edit.op === 'points') return withBridgeMoved(road, span, edit.points, frame)
  if (edit.op === 'remove') return withoutBridge(road, span)
  const { kind } = edit.value as TracedBridge
  return { ...road, tags: { ...road.tags, 'teskgolf:bridgeKind': kind } }
}

/** Its road leads over a bridge wherever that is moved. */
function withBridgeMoved(road: OsmElement, span: string, to: Line, frame: Frame): OsmElement {
  if (!span) return { ...road, geometry: positionsOf(to) }
  const { toCanvas } = datumConverter(frame, 'source')
  const nodes = osmPoints(road.geometry)
  const line = nodes.map(toCanvas)
  const distances = nodeDistances(line)
  const [start, end] = endsOf(to).map(place => nearestOnLine(toCanvas(place), line).along)
  const [from, until] = start! <= end! ? [start!, end!] : [end!, start!]
  const geometry = [
    ...nodes.filter((_, index) => distances[index]! < from - samePlaceM),
    ...(from === start ? to : to.toReversed()),
    ...nodes.filter((_, index) => distances[index]! > until + samePlaceM),
  ]
  const moved = [...endsOf(to), ...span.split(',').slice(4)].join()
  return { ...withSpan(road, span, moved), geometry: positionsOf(geometry) }
}

function withoutBridge(road: OsmElement, span: string): OsmElement {
  if (span) return withSpan(road, span)
  const { bridge: _, ...tags } = road.tags ?? {}
  return { ...road, tags }
}

function withSpan(road: OsmElement, span: string, next?: string): OsmElement {
  const { [spansKey]: spans = '', ...tags } = road.tags ?? {}
  const changed = spans.split(';').flatMap(one => (one === span ? (next ?? []) : one))
  return { ...road, tags: { ...tags, ...(changed[0] && { [spansKey]: changed.join(';') }) } }
}
