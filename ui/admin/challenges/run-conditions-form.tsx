import { Checkbox } from '../../kit/checkbox'
import {
  GreenFirmness,
  humanizeValue,
  valuesWithoutCustom,
  WindDirection,
  WindSpeed,
} from '../../play/game-settings/game-settings'
import admin from '../shared/admin.module.css'
import { ChoiceField } from '../shared/choice'
import { NumberField } from '../shared/number-field'
import type { ChallengeForm, SetField } from './challenge-form'

const humanized = (values: readonly string[]) =>
  values.map(value => ({ value, label: humanizeValue(value) }))

const windDirections = humanized(Object.values(WindDirection))
const windSpeeds = humanized(valuesWithoutCustom(WindSpeed))
const firmness = humanized(valuesWithoutCustom(GreenFirmness))

const lockedClubOptions = [
  ...['Driver', 'Wood3', 'Wood5', 'Hybrid4', 'Iron4', 'Iron5', 'Iron6', 'Iron7', 'Iron8', 'Iron9'],
  ...['PitchingWedge', 'GapWedge', 'SandWedge', 'LobWedge', 'Putter'],
].map(value => ({ value, label: humanizeValue(value) }))

const facilitySizes = [
  ['fairwayWidthYards', 'Range fairway width (yd)'],
  ['greenWidthYards', 'Range green width (yd)'],
  ['greenDepthYards', 'Range green depth (yd)'],
] as const

type Props = { form: ChallengeForm; isFacility: boolean; set: SetField }

export function RunConditionsForm({ form, isFacility, set }: Props) {
  return (
    <fieldset className={admin.group}>
      <legend>Conditions every run plays under</legend>
      <div className={admin.fields}>
        <ChoiceField
          label="Wind direction"
          value={form.windDirection}
          options={windDirections}
          onChange={value => set('windDirection', value)}
        />
        <ChoiceField
          label="Wind speed"
          value={form.windSpeed}
          options={windSpeeds}
          onChange={value => set('windSpeed', value)}
        />
        <NumberField
          label="Temperature (°F)"
          empty={0}
          value={form.temperature ?? 80}
          onChange={value => set('temperature', value ?? 0)}
        />
        <NumberField
          label="Altitude (ft, blank = course's)"
          value={form.altitudeFeet}
          onChange={value => set('altitudeFeet', value)}
        />
        <NumberField
          label="Green stimp"
          step={0.5}
          empty={0}
          value={form.greenStimp ?? 10}
          onChange={value => set('greenStimp', value ?? 0)}
        />
        <ChoiceField
          label="Green firmness"
          value={form.greenFirmness}
          options={firmness}
          onChange={value => set('greenFirmness', value)}
        />
        <ChoiceField
          label="Fairway firmness"
          value={form.fairwayFirmness}
          options={firmness}
          onChange={value => set('fairwayFirmness', value)}
        />
        <Checkbox
          label="Lock the club"
          className={admin.tick}
          checked={form.lockClub}
          onChange={event => set('lockClub', event.target.checked)}
        />
        {form.lockClub && (
          <ChoiceField
            label="Club"
            value={form.forcedClub ?? 'Driver'}
            options={lockedClubOptions}
            onChange={value => set('forcedClub', value)}
          />
        )}
        {form.type === 'distanceLadder' && (
          <NumberField
            label="On-target radius (yd)"
            empty={0}
            value={form.targetToleranceYards ?? 5}
            onChange={value => set('targetToleranceYards', value ?? 0)}
          />
        )}
        {form.type === 'longDrive' && (
          <Checkbox
            label="Score total (carry + roll)"
            className={admin.tick}
            checked={form.measureTotalDistance}
            onChange={event => set('measureTotalDistance', event.target.checked)}
          />
        )}
        {isFacility &&
          facilitySizes.map(([name, label]) => (
            <NumberField
              key={name}
              label={label}
              value={form[name]}
              onChange={value => set(name, value)}
            />
          ))}
      </div>
    </fieldset>
  )
}
