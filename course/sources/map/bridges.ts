/** Finds the bridges of road and path lines: whole lines, or spans marked along them. */

import type { OsmTags } from '../../catalogs/osm-element'
import { lineLength, nearestOnLine, partOfLine } from '../../geometry/line-distance'
import type { Line, Projector } from '../../geometry/point'
import { deckTagsForPart } from './deck-heights'
import type { BridgeKind, TracedBridge } from './map-context'

/**
 * `points` are already projected, while the spans in `tags` are in longitude and latitude.
 */
export type BridgeRoad = {
  points: Line
  kind: BridgeKind
  isTaggedBridge: boolean
  tags?: OsmTags
}

/** What the bridge is called; "name" is that of its road. */
export const bridgeNameKey = 'bridge:name'

/**
 * Each end of a span may lie this far from its road; a span shorter than the next limit is
 * dropped.
 */
const farthestFromLineM = 3
const shortestSpanM = 0.001

/**
 * The line's own tag decides if it holds one of the two known kinds; any other value falls back to
 * `isPath`.
 */
export function bridgeKindOf(tags: OsmTags | undefined, isPath: boolean): BridgeKind {
  const kind = tags?.['teskgolf:bridgeKind']
  if (kind === 'road_bridge' || kind === 'path_bridge') return kind
  return isPath ? 'path_bridge' : 'road_bridge'
}

/**
 * A tagged bridge gives one entry for the whole line and its spans are not read. Otherwise each
 * readable span is projected, matched to the nearest places on the line and cut out of it.
 * `sourceIndex` is the road's place in `roads`, so a caller must keep that list's order to find
 * the road again.
 */
export function bridgesFromLines(roads: readonly BridgeRoad[], project: Projector): TracedBridge[] {
  return roads.flatMap((road, sourceIndex): TracedBridge[] => {
    const { points, kind, isTaggedBridge, tags } = road
    if (points.length < 2) return []
    const length = lineLength(points)
    const common = { surface: 'bridge', kind, sourceIndex } as const
    if (isTaggedBridge) {
      const material = kind === 'path_bridge' ? tags?.['teskgolf:bridgeMaterial'] : undefined
      return [
        {
          ...common,
          points: partOfLine(points, 0, length),
          origin: 'tagged',
          tags: withOwnTags(tags, { material }),
          fromM: 0,
          toM: length,
        },
      ]
    }
    return spansOf(tags?.['teskgolf:bridges']).flatMap(({ ends, ...own }): TracedBridge[] => {
      const places = ends.map(([lon, lat]) => nearestOnLine(project(lon, lat), points))
      // One end too far away is enough to drop the span.
      if (!places.every(({ distance }) => distance <= farthestFromLineM)) return []
      // A span may be written from either end; smallest and largest put it in the line's
      // direction, which the cut and the deck heights both count in.
      const fromM = Math.min(...places.map(({ along }) => along))
      const toM = Math.max(...places.map(({ along }) => along))
      if (toM - fromM < shortestSpanM) return []
      // The heights are worked out for the part before the span's own material and name are added,
      // and they need the full line's length to place the samples.
      return [
        {
          ...common,
          points: partOfLine(points, fromM, toM),
          origin: 'synth',
          tags: withOwnTags(deckTagsForPart(tags, length, fromM, toM), own),
          fromM,
          toM,
        },
      ]
    })
  })
}

type OwnTags = { material?: string; name?: string }

/**
 * A `material` already among the tags wins over the given one. The bridge's name gets its own key,
 * so the road's `name` stays untouched.
 */
function withOwnTags(tags: OsmTags | undefined, { material, name }: OwnTags) {
  const named = name ? { ...tags, [bridgeNameKey]: name } : tags
  return material && !tags?.material ? { ...named, material } : named
}

function spansOf(text: string | undefined): ({ ends: Line } & OwnTags)[] {
  return (text ? text.split(';') : []).flatMap(span => {
    const fields = span.split(',')
    // `Number('')` is 0, so a blank field is made NaN by hand; otherwise "2,,8,0" would pass as a
    // span that ends at latitude 0.
    const numbers = fields.slice(0, 4).map(field => (field.trim() ? Number(field) : Number.NaN))
    if (numbers.length < 4 || !numbers.every(Number.isFinite)) return []
    const [fromLon, fromLat, toLon, toLat] = numbers as [number, number, number, number]
    const ends: Line = [
      [fromLon, fromLat],
      [toLon, toLat],
    ]
    // "2,1,8,0,wood" gives the ends [2, 1] and [8, 0], the material "wood" and no name. The name
    // is decoded only after splitting, so it may hold an encoded comma or semicolon.
    return [{ ends, material: fields[4]?.trim(), name: decoded(fields[5]) }]
  })
}

/**
 * `decodeURIComponent` throws on a malformed percent sequence; the text is then used as written.
 */
function decoded(text: string | undefined) {
  try {
    return text && decodeURIComponent(text)
  } catch {
    return text
  }
}
