/** What ground a map area is. */
import { isGolfFeature } from '../../catalogs/buildings/osm-tags'
import type { OsmTags } from '../../catalogs/osm-element'

/**
 * `surface` is the ground to draw; `source` records the tags that decided it, in the form
 * "landuse=meadow".
 */
export type LandcoverClass = { surface: string; source: string }

const landuseSurfaces = new Map([
  ['grass', 'grass'],
  ['village_green', 'grass'],
  ['recreation_ground', 'grass'],
  ['meadow', 'meadow'],
  ['farmland', 'farmland'],
  ['greenhouse_horticulture', 'farmland'],
  ['orchard', 'orchard'],
  ['plant_nursery', 'orchard'],
  ['vineyard', 'vineyard'],
  ['cemetery', 'cemetery'],
  ['residential', 'residential'],
  ['commercial', 'residential'],
  ['retail', 'residential'],
  ['industrial', 'residential'],
  ['flowerbed', 'garden'],
  ['allotments', 'garden'],
  ['quarry', 'dirt'],
  ['brownfield', 'dirt'],
  ['construction', 'dirt'],
  ['landfill', 'dirt'],
])

const naturalSurfaces = new Map([
  ['grassland', 'meadow'],
  ['heath', 'heath'],
  ['scrub', 'scrub'],
  ['wetland', 'wetland'],
  ['sand', 'beach'],
  ['beach', 'beach'],
  ['shoal', 'beach'],
  ['dune', 'dune'],
  ['mud', 'dirt'],
  ['bare_rock', 'rocks'],
  ['rock', 'rocks'],
  ['stone', 'rocks'],
  ['scree', 'rocks'],
  ['cliff', 'rocks'],
  ['shingle', 'gravel'],
  ['coastline', 'rocks'],
])

const leisureSurfaces = new Map([
  ['pitch', 'pitch'],
  ['park', 'park'],
  ['playground', 'playground'],
  ['garden', 'garden'],
  ['horse_riding', 'dirt'],
])

const surfaceSurfaces = new Map([
  ['gravel', 'gravel'],
  ['fine_gravel', 'gravel'],
  ['compacted', 'gravel'],
  ['pebblestone', 'gravel'],
  ['concrete', 'concrete'],
  ['dirt', 'dirt'],
  ['ground', 'dirt'],
  ['earth', 'dirt'],
  ['mud', 'dirt'],
  ['sand', 'beach'],
  ['grass', 'grass'],
])

/**
 * These are grounds as surfaceSurfaces returns them, not tag values, so "beach" stands here for
 * surface=sand.
 */
const looseGround = new Set(['gravel', 'dirt', 'beach'])

const hardCourtSports = new Set([
  'tennis',
  'basketball',
  'netball',
  'volleyball',
  'padel',
  'pickleball',
  'squash',
  'skateboard',
  'roller_skating',
  'table_tennis',
  'badminton',
  'multi',
  'hockey',
  'ice_hockey',
  'futsal',
])

const hardSurfaces = new Set([
  'asphalt',
  'concrete',
  'paved',
  'paving_stones',
  'acrylic',
  'hard',
  'tartan',
  'artificial_turf',
])

/** These say who looks after the land or where it lies, not what grows on it. */
const noGround = new Set([
  'leisure=nature_reserve',
  'leisure=resort',
  'leisure=marina',
  'landuse=military',
  'landuse=conservation',
  'natural=peninsula',
  'natural=bay',
  'natural=strait',
])

/**
 * An area with one of these tags gets no ground at all, even if another of its tags would name
 * one.
 */
const drawnByOtherStages = new Set([
  'natural=wood',
  'natural=water',
  'landuse=forest',
  'landuse=reservoir',
  'landuse=basin',
  'landcover=trees',
])

const isDrawnElsewhere = (tag: string) => drawnByOtherStages.has(tag)

/**
 * Rules run from the specific to the vague: land use, natural ground, parking, hard courts, other
 * leisure, bare surface, and last a general "landcover". Golf features and areas without tags give
 * undefined.
 */
export function landcoverOf(tags: OsmTags | undefined): LandcoverClass | undefined {
  if (!tags || isGolfFeature(tags)) return undefined
  const { landuse, natural, leisure, amenity, surface = '', sport } = tags
  // A missing key makes a text such as "natural=undefined", which is not in the set and so does no
  // harm.
  if (['natural', 'landuse', 'landcover'].some(key => isDrawnElsewhere(`${key}=${tags[key]}`))) {
    return undefined
  }

  const found = (table: Map<string, string>, key: string): LandcoverClass | undefined => {
    const ground = table.get(tags[key] ?? '')
    return ground ? { surface: ground, source: `${key}=${tags[key]}` } : undefined
  }
  // Land use goes before natural: landuse=meadow with natural=scrub is a meadow.
  const byKind = found(landuseSurfaces, 'landuse') ?? found(naturalSurfaces, 'natural')
  if (byKind) return byKind
  // Parking is concrete unless its surface is loose. "compacted" maps to gravel and is kept;
  // "grass" is known but not loose, and "asphalt" is not in the table, so both give concrete.
  if (amenity === 'parking') {
    const ground = surfaceSurfaces.get(surface)
    return ground && looseGround.has(ground)
      ? { surface: ground, source: `amenity=parking surface=${surface}` }
      : { surface: 'concrete', source: 'amenity=parking' }
  }
  // This must come before the leisure table, which would call each of these a plain pitch. Either
  // the sport or the surface is enough: sport=tennis without a surface gives concrete, with
  // "surface=?" in the source. The sport is compared as a whole, so a list such as
  // "tennis;basketball" does not match.
  if (leisure === 'pitch' && (hardCourtSports.has(sport ?? '') || hardSurfaces.has(surface))) {
    const source = `leisure=pitch sport=${sport || '?'} surface=${surface || '?'}`
    return { surface: 'concrete', source }
  }
  const known = found(leisureSurfaces, 'leisure') ?? found(surfaceSurfaces, 'surface')
  if (known) return known
  // A tag with an unknown value still shows that there is some ground. Tags in noGround are passed
  // over, so leisure=nature_reserve alone gives undefined, but next to an unlisted landuse value
  // that value becomes the source.
  const source = Object.entries({ landuse, natural, leisure })
    .flatMap(([key, value]) => (value ? [`${key}=${value}`] : []))
    .find(text => !noGround.has(text))
  return source ? { surface: 'landcover', source } : undefined
}
