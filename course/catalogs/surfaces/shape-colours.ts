/** One colour for every shape on a map, whether OpenStreetMap names it or the course does. */
import { surfaceOsmTags } from './surface-osm-tags'
import { surfacePalette } from './surface-palette'

const unknown = '#aaaaaa'
const paint = (surface: string) => surfacePalette.get(surface) ?? unknown

const colours: [keys: string, colour: string][] = [
  ['tee tee_pad', paint('tee')],
  ['fairway', paint('fairway')],
  ['rough', paint('rough')],
  ['fringe', paint('fringe')],
  ['green', paint('green')],
  ['semi_rough semiRough', paint('semi_rough')],
  ['deep_rough deepRough', paint('deep_rough')],
  ['pine_straw pineStraw', paint('pine_straw')],
  ['desert', paint('desert')],
  ['dirt', paint('dirt')],
  ['gravel', paint('gravel')],
  ['sand', paint('sand')],
  ['scrub', paint('scrub')],
  ['hazard lateral_hazard lake', paint('lake')],
  ['river watercourse', paint('river')],
  ['ocean', paint('ocean')],
  ['wetland', paint('wetland')],
  ['trees tree tree_row', '#8a9a3c'],
  ['hedge', paint('hedge')],
  ['fence', paint('fence')],
  ['wall', paint('wall')],
  ['cart_path', paint('cart_path')],
  ['clubhouse toilets snack_bar shelter', paint('houses')],
  ['driving_range practice_area', paint('grass')],
  ['hole_routing', '#ffd34d'],
  ['out_of_bounds course_boundary pin', '#ffffff'],
  ['osm:building', '#e06e5f'],
  ['osm:road', '#f5f5f5'],
  ['osm:path', '#c8a07a'],
  ['osm:rail', '#999999'],
  ['osm:water', paint('lake')],
  ['osm:barrier', '#dddddd'],
  ['osm:infrastructure', '#a8a8a8'],
  ['osm:boundary', '#b388ff'],
  ['osm:landuse', '#c8c88c'],
  ['osm:natural', '#8cd05f'],
  ['osm:leisure', '#7cc242'],
  ['osm:poi', '#5fb0e0'],
  ['osm:other', unknown],
]

const golfShapeColours: ReadonlyMap<string, string> = new Map(
  colours.flatMap(([keys, colour]) => keys.split(' ').map(key => [key, colour] as const)),
)

/** The surface that a value of the key `golf` stands for. */
export const golfTagSurface: ReadonlyMap<string, string> = surfacesByGolfTag()

function surfacesByGolfTag(): Map<string, string> {
  const surfaces = new Map<string, string>()
  for (const [surface, { tags }] of surfaceOsmTags) {
    if (tags.golf && !surfaces.has(tags.golf)) surfaces.set(tags.golf, surface)
  }
  return surfaces.set('hole', 'hole_routing')
}

export type OsmTags = Readonly<Record<string, string | undefined>>

const pathKinds = new Set(
  'footway path cycleway bridleway steps track pedestrian corridor'.split(' '),
)

/** Coarse classes of whatever else is on the map; the first that fits. */
export function osmTagClass(tags: OsmTags): string {
  const has = (keys: string) => keys.split(' ').some(key => tags[key])
  if (has('building building:part')) return 'osm:building'
  if (tags.highway) return pathKinds.has(tags.highway) ? 'osm:path' : 'osm:road'
  if (has('railway')) return 'osm:rail'
  if (tags.natural === 'water' || has('waterway water')) return 'osm:water'
  if (has('barrier')) return 'osm:barrier'
  if (has('power man_made aeroway')) return 'osm:infrastructure'
  if (has('boundary admin_level')) return 'osm:boundary'
  if (has('landuse')) return 'osm:landuse'
  if (has('natural')) return 'osm:natural'
  if (has('leisure')) return 'osm:leisure'
  if (has('amenity shop tourism office craft historic')) return 'osm:poi'
  return 'osm:other'
}

/** The tags that a mapping preset sets, by keys such as `id:amenity/cafe`. */
export type PresetTags = (key: string) => OsmTags | undefined

/** Presets have their colours only where `loadPresetTags` was awaited and its answer is given. */
export function shapeColour(key: string, presetTags?: PresetTags): string {
  const tags = presetTags?.(key)
  return golfShapeColours.get(tags ? osmTagClass(tags) : key) ?? unknown
}

/** Of a value of the key `golf`, or of a surface. */
export function golfTagColour(value: string | null | undefined, presetTags?: PresetTags): string {
  return value ? shapeColour(golfTagSurface.get(value) ?? value, presetTags) : unknown
}
