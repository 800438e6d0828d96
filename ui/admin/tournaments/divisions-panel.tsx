/*
 * Lists a season's divisions by branch and adds new ones through a form below. Divisions and
 * setups come from two queries, and the list names each division's setup by looking up its id. The
 * form is local state without the season, which is joined to it on submit. After an addition the
 * season's divisions are marked stale, so the list and not the form shows the result.
 */
import { useState } from 'react'
import type { DivisionRecord, TournamentBranch } from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { preventDoubleSubmit } from '../../kit/second-click'
import { TextField } from '../../kit/text-field'
import { isFigure } from '../../player/shared/figures'
import admin from '../shared/admin.module.css'
import { ChoiceField } from '../shared/choice'
import { FailureLine } from '../shared/failure-line'
import { fieldsOf } from '../shared/fields-of'
import { NumberField } from '../shared/number-field'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { tournamentBranches } from './event-texts'
import { divisionsKey, useDivisions, useSetups } from './tournament-queries'

/**
 * The season comes from the panel's props, so the form can't hold one that differs from it.
 */
type Form = Omit<DivisionRecord, 'seasonId'>

/**
 * The form starts with no setup chosen, which keeps the Add button disabled until there is one.
 */
const openDivision: Form = {
  branch: 'tour',
  name: 'Open',
  sortOrder: 0,
  minIndex: null,
  setupId: '',
}

export function DivisionsPanel({ seasonId }: { seasonId: string }) {
  const divisions = useDivisions(seasonId)
  // Until the setups have loaded, the select has no options and the listed divisions show a dash
  // for their setup.
  const setups = useSetups().data?.setups ?? []
  const [form, setForm] = useState(openDivision)
  // Merges into the latest state and not into the one of this render, so two changes in a row
  // don't undo each other.
  const set = (change: Partial<Form>) => setForm(last => ({ ...last, ...change }))
  const field = fieldsOf(form, set)
  const add = useWrite({
    mutationKey: [...divisionsKey(seasonId), 'add'],
    toast: ['Division', 'added'],
    write: (record: DivisionRecord) => tournamentsApi.adminCreateDivision(record),
    // Finds a division whose answer was lost by its branch and name, with the earlier list telling
    // which ones are new. The name here is the trimmed one from the record, so spaces typed around
    // it don't spoil the match.
    findMade: ({ branch, name }) =>
      refetchAndFindNew(
        divisions,
        data => data.divisions,
        one => one.branch === branch && one.name === name,
      ),
    stale: [divisionsKey(seasonId)],
  })
  // Either the first thing still missing or false. It both disables the Add button and becomes its
  // title; the setup is named before the name, and a name of spaces alone counts as missing.
  const missing = !form.setupId ? 'Choose a setup first' : !form.name.trim() && 'Give it a name'

  return (
    <Card
      title="Divisions"
      description="Open takes anyone. A handicap division sets a minimum tournament handicap, which keeps low handicappers out. Players can enter every division they qualify for. Par 3 is Open only. Publishing an event copies the divisions of its branch."
    >
      {!divisions.data && <ReadState read={divisions} failed="The divisions couldn't be loaded." />}
      {tournamentBranches.map(({ value: branch, label }) => {
        const own = divisions.data?.divisions.filter(one => one.branch === branch)
        // Without data a branch shows nothing, because an empty list would wrongly say that its
        // events can't be published.
        if (!own) return null
        return (
          <section key={branch}>
            <h3 className={admin.subheading}>{label}</h3>
            {own.length > 0 ? (
              <ul className={admin.list}>
                {own.map(({ id, name, minIndex, setupId }) => (
                  <li key={id} className={admin.row}>
                    <span className={admin.grow}>{name}</span>
                    <span className={admin.muted}>
                      {isFigure(minIndex) ? `Index ${minIndex}+` : 'Open to all'}
                      {' · '}
                      {setups.find(setup => setup.id === setupId)?.name ?? '—'}
                    </span>
                  </li>
                ))}
              </ul>
            ) : (
              <p className={admin.muted}>None — events in this branch can't be published.</p>
            )}
          </section>
        )
      })}

      <form
        className={admin.form}
        onSubmit={event => {
          event.preventDefault()
          // The name is trimmed only here, so spaces can still be typed between words. A submit
          // while an addition is pending is ignored.
          if (!add.isPending) add.mutate({ ...form, name: form.name.trim(), seasonId })
        }}
      >
        <div className={admin.fields}>
          <ChoiceField
            label="Branch"
            value={form.branch}
            options={tournamentBranches}
            onChange={value => {
              const branch = value as TournamentBranch
              // Par 3 disables the minimum index, so a figure entered before, say 5.4, is cleared
              // too; otherwise it would be sent without a way to change it. Going back to another
              // branch leaves it blank.
              set(branch === 'par3' ? { branch, minIndex: null } : { branch })
            }}
          />
          <TextField label="Name" {...field('name')} />
          <NumberField
            label="Min index (blank = open)"
            step={0.1}
            disabled={form.branch === 'par3'}
            {...field('minIndex')}
          />
          <NumberField label="Order" empty={0} {...field('sortOrder')} />
          <ChoiceField
            label="Setup"
            isSearchable
            options={setups.map(({ id, name }) => ({ value: id, label: name }))}
            {...field('setupId')}
          />
        </div>
        <div className={admin.buttons}>
          <Button
            type="submit"
            disabled={add.isPending || Boolean(missing)}
            title={missing || undefined}
            onClick={preventDoubleSubmit}
          >
            Add
          </Button>
          <FailureLine of={[add]} />
        </div>
      </form>
    </Card>
  )
}
