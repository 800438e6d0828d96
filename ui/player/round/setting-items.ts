/** The settings of a round in words. What older games did not store is left out. */

import { countNoun } from '../../../course/basics/word-forms'
import type { RoundSettings } from '../../../server/types/rounds'
import {
  gameFormatLabel,
  gimmeRadiusLabel,
  humanizeValue,
  isDayPinSelection,
  physicsModelLabel,
  previewModeLabel,
  scoringTypeLabel,
} from '../../play/game-settings/game-settings'
import { formatTimeOfDay } from '../../play/game-settings/time-of-day'

/**
 * The label doubles as the React key in SettingsGroup, so it must be unique within its group.
 */
export type SettingItem = { label: string; value: string }
type Value = string | number | boolean | null | undefined
type Row = [label: string, value: Value]

/**
 * Zero and false pass, since both are real settings: a plain truthiness test would lose
 * "Mulligans: Off" and a temperature of 0.
 */
const isGiven = (value: unknown): value is string | number | boolean =>
  value !== null && value !== undefined && value !== ''

/**
 * The one place where rows are dropped, so the lists below can name each setting without checking
 * it first. Row order is kept.
 */
const itemsOf = (rows: Row[]): SettingItem[] =>
  rows.flatMap(([label, value]) =>
    isGiven(value)
      ? [{ label, value: typeof value === 'boolean' ? (value ? 'On' : 'Off') : String(value) }]
      : [],
  )

/** Puts a value into words, if there is one. */
const describeGiven = <Given>(
  value: Given | null | undefined,
  words: (value: Given) => Value,
): Value => (isGiven(value) ? words(value) : null)

const words = (value: string | undefined) => describeGiven(value, humanizeValue)
/**
 * A value of 0 is still told, as "0%", while an absent one gives null and loses its row.
 */
const rounded = (value: number | undefined, unit: string) =>
  describeGiven(value, number => `${Math.round(number)}${unit}`)
/**
 * If no part is given the result is an empty text, which isGiven turns down, so the whole row
 * disappears.
 */
const joined = (parts: Value[]) => parts.filter(isGiven).join(', ')

/**
 * Only 'normal' has a word of its own here; a value such as 'firm' takes the general route.
 */
export const firmnessLabel = (value: string): string =>
  value === 'normal' ? 'Medium' : humanizeValue(value)

const compassPoints = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const

function compassPoint(bearing: number): string {
  // The remainder keeps its sign in JavaScript, so 360 is added and the remainder taken again: -10
  // becomes 350, and 370 becomes 10.
  const turned = ((bearing % 360) + 360) % 360
  // Each point covers 45 degrees around itself. For 350 the division gives 7.78, rounded to 8, and
  // the last remainder brings that back to 0, which is N. Without it, bearings from 337.5 upwards
  // would run off the end of the list.
  return compassPoints[Math.round(turned / 45) % 8]!
}

function windDirection({ windDirection: named, windTowardDeg: bearing }: RoundSettings): Value {
  // A named direction is followed by just the bearing, as in "North East (45°)". The name 'course'
  // tells no compass point, so it goes on to the wording below, which adds one: "Course, toward E
  // (90°)".
  if (named && named !== 'course' && isGiven(bearing)) {
    return `${humanizeValue(named)} (${Math.round(bearing)}°)`
  }
  // Also covers a name without a bearing and a bearing without a name. The degrees are printed as
  // stored, so -10 reads "toward N (-10°)".
  return joined([
    words(named),
    describeGiven(bearing, degrees => `toward ${compassPoint(degrees)} (${Math.round(degrees)}°)`),
  ])
}

/**
 * Returns the same four groups in display order for any round, some perhaps with no items; leaving
 * those out is up to the caller. Temperature, altitude and wind are stored in °F, feet and mph and
 * converted for metric rounds only, so 68 becomes 20 °C and 1000 ft becomes 305 m.
 */
export function settingGroups(round: RoundSettings): { title: string; items: SettingItem[] }[] {
  const isMetric = round.unitOfMeasure === 'metric'
  // Rounds after converting, so 10 mph gives 16.09 and then 16. The unit is kept apart so that a
  // range can name it once.
  const speed = (mph: number) => Math.round(isMetric ? mph * 1.609344 : mph)
  const speedUnit = isMetric ? 'km/h' : 'mph'
  // The range needs both ends; with one alone its row is left out.
  const { windSpeedMinMph: calmest, windSpeedMaxMph: strongest } = round
  // Absent gusts and swirls count as 0, and a gust row needs both a speed and a chance above 0.
  const gust = round.windGustMph ?? 0
  const gustChance = round.windGustChancePct ?? 0
  const swirlChance = round.windSwirlChancePct ?? 0
  // The two putting distances are told only under this gimme setting, even if the round stores
  // them under another.
  const hasAutoPutt = round.gimmeRadius === 'autoPutt'
  // An empty list counts as no surfaces. The firmness words then stay, which matters because the
  // table shows nothing for an empty list either.
  const hasSurfaces = !!round.surfaceSettings?.length
  // Undefined without a list and 0 for an empty one; both drop the row, so "0 Holes" is never
  // shown.
  const holes = round.selectedHoleNumbers?.length

  return [
    {
      title: 'Match',
      items: itemsOf([
        ['Preset', words(round.presetId)],
        ['Game Format', describeGiven(round.gameFormat, gameFormatLabel)],
        ['Scoring Type', describeGiven(round.scoringType, scoringTypeLabel)],
        ['Holes Played', holes ? countNoun(holes, 'Hole') : null],
        ['Pin Selection', words(round.pinSelectionMode)],
        ['Pin Day', isDayPinSelection(round.pinSelectionMode) ? words(round.selectedPinDay) : null],
        ['Gimme Radius', describeGiven(round.gimmeRadius, gimmeRadiusLabel)],
        ['Auto-Putt 1-Putt (ft)', hasAutoPutt ? round.autoPuttOnePuttDistanceFeet : null],
        ['Auto-Putt 2-Putt (ft)', hasAutoPutt ? round.autoPuttTwoPuttDistanceFeet : null],
        ['Shot Assist', describeGiven(round.shotPreviewMode, previewModeLabel)],
        ['Putt Assist', describeGiven(round.puttPreviewMode, previewModeLabel)],
        ['Mulligans', round.enableMulligans],
        ['Lie Angles', round.enableLieAngles],
        ['Surface Penalties', round.enableSurfacePenalties],
        ['Units', words(round.unitOfMeasure)],
      ]),
    },
    {
      title: 'Weather',
      items: itemsOf([
        ['Weather', words(round.weatherSource)],
        ['Time Source', words(round.timeSource)],
        ['Time of Day', describeGiven(round.timeOfDayHours, formatTimeOfDay)],
        ['Cloud Cover', words(round.cloudCover)],
        ['Precipitation', words(round.precipitation)],
        ['Fog', words(round.fogLevel)],
        ['Storm', words(round.stormLevel)],
        [
          'Temperature',
          describeGiven(round.temperature, fahrenheit =>
            isMetric
              ? `${Math.round(((fahrenheit - 32) * 5) / 9)} °C`
              : `${Math.round(fahrenheit)} °F`,
          ),
        ],
        ['Altitude Source', words(round.elevationMode)],
        [
          'Altitude',
          describeGiven(round.altitudeFeet, feet =>
            isMetric ? `${Math.round(feet * 0.3048)} m` : `${Math.round(feet)} ft`,
          ),
        ],
      ]),
    },
    {
      title: 'Wind',
      items: itemsOf([
        ['Direction', windDirection(round)],
        [
          'Speed',
          joined([
            words(round.windSpeed),
            describeGiven(round.windSpeedMph, mph => `${speed(mph)} ${speedUnit}`),
          ]),
        ],
        [
          'Speed Range',
          isGiven(calmest) && isGiven(strongest)
            ? `${speed(calmest)}–${speed(strongest)} ${speedUnit}`
            : null,
        ],
        [
          'Direction Range',
          describeGiven(round.windDirectionRangeDeg, range => `±${Math.round(range * 10) / 10}°`),
        ],
        [
          'Gusts',
          gust > 0 && gustChance > 0
            ? `${speed(gust)} ${speedUnit}, ${Math.round(gustChance)}% chance`
            : null,
        ],
        ['Swirls', swirlChance > 0 ? `${Math.round(swirlChance)}% chance` : null],
      ]),
    },
    {
      title: 'Physics',
      items: itemsOf([
        ['Physics Model', describeGiven(round.physicsModel, physicsModelLabel)],
        ['Green Stimp', describeGiven(round.greenStimp, stimp => `${stimp} ft`)],
        // The table of surfaces says it more exactly.
        ['Green Firmness', hasSurfaces ? null : describeGiven(round.greenFirmness, firmnessLabel)],
        [
          'Fairway Firmness',
          hasSurfaces ? null : describeGiven(round.fairwayFirmness, firmnessLabel),
        ],
        ['Putt Roll at Impact', rounded(round.puttRollPercent, '%')],
        ['Launch Monitor Putt Data', round.useMonitorPuttLaunch],
        ['Lie Angle Strength', rounded(round.lieAngleStrengthPct, '%')],
        ['Turf Wetness', rounded(round.turfWetnessPct, '%')],
        ['Rain Wetness', rounded(round.rainWetnessPct, '%')],
        ['Greenside Bunker Within', rounded(round.bunkerGreensideYd, ' yd')],
        ['Fairway Bunker From', rounded(round.bunkerFairwayYd, ' yd')],
      ]),
    },
  ]
}
