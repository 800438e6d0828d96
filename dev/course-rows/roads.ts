/** Roads and paths that cross water on bridges, written in both ways that the map knows. */

import type { OsmTags } from '../../course/catalogs/osm-element'
import { lineLength, nearestOnLine, partOfLine } from '../../course/geometry/line-distance'
import type { Line } from '../../course/geometry/point'
import { creek, river, riverWidthAt } from './course-plan'
import { crossingsOf, placeOn } from './curves'
import type { MapDrawing } from './map-drawing'

/** Spans over the creek are marked on the line itself. */
export function drawPath(map: MapDrawing, tags: OsmTags, line: Line, kind = 'path_bridge') {
  const spans = crossingsOf(line, creek).map(along => {
    const reach = reachOver(creek, line, along, 5)
    const ends = [along - reach, along + reach].map(end => map.lonLat(placeOn(line, end).at))
    return `${ends.join()},wood`
  })
  const bridges = spans.length > 0 && {
    'teskgolf:bridges': spans.join(';'),
    'teskgolf:bridgeKind': kind,
  }
  map.line('roads', { ...tags, ...bridges }, line)
}

/** The river's bridges are lines of their own. */
export function drawRoad(map: MapDrawing, tags: OsmTags, line: Line) {
  const length = lineLength(line)
  let from = 0
  for (const along of crossingsOf(line, river)) {
    const halfWidth = riverWidthAt(placeOn(line, along).at[1]) / 2
    const reach = reachOver(river, line, along, halfWidth + 5)
    const [start, end] = [Math.max(from, along - reach), Math.min(length, along + reach)]
    if (start - from > 1) drawPath(map, tags, partOfLine(line, from, start), 'road_bridge')
    const deck = { 'teskgolf:deck': '101;101.2;101.4;101.5;101.5;101.4;101.2;101;101' }
    map.line('roads', { ...tags, bridge: 'yes', layer: '1', ...deck }, partOfLine(line, start, end))
    from = end
  }
  if (length - from > 1) drawPath(map, tags, partOfLine(line, from, length), 'road_bridge')
}

/** A slanting bridge is longer. */
function reachOver(water: Line, road: Line, along: number, halfWidth: number): number {
  const { at, heading } = placeOn(road, along)
  const flow = placeOn(water, nearestOnLine(at, water).along).heading
  const slant = Math.abs(heading[0] * flow[1] - heading[1] * flow[0])
  return halfWidth / Math.max(0.3, slant)
}
