/** The settings of a round, as the game, the server and every page name them. */

export const GameFormat = {
  Individual: 'individual',
  BestBall: 'bestBall',
  AlternateShot: 'alternateShot',
  Scramble: 'scramble',
  Shamble: 'shamble',
} as const

/**
 * The values are what is stored and looked up for a label, while the keys serve only the code. `as
 * const` keeps each value a literal type, so a union can be drawn from them.
 */
export const ScoringType = {
  StrokePlay: 'strokePlay',
  MatchPlay: 'matchPlay',
  Stableford: 'stableford',
  Skins: 'skins',
  Wolf: 'wolf',
} as const

export const PreviewMode = {
  Off: 'off',
  Manual: 'manual',
  On: 'on',
  AutoAim: 'autoAim',
  AutoAimPreview: 'autoAimPreview',
} as const

export const ElevationMode = {
  Course: 'course',
  Global: 'global',
  Custom: 'custom',
} as const

export const UnitSystem = {
  Imperial: 'imperial',
  Metric: 'metric',
} as const

/**
 * The eight compass points, and `course`, which names no direction itself.
 */
export const WindDirection = {
  North: 'north',
  NorthEast: 'northEast',
  East: 'east',
  SouthEast: 'southEast',
  South: 'south',
  SouthWest: 'southWest',
  West: 'west',
  NorthWest: 'northWest',
  Course: 'course',
} as const

export const WeatherSource = {
  Manual: 'manual',
  RealTime: 'realTime',
  Random: 'random',
} as const

export const TimeSource = {
  Manual: 'manual',
  RealTime: 'realTime',
} as const

export const PhysicsModel = {
  Standard: 'standard',
  Legacy: 'legacy',
} as const

/**
 * `custom` stands beside the named steps; `valuesWithoutCustom` takes it out where only those are
 * wanted.
 */
export const WindSpeed = {
  NoWind: 'noWind',
  Calm: 'calm',
  Breezy: 'breezy',
  Windy: 'windy',
  Strong: 'strong',
  Gale: 'gale',
  Custom: 'custom',
} as const

export const CloudCover = {
  Clear: 'clear',
  PartlyCloudy: 'partlyCloudy',
  Overcast: 'overcast',
} as const

export const Precipitation = {
  None: 'none',
  LightRain: 'lightRain',
  Rain: 'rain',
  HeavyRain: 'heavyRain',
  LightSnow: 'lightSnow',
  Snow: 'snow',
  HeavySnow: 'heavySnow',
} as const

export const FogLevel = {
  None: 'none',
  Light: 'light',
  Moderate: 'moderate',
  Heavy: 'heavy',
} as const

export const StormLevel = {
  None: 'none',
  Light: 'light',
  Moderate: 'moderate',
  Severe: 'severe',
} as const

export const GreenFirmness = {
  Soft: 'soft',
  Normal: 'normal',
  Firm: 'firm',
  VeryFirm: 'veryFirm',
  Custom: 'custom',
} as const

export const PinDay = {
  Thursday: 'thursday',
  Friday: 'friday',
  Saturday: 'saturday',
  Sunday: 'sunday',
} as const

/**
 * Spreading `PinDay` keeps the days in one place: a day added there becomes a selection here and
 * is recognised by `isDayPinSelection`.
 */
export const PinSelection = {
  Random: 'random',
  FrontMiddleBackRotation: 'frontMiddleBackRotation',
  ...PinDay,
} as const

/**
 * Steps of one foot up to six, then of two feet up to twenty. A value between them, such as
 * `sevenFeet`, has no label and is shown raw.
 */
export const GimmeRadius = {
  Off: 'off',
  OneFoot: 'oneFoot',
  TwoFeet: 'twoFeet',
  ThreeFeet: 'threeFeet',
  FourFeet: 'fourFeet',
  FiveFeet: 'fiveFeet',
  SixFeet: 'sixFeet',
  EightFeet: 'eightFeet',
  TenFeet: 'tenFeet',
  TwelveFeet: 'twelveFeet',
  FourteenFeet: 'fourteenFeet',
  SixteenFeet: 'sixteenFeet',
  EighteenFeet: 'eighteenFeet',
  TwentyFeet: 'twentyFeet',
  AutoPutt: 'autoPutt',
  AutoPuttTour: 'autoPuttTour',
} as const

export const ChallengeType = {
  ClosestToPin: 'closestToPin',
  LongDrive: 'longDrive',
  DistanceLadder: 'distanceLadder',
} as const

/**
 * Settings may be absent, so the helpers below accept null and undefined and answer '--' or false.
 */
type Value = string | null | undefined

/** A value without a label of its own is shown as it is: newer games may send more. */
function labelOf(labels: Record<string, string>) {
  // A Map holds only the labels it was given. Indexing the object would also find inherited names
  // such as `constructor`.
  const known = new Map(Object.entries(labels))
  // Null, undefined and the empty string all read '--', while an unknown value comes back
  // unchanged.
  return (value: Value) => (value ? (known.get(value) ?? value) : '--')
}

export const gameFormatLabel = labelOf({
  individual: 'Individual',
  bestBall: 'Best Ball',
  alternateShot: 'Alternate Shot',
  scramble: 'Scramble',
  shamble: 'Shamble',
})

export const scoringTypeLabel = labelOf({
  strokePlay: 'Stroke',
  matchPlay: 'Match',
  stableford: 'Stableford',
  skins: 'Skins',
  wolf: 'Wolf',
})

export const previewModeLabel = labelOf({
  off: 'Off',
  manual: 'Toggle Preview',
  on: 'Show Preview',
  autoAim: 'Auto Aim',
  autoAimPreview: 'Auto Aim + Preview',
})

/**
 * `beta` has a label though `PhysicsModel` has no such member, so a round that carries it still
 * reads well.
 */
export const physicsModelLabel = labelOf({
  standard: 'Standard',
  legacy: 'Legacy',
  beta: 'Beta',
})

/**
 * The keys must equal the values of `GimmeRadius`. The parameter type is a plain record, so the
 * compiler won't report a label that is missing or misspelt; the raw value would simply appear.
 */
export const gimmeRadiusLabel = labelOf({
  off: 'Off',
  oneFoot: '1 ft',
  twoFeet: '2 ft',
  threeFeet: '3 ft',
  fourFeet: '4 ft',
  fiveFeet: '5 ft',
  sixFeet: '6 ft',
  eightFeet: '8 ft',
  tenFeet: '10 ft',
  twelveFeet: '12 ft',
  fourteenFeet: '14 ft',
  sixteenFeet: '16 ft',
  eighteenFeet: '18 ft',
  twentyFeet: '20 ft',
  autoPutt: 'Auto Putt',
  autoPuttTour: 'Auto Putt Tour',
})

export const challengeTypeLabel = labelOf({
  closestToPin: 'Closest to Pin',
  longDrive: 'Long Drive',
  distanceLadder: 'Distance Ladder',
})

/**
 * A missing half drops out together with its separator: `bestBall` with null reads "Best Ball",
 * and with `matchPlay` it reads "Best Ball · Match". Only when both are missing does '--' appear.
 */
export function formatAndScoring(format: Value, scoring: Value): string {
  const parts = [format && gameFormatLabel(format), scoring && scoringTypeLabel(scoring)]
  return parts.filter(Boolean).join(' · ') || '--'
}

/** `partlyCloudy` reads "Partly Cloudy". */
export function humanizeValue(value: Value): string {
  if (!value) return '--'
  // A space goes in wherever a small letter meets a capital, so digits and runs of capitals stay
  // joined.
  const spaced = value.replace(/([a-z])([A-Z])/g, '$1 $2')
  return spaced.charAt(0).toUpperCase() + spaced.slice(1)
}

/**
 * Keeps the order in which the members are declared, so reordering a constant reorders this list
 * too.
 */
export const valuesWithoutCustom = (members: Readonly<Record<string, string>>): string[] =>
  Object.values(members).filter(value => value !== 'custom')

/**
 * Widened to strings, as `includes` on the literal type would refuse an arbitrary selection.
 */
const pinDays: readonly string[] = Object.values(PinDay)

/**
 * A missing selection becomes the empty string, which is no day, and gives false.
 */
export const isDayPinSelection = (selection: Value): boolean => pinDays.includes(selection ?? '')
