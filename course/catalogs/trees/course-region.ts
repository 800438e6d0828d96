/**
 * The kind of country that a course lies in, from its name or its position.
 * Every region is also the id of a planting mix.
 */

/** Tried in order; a word counts anywhere in the text, in longer words too. */
const regionWords = [
  ['links', ['Links', 'St Andrews', 'St. Andrews']],
  [
    'tropical',
    [
      'Tropical',
      'Hawaii',
      'Caribbean',
      'Bahamas',
      'Bermuda',
      'Puerto Rico',
      'Jamaica',
      'Bali',
      'Phuket',
      'Fiji',
      'Thailand',
      'Malaysia',
      'Indonesia',
      'Philippines',
      'Vietnam',
      'Singapore',
    ],
  ],
  [
    'desert',
    [
      'Desert',
      'Arizona',
      'Nevada',
      'New Mexico',
      'Scottsdale',
      'Phoenix',
      'Las Vegas',
      'Palm Springs',
      'Dubai',
      'Abu Dhabi',
      'Qatar',
      'Mojave',
      'Sahara',
      'Egypt',
      'Saudi',
    ],
  ],
  ['gulf', ['Florida', 'Louisiana', 'Bayou', 'Everglades', 'Gulf']],
  ['california', ['California']],
  ['texas', ['Texas', 'Oklahoma']],
  [
    'rockies',
    [
      'Mountain',
      'Alpine',
      'Aspen',
      'Vail',
      'Colorado',
      'Rockies',
      'Banff',
      'Canmore',
      'Jasper',
      'Utah',
      'Idaho',
      'Montana',
      'Wyoming',
      'Tahoe',
    ],
  ],
  ['northwest', ['Washington', 'Oregon', 'British Columbia', 'Whistler', 'Alaska']],
  [
    'southeast',
    [
      'Georgia',
      'Carolina',
      'Alabama',
      'Mississippi',
      'Tennessee',
      'Virginia',
      'Kentucky',
      'Arkansas',
    ],
  ],
  [
    'midwest',
    ['Iowa', 'Kansas', 'Nebraska', 'Dakota', 'Missouri', 'Illinois', 'Saskatchewan', 'Manitoba'],
  ],
  ['british', ['United Kingdom', 'England', 'Scotland', 'Wales', 'Ireland']],
  [
    'mediterranean',
    ['Spain', 'Portugal', 'Italy', 'Greece', 'Cyprus', 'Malta', 'Turkey', 'Morocco', 'Israel'],
  ],
  ['asia', ['Japan', 'Korea', 'China', 'Taiwan']],
  ['newzealand', ['New Zealand']],
  ['australia', ['Australia']],
  ['africa', ['South Africa', 'Namibia', 'Zimbabwe', 'Botswana']],
  [
    'europe',
    [
      'Germany',
      'Netherlands',
      'Belgium',
      'Denmark',
      'Sweden',
      'Norway',
      'Finland',
      'Austria',
      'Switzerland',
      'Czech',
      'Poland',
      'France',
      'Iceland',
    ],
  ],
] as const satisfies readonly (readonly [string, readonly string[]])[]

/**
 * Taken from the first column of the table, so a new row extends the type by itself. northeast has
 * no words and is added by hand, as the answer when nothing matches.
 */
export type CourseRegion = (typeof regionWords)[number][0] | 'northeast'

/**
 * Lowered once at load, so a lookup only has to lower the name. The inner `as const` keeps the
 * region a literal type, which regionOfName returns.
 */
const lowerCaseWords = regionWords.map(
  ([region, words]) => [region, words.map(word => word.toLowerCase())] as const,
)

export function regionOfName(text: string | null | undefined): CourseRegion {
  const name = (text ?? '').toLowerCase()
  // The order of rows matters because words match inside longer ones: "arkansas" contains
  // "kansas", and is southeast only because that row stands before midwest.
  const match = lowerCaseWords.find(([, words]) => words.some(word => name.includes(word)))
  return match?.[0] ?? 'northeast'
}

function californiaCoastTest(lat: number, lon: number): boolean {
  // The eastern edge slants west going north, from -116.8 at latitude 32.4 to about -121.8 at
  // 39.5. At 36.57 it lies near -119.7, so -121.95 is on the coast side.
  return lat >= 32.4 && lat <= 39.5 && lon >= -124.6 && lon < -116.8 - 0.7 * (lat - 32.4)
}

/**
 * This box overlaps the Californian coast: 33, -118 passes both tests. The caller must therefore
 * ask for the coast first.
 */
function desertSouthwestTest(lat: number, lon: number): boolean {
  return lat >= 31 && lat <= 37.8 && lon >= -120 && lon <= -103
}

/**
 * Neither box has a southern limit. northAmericanRegion has already returned for latitudes below
 * 23.5 when it asks; other callers must bound the latitude themselves.
 */
export function gulfCoastTest(lat: number, lon: number): boolean {
  const florida = lat < 30.8 && lon > -87.7 && lon < -79
  const southTexas = lat < 28.6 && lon > -100 && lon < -96
  return florida || southTexas
}

/** Where the Rockies end and the Canadian prairie begins. */
function divideLongitude(lat: number): number {
  // The two pieces meet at 51.1, where both give about -114.8. Further north the line runs west
  // faster, reaching -117.24 at 53.1.
  return lat <= 51.1 ? -113.9 - 0.43 * (lat - 49) : -114.8 - 1.22 * (lat - 51.1)
}

function mountainWestTest(lat: number, lon: number): boolean {
  // The slanting divide counts only north of 49; south of it the fixed edge at -104.5 ends the
  // region.
  const prairie = lat > 49 && lon > divideLongitude(lat)
  return lat > 37.8 && lon >= -125 && lon <= -104.5 && !prairie
}

export function regionAt(
  lat: number | null | undefined,
  lon: number | null | undefined,
): CourseRegion {
  // Zero is a valid coordinate, so the check is for finite numbers and not for truthiness.
  if (!isCoordinate(lat) || !isCoordinate(lon)) return 'northeast'
  const inNorthAmerica = lat > 14 && lat < 72 && lon > -170 && lon < -50
  return inNorthAmerica ? northAmericanRegion(lat, lon) : regionElsewhere(lat, lon)
}

export function isCoordinate(value: number | null | undefined): value is number {
  // Number.isFinite converts nothing, so null, undefined, NaN and the infinities all fail. The
  // range is not checked: 200 passes.
  return Number.isFinite(value)
}

// In both functions the first rule that holds decides.
function northAmericanRegion(lat: number, lon: number): CourseRegion {
  // The strip east of -80 has to come before the gulf test, whose Florida box reaches to -79: 25,
  // -79.5 is tropical.
  if (lat < 23.5 || (lat < 27.5 && lon > -80 && lon < -72)) return 'tropical'
  if (gulfCoastTest(lat, lon) || (lat < 31 && lon >= -94 && lon <= -87.7)) return 'gulf'
  if (californiaCoastTest(lat, lon)) return 'california'
  // The second box continues the desert south of 31 and must precede the Texas rule, which also
  // covers 30.5, -104.
  if (desertSouthwestTest(lat, lon) || (lat < 31 && lon >= -117 && lon <= -103)) return 'desert'
  if (mountainWestTest(lat, lon)) return lon < -120.5 && lat > 41.5 ? 'northwest' : 'rockies'
  if (lat > 49 && lon < -125) return 'northwest'
  if (lat >= 25.8 && lat < 37 && lon >= -106.6 && lon < -94.4) return 'texas'
  if (lat < 37.5 && lon >= -94.4 && lon < -75) return 'southeast'
  if (lon >= -104.5 && lon < -89.5 && lat < 47) return 'midwest'
  if (lat >= 49 && lon < -95) return 'midwest'
  return 'northeast'
}

function regionElsewhere(lat: number, lon: number): CourseRegion {
  // Must come before the next rule, whose box contains this one.
  if (lat > 49.8 && lat < 61 && lon > -11 && lon < 2) return 'british'
  if (lat > 35 && lat < 72 && lon >= -25 && lon < 45) {
    // The southern limit rises to 46.5 between 6.6 and 18.6 east: at latitude 45.5, longitude 9.2
    // is mediterranean but 2.4 is europe.
    const south = lat < 44.5 || (lat < 46.5 && lon > 6.6 && lon < 18.6)
    return south ? 'mediterranean' : 'europe'
  }
  // Takes its strip out of the larger desert box below, so the two cannot be swapped.
  if (lat > 29 && lat <= 35 && lon >= -10 && lon < 36) return 'mediterranean'
  if (lat > 12 && lat < 35 && lon >= -18 && lon < 60) return 'desert'
  if (lat >= 22 && lat < 55 && lon >= 100 && lon < 150) return 'asia'
  if (lat > -48 && lat < -33 && lon > 165 && lon < 179) return 'newzealand'
  if (lat > -45 && lat < -19 && lon > 112 && lon < 155) return 'australia'
  if (lat > -36 && lat < -15 && lon > 10 && lon < 41) return 'africa'
  if (lat < -23 && lon > -80 && lon < -50) {
    return lat > -40 && lon < -69 ? 'mediterranean' : 'europe'
  }
  return Math.abs(lat) < 25 ? 'tropical' : 'europe'
}
