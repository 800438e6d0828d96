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
import { fieldsOf } from '../shared/fields-of'
import { NumberField } from '../shared/number-field'
import type { ChallengeForm } from './challenge-form'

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

type Props = {
  form: ChallengeForm
  isFacility: boolean
  set: (part: Partial<ChallengeForm>) => void
}

export function RunConditionsForm({ form, isFacility, set }: Props) {
  const field = fieldsOf(form, set)
  return (
    <fieldset className={admin.group}>
      <legend>Conditions every run plays under</legend>
      <div className={admin.fields}>
        <ChoiceField label="Wind direction" options={windDirections} {...field('windDirection')} />
        <ChoiceField label="Wind speed" options={windSpeeds} {...field('windSpeed')} />
        <NumberField
          label="Temperature (°F)"
          empty={0}
          {...field('temperature')}
          value={form.temperature ?? 80}
        />
        <NumberField label="Altitude (ft, blank = course's)" {...field('altitudeFeet')} />
        <NumberField
          label="Green stimp"
          step={0.5}
          empty={0}
          {...field('greenStimp')}
          value={form.greenStimp ?? 10}
        />
        <ChoiceField label="Green firmness" options={firmness} {...field('greenFirmness')} />
        <ChoiceField label="Fairway firmness" options={firmness} {...field('fairwayFirmness')} />
        <Checkbox
          label="Lock the club"
          className={admin.tick}
          checked={form.lockClub}
          onChange={event => set({ lockClub: event.target.checked })}
        />
        {form.lockClub && (
          <ChoiceField
            label="Club"
            options={lockedClubOptions}
            {...field('forcedClub')}
            value={form.forcedClub ?? 'Driver'}
          />
        )}
        {form.type === 'distanceLadder' && (
          <NumberField
            label="On-target radius (yd)"
            empty={0}
            {...field('targetToleranceYards')}
            value={form.targetToleranceYards ?? 5}
          />
        )}
        {form.type === 'longDrive' && (
          <Checkbox
            label="Score total (carry + roll)"
            className={admin.tick}
            checked={form.measureTotalDistance}
            onChange={event => set({ measureTotalDistance: event.target.checked })}
          />
        )}
        {isFacility &&
          facilitySizes.map(([name, label]) => (
            <NumberField key={name} label={label} {...field(name)} />
          ))}
      </div>
    </fieldset>
  )
}
