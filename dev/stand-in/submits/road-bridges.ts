/** The bridges of the map's roads: each is a stretch that its road marks, or a road of its own. */

import { type OsmElement, osmPoints, positionsOf } from '../../../course/catalogs/osm-element'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import type { Frame } from '../../../course/geometry/frame'
import { nearestOnLine, nodeDistances } from '../../../course/geometry/line-distance'
import type { Line, Point } from '../../../course/geometry/point'
import { bridgeNameKey, bridgesFromLines } from '../../../course/sources/map/bridges'
import type { TracedBridge } from '../../../course/sources/map/map-context'
import { isBridgeRoad } from '../../../course/sources/map/roads-stage'
import { datumConverter } from '../../../course/sources/trace/canvas-datum'

export type BridgeEdit = Extract<RowEdit, { op: 'points' | 'unit' | 'remove' }>

const spansKey = 'teskgolf:bridges'
const samePlaceM = 0.01

/** Which of the roads has a bridge there, and the words that mark the stretch. */
export function findBridge(roads: readonly OsmElement[], outline: Line, frame: Frame) {
  for (const [place, road] of roads.entries()) {
    for (const span of isBridgeRoad(road.tags ?? {}) ? [''] : spansOf(road)) {
      const bridge = bridgeAt(road, span, frame)
      const isThere = (end: Point) => nearestOnLine(end, bridge!).distance < samePlaceM
      if (bridge && endsOf(outline).every(isThere)) return { place, span }
    }
  }
  return undefined
}

const spansOf = ({ tags }: OsmElement) => tags?.[spansKey]?.split(';') ?? []

/** Without a span, the whole road is one. */
function bridgeAt({ geometry }: OsmElement, span: string, frame: Frame): Line | undefined {
  const { toCanvas } = datumConverter(frame, 'source')
  const points = osmPoints(geometry).map(toCanvas)
  const tags = { [spansKey]: span }
  const road = { points, isTaggedBridge: !span, kind: 'road_bridge', tags } as const
  return bridgesFromLines([road], (lon, lat) => toCanvas([lon, lat]))[0]?.points
}

/** The road as it was reshaped, but for its bridges, which stay where they were. */
export function overItsBridges(road: OsmElement, before: OsmElement, frame: Frame): OsmElement {
  const { toLonLat } = datumConverter(frame, 'source')
  return spansOf(before).reduce((led, span) => {
    const bridge = bridgeAt(before, span, frame)
    return bridge ? withBridgeMoved(led, span, bridge.map(toLonLat), frame).road : led
  }, road)
}

const endsOf = (line: Line): [Point, Point] => [line[0]!, line.at(-1)!]

/** The road, and the words that mark the bridge from then on. */
export function withBridgeEdit(road: OsmElement, span: string, edit: BridgeEdit, frame: Frame) {
  if (edit.op === 'points') return withBridgeMoved(road, span, edit.points, frame)
  if (edit.op === 'remove') return withoutBridge(road, span)
  const { kind, tags } = edit.value as TracedBridge
  const { [bridgeNameKey]: _, ...others } = road.tags ?? {}
  const name = tags?.[bridgeNameKey]
  const retyped = { ...road, tags: { ...others, 'teskgolf:bridgeKind': kind } }
  if (span) {
    const [fromLon, fromLat, toLon, toLat, material] = span.split(',')
    const named = [fromLon, fromLat, toLon, toLat, material, encodeURIComponent(name ?? '')]
    return withSpan(retyped, span, named.join())
  }
  const tagged = { ...retyped, tags: { ...retyped.tags, ...(name && { [bridgeNameKey]: name }) } }
  return { road: tagged, span }
}

/** Its road leads over a bridge wherever that is moved. */
function withBridgeMoved(road: OsmElement, span: string, to: Line, frame: Frame) {
  if (!span) return { road: { ...road, geometry: positionsOf(to) }, span }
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
  return withSpan({ ...road, geometry: positionsOf(geometry) }, span, moved)
}

function withoutBridge(road: OsmElement, span: string) {
  if (span) return withSpan(road, span, '')
  const { bridge: _, ...tags } = road.tags ?? {}
  return { road: { ...road, tags }, span }
}

function withSpan(road: OsmElement, span: string, next: string) {
  const { [spansKey]: spans = '', ...tags } = road.tags ?? {}
  const changed = spans.split(';').flatMap(one => (one === span ? next || [] : one))
  const marked = { ...tags, ...(changed[0] && { [spansKey]: changed.join(';') }) }
  return { road: { ...road, tags: marked }, span: next }
}
