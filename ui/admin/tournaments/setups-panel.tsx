import { useRef, useState } from 'react'
import { isSame } from '../../../course/basics/is-same'
import type {
  SettingsPreset,
  SettingValue,
  TournamentSetup,
  TournamentSetupRecord,
} from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { rebaseForm } from '../../frame/rebase-form'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { isSending } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { TextField } from '../../kit/text-field'
import admin from '../shared/admin.module.css'
import { ChoiceField, optionsOf } from '../shared/choice'
import { FailureLine } from '../shared/failure-line'
import { fieldsOf } from '../shared/fields-of'
import { useAskWhenHalfFilled } from '../shared/half-filled'
import { latestOf } from '../shared/latest-of'
import { NumberField } from '../shared/number-field'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { withEdit } from '../shared/with-edit'
import { emptySetup, setupRecord, setupSummary, setupToForm, teeRuleLabels } from './setup-form'
import { pickedValue, type SetupSetting, setupSettingFields } from './setup-settings'
import { setupsKey, useSettingsPresets, useSetups } from './tournament-queries'

type SetupEdits = Partial<TournamentSetupRecord>
/** What was changed of a setup, or entered for a new one. */
type Edited = { setup: TournamentSetup | null; edits: SetupEdits }

const nothing: Edited = { setup: null, edits: {} }
const saveKey = [...setupsKey, 'save']

export function SetupsPanel() {
  const setups = useSetups()
  const settingsPresets = useSettingsPresets()
  const presets = (settingsPresets.data?.presets ?? []).filter(({ ranked }) => ranked)
  const [edited, setEdited] = useState(useUnfinishedWrite<Edited>(saveKey)?.variables ?? nothing)
  const { setup, edits } = edited
  const list = setups.data?.setups ?? []
  const stored = setup ? setupToForm(latestOf(list, setup)) : emptySetup
  const form = { ...stored, ...edits } as TournamentSetupRecord
  const name = useRef<HTMLInputElement>(null)
  const save = useWrite({
    mutationKey: saveKey,
    toast: ['Setup', 'saved'],
    async write({ setup, edits }: Edited) {
      if (!setup) return tournamentsApi.adminCreateSetup(setupRecord(edits))
      const { setups } = await tournamentsApi.adminSetups()
      const record = setupRecord(edits, setupToForm(latestOf(setups, setup)))
      return tournamentsApi.adminUpdateSetup(setup.id, record)
    },
    findMade: async ({ setup, edits }) =>
      setup
        ? undefined
        : refetchAndFindNew(
            setups,
            data => data.setups,
            ({ name }) => name === setupRecord(edits).name,
          ),
    stale: [setupsKey],
    onSaved: sent =>
      setEdited(now => {
        if (now === sent) return nothing
        // An edited setup has yet to be saved again, and another one may be in the form by now.
        if (now.setup || sent.setup) return now
        return { setup: null, edits: rebaseForm(now.edits, sent.edits, {}) }
      }),
  })
  const set = (change: SetupEdits) =>
    setEdited(({ setup, edits }) => ({ setup, edits: withEdit(edits, change, stored) }))
  const field = fieldsOf(form, set)
  const isHalfFilled = !isSame(form, stored)
  useAskWhenHalfFilled(isHalfFilled && !isSending(save, edited))
  const { confirmLeave } = useUnsavedGuard()
  /** A refusal was about what is in the form until now. */
  function show(next: Edited) {
    save.reset()
    setEdited(next)
  }
  async function edit(setup: TournamentSetup) {
    if (isHalfFilled && !(await confirmLeave())) return
    show({ setup, edits: {} })
    name.current?.focus()
  }

  return (
    <Card
      title="Setups"
      description="What a division plays: every setting that can change a score, plus how its tee is picked on each venue. Pins and wind are set per round on the event. A setup used by a published event is frozen; make a new one instead."
    >
      {list.length > 0 ? (
        <ul className={admin.list} aria-label="Setups">
          {list.map(one => (
            <li key={one.id} className={admin.row}>
              <strong>{one.name}</strong>
              <span className={admin.grow}>
                <span className={admin.muted}>{setupSummary(one)}</span>
              </span>
              <Button
                size="sm"
                variant="quiet"
                aria-pressed={one.id === setup?.id}
                onClick={() => edit(one)}
              >
                Edit
              </Button>
            </li>
          ))}
        </ul>
      ) : setups.data ? (
        <p className={admin.muted}>No setups yet.</p>
      ) : (
        <ReadState read={setups} failed="The setups couldn't be loaded." />
      )}

      <form
        className={admin.form}
        aria-label="Setup"
        onSubmit={event => {
          event.preventDefault()
          if (!save.isPending) save.mutate(edited)
        }}
      >
        <div className={admin.fields}>
          <TextField label={setup ? 'Name (editing)' : 'Name'} ref={name} {...field('name')} />
          <ChoiceField
            label="Rules"
            value={form.presetId ?? ''}
            options={[
              { value: '', label: 'Own settings' },
              ...presets.map(({ id, name }) => ({ value: id, label: `${name} preset` })),
            ]}
            onChange={presetId => set({ presetId: presetId || null })}
          />
          {!form.presetId && <OwnTee form={form} set={set} presets={presets} />}
        </div>
        {!settingsPresets.data && (
          <ReadState
            read={settingsPresets}
            loading={null}
            failed="The presets couldn't be loaded."
          />
        )}
        {form.presetId ? (
          <p className={admin.muted}>
            Plays the preset exactly, from the furthest tee. Rounds on it post course records.
          </p>
        ) : (
          setupSettingFields.map(({ title, settings }) => (
            <fieldset key={title} className={admin.group}>
              <legend>{title}</legend>
              <div className={admin.fields}>
                {settings.map(setting => (
                  <SettingField
                    key={setting.key}
                    setting={setting}
                    value={form[setting.key]}
                    onChange={value => set({ [setting.key]: value })}
                  />
                ))}
              </div>
            </fieldset>
          ))
        )}
        <div className={admin.buttons}>
          <Button
            type="submit"
            variant="primary"
            disabled={save.isPending || !form.name.trim()}
            title={form.name.trim() ? undefined : 'Give it a name first'}
          >
            {setup ? 'Save setup' : 'Add setup'}
          </Button>
          {setup && (
            <Button variant="quiet" onClick={() => show(nothing)}>
              Cancel
            </Button>
          )}
          <FailureLine of={[save]} />
        </div>
      </form>
    </Card>
  )
}

type OwnTeeProps = {
  form: TournamentSetupRecord
  set: (change: SetupEdits) => void
  presets: readonly SettingsPreset[]
}

function OwnTee({ form, set, presets }: OwnTeeProps) {
  const field = fieldsOf(form, set)
  return (
    <>
      <ChoiceField
        label="Start from"
        // Copying is an act, not a state: the field offers it again.
        value={null}
        placeholder="Copy a preset's values…"
        options={presets.map(({ id, name }) => ({ value: id, label: `Copy ${name}` }))}
        onChange={id => set({ ...presets.find(preset => preset.id === id)?.settings })}
      />
      <ChoiceField label="Tee" options={optionsOf(teeRuleLabels)} {...field('teeRule')} />
      {form.teeRule === 'targetYards' && (
        <NumberField label="Target yards" required {...field('teeTargetYards')} />
      )}
    </>
  )
}

type SettingFieldProps = {
  setting: SetupSetting
  value: SettingValue | undefined
  onChange: (value: SettingValue) => void
}

function SettingField({ setting, value = null, onChange }: SettingFieldProps) {
  if (setting.kind === 'number') {
    return (
      <NumberField
        label={setting.label}
        step={setting.step}
        value={value === null ? null : Number(value)}
        onChange={onChange}
      />
    )
  }
  return (
    <ChoiceField
      label={setting.label}
      value={value === null ? null : String(value)}
      options={setting.options}
      onChange={picked => onChange(pickedValue(setting, picked))}
    />
  )
}
