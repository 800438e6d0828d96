import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import { teeMarkers } from '../../../course/catalogs/look/look-choices'
import {
  defaultPinFlagLook,
  type PinFlagField,
  pinFlagKey,
  pinFlagLookKeys,
  pinFlagPresetOf,
  pinFlagPresets,
  pinFlagRanges,
} from '../../../course/catalogs/look/pin-flag-look'
import { Checkbox } from '../../kit/checkbox'
import { SelectField } from '../../kit/select-field'
import { FlagLogo } from './flag-logo'
import { LookColourRow } from './look-colour-row'
import { LookSection } from './look-section'
import { LookSelect } from './look-select'
import { LookSlider } from './look-slider'
import {
  flagColourModeOptions,
  flagPatternOptions,
  flagstickPatternOptions,
} from './pin-flag-options'
import type { CourseTee } from './use-course-tees'
import styles from './whole-course-look-panel.module.css'

type FlagStylePanelProps = {
  look: CourseStyle
  /** The draft's own values. */
  changes: CourseStyle
  setLook(fields: CourseStyle): void
  /** Shows values in the running game; called with nothing, it ends that. */
  previewLook?: (fields?: CourseStyle) => void
  tees: readonly CourseTee[]
}

const markerOptions = teeMarkers.map(({ id, label }) => ({ value: id, label }))
const ownMarkerOptions = [{ value: '', label: "As the course's" }, ...markerOptions]
const presetOptions = pinFlagPresets.map(({ id, label }) => ({ value: id, label }))

export function FlagStylePanel(props: FlagStylePanelProps) {
  const { look, changes, setLook, previewLook, tees } = props
  const changed = Object.keys(changes)
  const read = (field: PinFlagField) => look[pinFlagKey(field)] ?? String(defaultPinFlagLook[field])
  const set = (field: PinFlagField, value: string | number | boolean) =>
    setLook({ [pinFlagKey(field)]: String(value) })
  const colour = (label: string, field: PinFlagField) => (
    <LookColourRow
      label={label}
      value={read(field)}
      onSet={value => set(field, value)}
      onPreview={
        previewLook && (value => previewLook(value ? { [pinFlagKey(field)]: value } : undefined))
      }
    />
  )
  const preset = pinFlagPresetOf(look)
  const custom = {
    value: 'custom',
    label: preset === 'custom' ? 'Custom' : 'Custom: change a field below',
  }

  return (
    <>
      <LookSection title="Pin flag" changed={changed.some(key => key.startsWith('pinFlag:'))}>
        <div className={styles.flag}>
          <LookSelect
            label="Flag style"
            title="A preset fills every flag and flagstick field; change any of them below and the flag is your own, Custom"
            value={preset}
            options={[...presetOptions, { ...custom, isDisabled: true }]}
            onPick={id => {
              const picked = pinFlagPresets.find(one => one.id === id)
              if (picked) setLook(pinFlagLookKeys(picked.look))
            }}
          />
          <LookSelect
            label="Flag colours"
            title="Colour the flags by where the pin is cut, or every flag the same"
            value={read('colorMode')}
            options={flagColourModeOptions}
            onPick={value => set('colorMode', value)}
          />
          {read('colorMode') === 'single' ? (
            colour('Flag colour', 'flagColor')
          ) : (
            <div>
              {colour('Front pin', 'frontColor')}
              {colour('Middle pin', 'middleColor')}
              {colour('Back pin', 'backColor')}
            </div>
          )}
          <LookSelect
            label="Flag pattern"
            title="What is printed over the flag's colour"
            value={read('pattern')}
            options={flagPatternOptions}
            onPick={value => set('pattern', value)}
          />
          {read('pattern') !== 'solid' && (
            <>
              {colour('Pattern colour', 'patternColor')}
              <LookSlider
                label="Pattern size"
                title="Checks or stripes down the flag"
                value={Number(read('patternScale'))}
                {...pinFlagRanges.patternScale}
                step={1}
                onSet={value => set('patternScale', Math.round(value))}
              />
            </>
          )}
          <FlagLogo
            value={look['pinFlag:logo'] ?? ''}
            size={Number(read('logoSize'))}
            onSet={value => setLook({ 'pinFlag:logo': value })}
            onSize={value => set('logoSize', value)}
          />
        </div>
      </LookSection>

      <LookSection
        title="Flagstick and cup"
        changed={changed.some(key => /^pinFlag:(stick|painted)/.test(key))}
      >
        <div className={styles.flag}>
          <LookSelect
            label="Flagstick pattern"
            title="The flagstick in one colour, in bands of two, or a spiral of them"
            value={read('stickPattern')}
            options={flagstickPatternOptions}
            onPick={value => set('stickPattern', value)}
          />
          {colour('Flagstick colour', 'stickColor')}
          {read('stickPattern') !== 'solid' && (
            <>
              {colour('Second flagstick colour', 'stickColor2')}
              <LookSlider
                label="Bands"
                title="How many bands run up the flagstick"
                value={Number(read('stickStripes'))}
                {...pinFlagRanges.stickStripes}
                step={1}
                onSet={value => set('stickStripes', Math.round(value))}
              />
            </>
          )}
          <Checkbox
            label="Painted cup"
            title="The top of the cup sprayed white, as for a tournament"
            checked={read('paintedCupRim') === 'true'}
            onChange={({ target }) => set('paintedCupRim', target.checked)}
          />
        </div>
      </LookSection>

      <LookSection title="Tee markers" changed={changed.some(key => /^teeMarker(:|$)/.test(key))}>
        <div className={styles.flag}>
          <LookSelect
            label="The course's tee markers"
            title="The marker every tee uses unless it has its own; each is coloured as its tee"
            value={look.teeMarker || 'log'}
            options={markerOptions}
            onPick={teeMarker => setLook({ teeMarker })}
          />
        </div>
        {tees.length > 0 && (
          <div className={styles.tees}>
            <p>A tee can have a marker of its own:</p>
            {tees.map(({ id, name, colour }) => (
              <div
                key={id}
                className={styles.tee}
                title={`The ${name} tee's own marker, or the course's`}
              >
                <span className={styles.dot} style={{ background: colour }} />
                <span>{name}</span>
                <SelectField
                  aria-label={`${name} tee markers`}
                  value={look[`teeMarker:${id}`] ?? ''}
                  options={ownMarkerOptions}
                  isSearchable={false}
                  onChange={marker => setLook({ [`teeMarker:${id}`]: marker })}
                />
              </div>
            ))}
          </div>
        )}
      </LookSection>
    </>
  )
}
