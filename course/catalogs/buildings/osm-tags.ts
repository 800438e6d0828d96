import { isPlainObject, parseJson } from '../json-value'
import type { OsmTags } from '../osm-element'

/** Which map tags a course keeps, and how they travel through its drawing. */

const osmNoiseTagKeys: ReadonlySet<string> = new Set([
  'source',
  'note',
  'fixme',
  'comment',
  'created_by',
  'attribution',
  'image',
  'url',
  'website',
  'phone',
  'email',
  'fax',
  'opening_hours',
  'wikipedia',
  'wikidata',
  'wikimedia_commons',
  'mapillary',
  'description',
  'check_date',
  'import',
  'converted_by',
  'survey',
  'teskgolf:curve',
  'teskgolf:tree_spacing_cm',
  'teskgolf:tree_mix',
])

const noisePrefixes = [
  'source:',
  'note:',
  'fixme:',
  'name:',
  'alt_name',
  'old_name',
  'official_name',
  'short_name',
  'int_name',
  'loc_name',
  'nat_name',
  'reg_name',
  'sorting_name',
  'ref:',
  'contact:',
  'wikipedia:',
  'check_date:',
  'survey:',
  'tiger:',
  'gnis:',
  'nhd:',
  'massgis:',
  'canvec:',
  'geobase:',
  'linz',
  'naptan:',
  'osak:',
  'kms:',
  'ngbe:',
  '3dshapes:',
  'it:fvg:',
  'yh:',
  'chicago:',
  'dcgis:',
  'nycdoitt:',
  'lacounty:',
  'mvdgis:',
]

const golfTagValues = new Set([
  'tee',
  'green',
  'fairway',
  'bunker',
  'rough',
  'driving_range',
  'practice',
  'fringe',
  'apron',
  'water_hazard',
  'lateral_water_hazard',
  'hole',
  'pin',
  'path',
  'cartpath',
])

const lifecycleKeys: ReadonlySet<string> = new Set([
  'highway',
  'railway',
  'building',
  'waterway',
  'power',
  'aeroway',
  'landuse',
  'leisure',
  'amenity',
  'man_made',
  'barrier',
  'bridge',
  'natural',
  'golf',
])

const goneValues = new Set([
  'proposed',
  'planned',
  'razed',
  'demolished',
  'destroyed',
  'dismantled',
  'removed',
])

type MaybeTags = OsmTags | null | undefined

/** A course has tens of thousands of tags, but few different keys. */
const noiseByKey = new Map<string, boolean>()

function isNoise(key: string): boolean {
  let noise = noiseByKey.get(key)
  if (noise !== undefined) return noise
  const lowerCased = key.toLowerCase()
  noise =
    // The prepared sources keep such keys for their references and refuse them in data.
    key.startsWith('$') ||
    osmNoiseTagKeys.has(lowerCased) ||
    noisePrefixes.some(prefix => lowerCased.startsWith(prefix))
  noiseByKey.set(key, noise)
  return noise
}

// Tag keys are outside text: fromEntries also keeps one called "__proto__" as plain data.
const tagsOf = (entries: [string, string][]): Record<string, string> | undefined =>
  entries.length > 0 ? Object.fromEntries(entries) : undefined

export const meaningfulOsmTags = (tags: MaybeTags) =>
  tagsOf(Object.entries(tags ?? {}).filter(([key]) => !isNoise(key)))

/** The attribute with its leading blank, or empty text when there is nothing to write. */
export function osmTagsAttribute(tags: MaybeTags): string {
  if (!tags || Object.keys(tags).length === 0) return ''
  const escaped = JSON.stringify(tags)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
  return ` data-osm-tags="${escaped}"`
}

/** Reads the unescaped value of the attribute. */
export function readOsmTagsAttribute(
  value: string | null | undefined,
): Record<string, string> | undefined {
  const parsed = parseJson(value)
  if (!isPlainObject(parsed)) return undefined
  return tagsOf(
    Object.entries(parsed).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  )
}

export const isCartPath = (tags: MaybeTags) => tags?.golf === 'cartpath' || tags?.golf === 'path'

export const isGolfFeature = (tags: MaybeTags) =>
  golfTagValues.has(tags?.golf ?? '') || tags?.leisure === 'golf_course'

/** Mapped, but not standing there: planned or taken away. */
export const isGoneFeature = (tags: MaybeTags) =>
  tags?.railway === 'abandoned' ||
  Object.keys(tags ?? {}).some(key => goneValues.has(tags![key]!) && lifecycleKeys.has(key))
