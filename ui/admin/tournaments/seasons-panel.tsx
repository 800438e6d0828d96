/*
 * Lets an admin choose the season the other panels work on and add a new one. The choice itself
 * belongs to the parent: the chips and a freshly added season both go through onSelect, and
 * selected comes back as a prop. The form's state starts from an unfinished write if there is one,
 * otherwise from newSeason's proposal. It isn't reset after a save, so the last values stay in the
 * fields.
 */
import { useState } from 'react'
import type { Season, SeasonRecord } from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { preventDoubleSubmit } from '../../kit/second-click'
import { TextField } from '../../kit/text-field'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { fieldsOf } from '../shared/fields-of'
import { NumberField } from '../shared/number-field'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { newSeason } from './season-form'
import { seasonsKey, useSeasons } from './tournament-queries'

/**
 * Begins with the key of the season list and adds one part, which keeps this write apart from the
 * list while both hooks below can find it under the same name.
 */
const addKey = [...seasonsKey, 'add']

/**
 * Without a selected season no chip is pressed, as no id equals undefined.
 */
type Props = { selected: Season | undefined; onSelect: (seasonId: string) => void }

export function SeasonsPanel({ selected, onSelect }: Props) {
  const seasons = useSeasons()
  const left = useUnfinishedWrite<SeasonRecord>(addKey)
  // The initializer runs once, on mount. Later changes to the unfinished write leave the fields as
  // they are.
  const [form, setForm] = useState(() => left?.variables ?? newSeason())
  const field = fieldsOf(form, change => setForm(last => ({ ...last, ...change })))
  const add = useWrite({
    mutationKey: addKey,
    toast: ['Season', 'added'],
    // The record goes out exactly as typed; this form has no step that trims or converts it.
    write: (record: SeasonRecord) => tournamentsApi.adminCreateSeason(record),
    // Finds the season by the exact name that was sent. This works because the name isn't altered
    // on the way out, unlike an event's, which is trimmed.
    findMade: record =>
      refetchAndFindNew(
        seasons,
        data => data.seasons,
        ({ name }) => name === record.name,
      ),
    stale: [seasonsKey],
    // Not before the list has it: until then the first season would show in its place.
    onFresh: (_sent, season) => onSelect(season.id),
  })
  // Also empty before the first answer, which is why the markup asks for the data itself before it
  // claims that there are no seasons.
  const list = seasons.data?.seasons ?? []

  return (
    <Card
      title="Season"
      description="Standings reset each season. Divisions and events below belong to the selected season."
    >
      {list.length > 0 ? (
        <fieldset className={admin.choices} aria-label="Season">
          {list.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              className={admin.chip}
              aria-pressed={id === selected?.id}
              onClick={() => onSelect(id)}
            >
              {name}
            </button>
          ))}
        </fieldset>
      ) : seasons.data ? (
        <p className={admin.muted}>No seasons yet.</p>
      ) : (
        <ReadState read={seasons} failed="The seasons couldn't be loaded." />
      )}
      <form
        className={admin.form}
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page, losing the
          // state.
          event.preventDefault()
          // A submit during a running write is dropped, not queued, so one form can't create two
          // seasons at once.
          if (!add.isPending) add.mutate(form)
        }}
      >
        <div className={admin.fields}>
          <NumberField label="Year" empty={0} {...field('year')} />
          <TextField label="Name" {...field('name')} />
          <TextField label="Starts" type="date" {...field('startsOn')} />
          <TextField label="Ends" type="date" min={form.startsOn} {...field('endsOn')} />
        </div>
        <div className={admin.buttons}>
          <Button type="submit" disabled={add.isPending} onClick={preventDoubleSubmit}>
            Add season
          </Button>
          <FailureLine of={[add]} />
        </div>
      </form>
    </Card>
  )
}
