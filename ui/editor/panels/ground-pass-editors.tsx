/** What the game does to the ground under a shape: digging, levelling, smoothing, marking. */

import type { GroundField } from '../../../course/catalogs/surfaces/dig-profile'
import {
  type DigProfile,
  digGroupHelp,
  digKindLabels,
  digKindOf,
  digProfileDefaults,
  digProfileFields,
} from '../../../course/catalogs/surfaces/dig-profile'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { HelpHeading, HelpLabel, HelpPopover, type HelpTopic } from '../../map/help-popover'
import type { FeatureUpdates } from '../editor-state'
import { Labelled, MixedCheckbox, NumberField } from './fields'
import styles from './panel.module.css'
import { type ShapeEdits, valuesDiffer } from './shape-edits'

/** The face is shaped by the course's bunker style, not by hand. */
const editedGroups = ['Lip', 'Bank', 'Floor', 'Noise', 'Material'] as const

type OwnSettingsProps = {
  features: readonly LayoutFeature[]
  /**
   * True as soon as a shape stores settings of its own, even if their numbers equal the usual
   * ones.
   */
  hasOwn: (shape: LayoutFeature) => boolean
  usual: string
  resetTitle: string
  onReset: () => void
}

/** Whether the shapes follow the usual settings, and the way back to them. */
function OwnSettings({ features, hasOwn, usual, resetTitle, onReset }: OwnSettingsProps) {
  // Of three shapes, none with own settings shows the usual text, one or two show Mixed, and three
  // show Custom. At none there is nothing to reset, so the button is off.
  const own = features.filter(hasOwn).length
  return (
    <div className={styles.statusRow}>
      <span>{own === 0 ? usual : own < features.length ? 'Mixed' : 'Custom'}</span>
      <button
        type="button"
        className={styles.link}
        title={resetTitle}
        disabled={own === 0}
        onClick={onReset}
      >
        Reset
      </button>
    </div>
  )
}

/**
 * Shows the numbers of `feature` and edits those of all `features`. A profile is stored whole or
 * not at all, so the first edit of a shape without one copies the preset into it with the one
 * field changed. Edits go through `updateEach` because each shape has to keep its own other
 * fields; Reset is the same for all and uses `update`.
 */
export function DigProfileEditor({ feature, features, update, updateEach }: ShapeEdits) {
  const kind = digKindOf(feature.surface)
  // A surface without a dig kind has no preset to fall back on, so the section is left out.
  if (!kind) return null
  // Both the display and the edits read through this, so a shape without a profile is compared and
  // changed as if it held the preset of `feature`'s kind.
  const profileOf = (shape: LayoutFeature): DigProfile =>
    shape.digProfile ?? digProfileDefaults[kind]
  const preset = `${digKindLabels[kind]} preset`
  return (
    <section className={styles.section} aria-label="Dig Profile">
      <HelpHeading text="Dig Profile" topic="digProfile" />
      <OwnSettings
        features={features}
        hasOwn={shape => !!shape.digProfile}
        usual={preset}
        resetTitle={`Reset every field to the ${preset}`}
        onReset={() => update({ digProfile: undefined })}
      />
      {editedGroups.map(group => (
        <div key={group} className={styles.group}>
          <HelpLabel text={group} title={group} help={digGroupHelp[group]} />
          <div className={styles.pair}>
            {digProfileFields
              .filter(field => field.group === group)
              .map(({ key, label, help, min, max, step }) => (
                <div key={key} className={styles.field}>
                  <HelpLabel text={label} title={`${group}: ${label}`} help={help} />
                  <NumberField
                    identity={`${feature.id}:${key}`}
                    name={`${group}: ${label}`}
                    value={profileOf(feature)[key]}
                    mixed={valuesDiffer(features, shape => profileOf(shape)[key])}
                    min={min}
                    max={max}
                    step={step}
                    onCommit={value =>
                      updateEach(shape => ({ digProfile: { ...profileOf(shape), [key]: value } }))
                    }
                  />
                </div>
              ))}
          </div>
        </div>
      ))}
    </section>
  )
}

/**
 * One number for every key beside the switch, so each listed field has something to show.
 */
type PassSettings<Key extends string> = { enabled: boolean } & Record<Key, number>

type PassSettingsEditorProps<Key extends string> = {
  edits: ShapeEdits
  label: string
  topic: HelpTopic
  /**
   * Stands in as a whole for a shape that stores no settings.
   */
  defaults: PassSettings<Key>
  fields: readonly GroundField<Key>[]
  /**
   * Undefined means that the shape follows the defaults; the status row counts shapes by this.
   */
  read: (shape: LayoutFeature) => PassSettings<Key> | undefined
  /**
   * Makes the update that stores the settings. Given undefined it has to clear them, since Reset
   * relies on that.
   */
  write: (settings: PassSettings<Key> | undefined) => FeatureUpdates
}

/**
 * Edits one pass over the ground without knowing which layout field holds it: `read` and `write`
 * reach the settings, and `fields` lists the numbers. The number fields are drawn only while
 * `feature` has the pass enabled, but switching it off keeps the numbers stored.
 */
export function PassSettingsEditor<Key extends string>({
  edits: { feature, features, update, updateEach },
  label,
  topic,
  defaults,
  fields,
  read,
  write,
}: PassSettingsEditorProps<Key>) {
  // The defaults are not merged in field by field, so settings that a shape does store must be
  // complete.
  const settingsOf = (shape: LayoutFeature) => read(shape) ?? defaults
  // The change is spread last, over each shape's own settings. Ticking Enabled on a shape without
  // any therefore stores all the default numbers together with the switch.
  const change = (changes: object) =>
    updateEach(shape => write({ ...settingsOf(shape), ...changes }))
  // The switch is split off so that `values` holds numbers only. They are those of `feature`;
  // where other shapes differ, the field shows as mixed instead.
  const { enabled, ...values } = settingsOf(feature)
  return (
    <section className={styles.section} aria-label={label}>
      <HelpHeading text={label} topic={topic} />
      <MixedCheckbox
        label="Enabled"
        value={enabled}
        mixed={valuesDiffer(features, shape => settingsOf(shape).enabled)}
        onChange={value => change({ enabled: value })}
      />
      <OwnSettings
        features={features}
        hasOwn={shape => !!read(shape)}
        usual="Importer default"
        resetTitle="Reset every field to the importer default"
        onReset={() => update(write(undefined))}
      />
      {enabled && (
        <div className={styles.pair}>
          {fields.map(({ key, label: name, help, min, max, step }) => (
            <Labelled key={key} label={name} help={help}>
              <NumberField
                identity={`${feature.id}:${key}`}
                name={name}
                value={(values as Record<string, number>)[key]!}
                mixed={valuesDiffer(features, shape => settingsOf(shape)[key])}
                min={min}
                max={max}
                step={step}
                onCommit={value => change({ [key]: value })}
              />
            </Labelled>
          ))}
        </div>
      )}
    </section>
  )
}

/**
 * Each key is the field of a shape that holds the mark, used both to read it and to build the
 * update.
 */
const marks = [
  { key: 'showLine', label: 'Line', help: 'Paint the painted boundary line along the outline.' },
  { key: 'showStakes', label: 'Stakes', help: 'Plant the marker stakes along the outline.' },
] as const

/**
 * An absent mark counts as shown, so only false is ever stored. Ticking writes undefined and
 * thereby removes the false, and a shape that says nothing compares equal to one that says true.
 */
export function BoundaryMarkingEditor({ feature, features, update }: ShapeEdits) {
  // Decided by exclusion: every surface but these two gets the title Hazard Line, so a new kind of
  // boundary that is not water has to be added here.
  const isWater = feature.surface !== 'out_of_bounds' && feature.surface !== 'hazard'
  const title = isWater ? 'Hazard Line' : 'Boundary Marking'
  return (
    <section className={styles.section} aria-label={title}>
      <HelpHeading text={title} topic="boundaryVisuals" />
      <div className={styles.ticks}>
        {marks.map(({ key, label, help }) => (
          <span key={key}>
            <MixedCheckbox
              label={label}
              value={feature[key] !== false}
              mixed={valuesDiffer(features, shape => shape[key] !== false)}
              onChange={shown => update({ [key]: shown ? undefined : false })}
            />
            <HelpPopover title={label}>{help}</HelpPopover>
          </span>
        ))}
      </div>
    </section>
  )
}
