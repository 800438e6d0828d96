/*
 * Sorts map buildings into the program's building types. Clubhouses and toilets are recognised
 * first, from several tags, and whatever remains is looked up by its `building` value in a map
 * built once from the table. A value the table lacks becomes "other".
 */
import type { OsmTags } from '../../catalogs/osm-element'
import type { BuildingType } from './map-context'

/**
 * `satisfies` makes the compiler reject a key that is no `BuildingType`. The plain `yes` counts as
 * a house. Clubhouse, washroom and other have no row, because `buildingTypeOf` gives them itself.
 */
const valuesOfType = {
  house: [
    'house',
    'detached',
    'bungalow',
    'cabin',
    'semidetached_house',
    'terrace',
    'residential',
    'yes',
  ],
  apartments: ['apartments', 'dormitory', 'hotel'],
  commercial: ['commercial', 'retail', 'office', 'kiosk', 'supermarket'],
  industrial: ['industrial', 'warehouse', 'hangar', 'manufacture'],
  garage: ['garage', 'garages', 'carport'],
  shed: ['shed', 'hut', 'roof', 'service'],
  religious: [
    'church',
    'cathedral',
    'chapel',
    'mosque',
    'synagogue',
    'temple',
    'religious',
    'shrine',
  ],
  agricultural: [
    'barn',
    'farm',
    'farm_auxiliary',
    'stable',
    'cowshed',
    'greenhouse',
    'silo',
    'sty',
  ],
  public: [
    'school',
    'university',
    'college',
    'kindergarten',
    'hospital',
    'clinic',
    'fire_station',
    'government',
    'civic',
    'public',
    'train_station',
    'transportation',
  ],
  tower: ['tower', 'transformer_tower'],
  stadium: ['stadium', 'grandstand', 'sports_hall'],
  bunker: ['bunker', 'military'],
  ruin: ['ruins', 'construction'],
  tent: ['tent', 'marquee', 'awning'],
} as const satisfies Partial<Record<BuildingType, string[]>>

/**
 * Turns the table round, from value to type. Each value should stand in one row only: if it stood
 * in two, the later row would win.
 */
const typeOfValue = new Map(
  Object.entries(valuesOfType).flatMap(([type, values]) =>
    values.map((value): [string, BuildingType] => [value, type as BuildingType]),
  ),
)

/** By the value of the `building` tag and the element's tags. */
export function buildingTypeOf(building: string, tags: OsmTags): BuildingType {
  // The clubhouse test must come first: a building tagged `club=golf` and `toilets=yes` is a
  // clubhouse, not a washroom.
  if (isClubhouse(building, tags)) return 'clubhouse'
  if (building === 'toilets' || tags.amenity === 'toilets' || tags.toilets === 'yes') {
    return 'washroom'
  }
  return typeOfValue.get(building) ?? 'other'
}

/**
 * Matches whole words in any script: "Pine Club House" fits, "Clubhouses" does not, as a letter
 * follows. The lookarounds do what `\b` would do for ASCII letters only.
 */
const clubName = /(?<![\p{L}\p{N}_])(?:club ?house|golf club|country club)(?![\p{L}\p{N}_])/iu

function isClubhouse(building: string, tags: OsmTags): boolean {
  return (
    building === 'clubhouse' ||
    tags.golf === 'clubhouse' ||
    tags.amenity === 'clubhouse' ||
    tags.club === 'golf' ||
    clubName.test(tags.name ?? '')
  )
}
