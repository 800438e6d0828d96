/** The game settings a division plays: what the setup form offers, in its order. */
import {
  CloudCover,
  ElevationMode,
  FogLevel,
  GameFormat,
  GimmeRadius,
  GreenFirmness,
  humanizeValue,
  PinSelection,
  Precipitation,
  PreviewMode,
  previewModeLabel,
  ScoringType,
  StormLevel,
  TimeSource,
  valuesWithoutCustom,
  WeatherSource,
  WindDirection,
  WindSpeed,
} from '../../play/game-settings/game-settings'
import { formatTimeOfDay } from '../../play/game-settings/time-of-day'

/**
 * Values are strings because that is what a select hands back; pickedValue turns them into what
 * gets stored.
 */
type Option = { value: string; label: string }

/**
 * The kind tells how to render a setting and which type its value has: text for a choice, a number
 * for an hour and a boolean for onOff. Only the number kind has no options, as it isn't picked
 * from a list.
 */
export type SetupSetting = { key: string; label: string } & (
  | { kind: 'choice'; options: Option[] }
  | { kind: 'number'; step?: number }
  | { kind: 'hour'; options: Option[] }
  | { kind: 'onOff'; options: Option[] }
)

/**
 * The label function is called with the value alone, so the index that map also passes can't reach
 * it as a second argument.
 */
const labelled = (values: readonly string[], label = humanizeValue): Option[] =>
  values.map(value => ({ value, label: label(value) }))

/**
 * Takes either a ready list or an object whose values are the choices. The list form is for
 * settings that leave some values out, such as wind speed without its custom one.
 */
const choice = (
  key: string,
  label: string,
  values: readonly string[] | Readonly<Record<string, string>>,
  labelOf = humanizeValue,
): SetupSetting => ({
  key,
  label,
  kind: 'choice',
  options: labelled(Array.isArray(values) ? values : Object.values(values), labelOf),
})

const number = (key: string, label: string, step?: number): SetupSetting => ({
  key,
  label,
  kind: 'number',
  step,
})

/**
 * pickedValue compares with the text "true", so these two values can't be reworded; the labels
 * can.
 */
const onOff = (key: string, label: string): SetupSetting => ({
  key,
  label,
  kind: 'onOff',
  options: [
    { value: 'true', label: 'On' },
    { value: 'false', label: 'Off' },
  ],
})

/**
 * Covers the hours 0 to 23, each kept as text for the select: hour 13 has the value "13" and is
 * stored as the number 13.
 */
const hours: Option[] = Array.from({ length: 24 }, (_, hour) => ({
  value: String(hour),
  label: formatTimeOfDay(hour),
}))

/**
 * Greens and fairways share this list, so a change to it affects both settings.
 */
const firmness = valuesWithoutCustom(GreenFirmness)

/**
 * The keys are the field names of the stored setup, typed as plain strings, so the compiler won't
 * notice a misspelt one. setupSummary reads greenStimp, greenFirmness and gimmeRadius under the
 * same names. Pins, wind direction and wind speed reappear in the event form, where a round can
 * choose its own.
 */
export const setupSettingFields: readonly { title: string; settings: readonly SetupSetting[] }[] = [
  {
    title: 'Greens and pins',
    settings: [
      number('greenStimp', 'Green stimp', 0.5),
      choice('greenFirmness', 'Green firmness', firmness),
      choice('fairwayFirmness', 'Fairway firmness', firmness),
      choice('gimmeRadius', 'Gimmes', GimmeRadius),
      number('autoPuttOnePuttDistanceFeet', 'Auto-putt: 1 putt inside (ft)'),
      number('autoPuttTwoPuttDistanceFeet', 'Auto-putt: 2 putts inside (ft)'),
      choice('pinSelectionMode', 'Pins (rounds override)', PinSelection),
    ],
  },
  {
    title: 'Wind and weather',
    settings: [
      choice('windDirection', 'Wind direction (rounds may override)', WindDirection),
      choice('windSpeed', 'Wind speed (rounds may override)', valuesWithoutCustom(WindSpeed)),
      number('temperature', 'Temperature (°F)'),
      choice('elevationMode', 'Elevation', ElevationMode),
      choice('weatherSource', 'Weather source', WeatherSource),
      choice('timeSource', 'Time source', TimeSource),
      { key: 'timeOfDayHours', label: 'Time of day', kind: 'hour', options: hours },
      choice('cloudCover', 'Cloud cover', CloudCover),
      choice('precipitation', 'Precipitation', Precipitation),
      choice('fogLevel', 'Fog', FogLevel),
      choice('stormLevel', 'Storm', StormLevel),
    ],
  },
  {
    title: 'Play',
    settings: [
      choice('scoringType', 'Scoring', ScoringType),
      choice('gameFormat', 'Format', GameFormat),
      choice('shotPreviewMode', 'Shot assist', PreviewMode, previewModeLabel),
      choice('puttPreviewMode', 'Putt assist', PreviewMode, previewModeLabel),
      onOff('enableLieAngles', 'Lie angles'),
      onOff('enableSurfacePenalties', 'Surface penalties'),
      onOff('enableMulligans', 'Mulligans'),
    ],
  },
]

/** The stored value of what was picked in a select. */
export function pickedValue({ kind }: SetupSetting, picked: string) {
  // A blank pick has to be dealt with before the call: an empty string would become 0, which is
  // midnight, for an hour, and false for an onOff setting. Choices pass through unchanged.
  if (kind === 'hour') return Number(picked)
  return kind === 'onOff' ? picked === 'true' : picked
}
