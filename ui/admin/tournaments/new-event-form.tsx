/*
 * Collects a new event and adds it as a draft to the given season. The whole form is one EventForm
 * value in state: fields change it through set, round lines through updater functions, and the
 * helpers of event-form derive round numbers, the blocking message and the final record from it.
 * Submitting hands that value to the write, which converts it with eventRecord only when sending.
 * If an earlier write under the same key is unfinished, its form is what the fields start from.
 * After a save the form is cleared in part, ready for the next event.
 */
import { useState } from 'react'
import { tournamentsApi } from '../../frame/api/server'
import { rebaseForm } from '../../frame/rebase-form'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { isSending } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { TextField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import {
  humanizeValue,
  PinSelection,
  valuesWithoutCustom,
  WindDirection,
  WindSpeed,
} from '../../play/game-settings/game-settings'
import { eventTierOptions } from '../competitions/competition-texts'
import { VenuePicker } from '../competitions/venue-picker'
import { mondaysOnly } from '../competitions/weeks'
import admin from '../shared/admin.module.css'
import { Choice, ChoiceField } from '../shared/choice'
import { FailureLine } from '../shared/failure-line'
import { fieldsOf } from '../shared/fields-of'
import { useAskWhenHalfFilled } from '../shared/half-filled'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import {
  choiceOf,
  type EventForm,
  eventRecord,
  missingInEvent,
  newEvent,
  type RoundChoice,
  roundNumbers,
  roundsOf,
  withChoice,
  withOwnCourse,
} from './event-form'
import { tournamentBranches } from './event-texts'
import { eventsKey, useSeasonEvents } from './tournament-queries'
import styles from './tournaments.module.css'

const roundCountOptions = [1, 2, 3, 4].map(count => ({
  value: String(count),
  label: `${count} ${count === 1 ? 'round' : 'rounds'}`,
}))

/**
 * The blank option comes first and carries the empty string that an untouched RoundChoice holds,
 * so a select starts on it and picking it again goes back to the default. eventRecord later turns
 * that string into null.
 */
const orBlank = (blank: string, values: readonly string[]) => [
  { value: '', label: blank },
  ...values.map(value => ({ value, label: humanizeValue(value) })),
]

/**
 * Each row holds the field of RoundChoice, the words for its accessible label and its options.
 * Keeping the names literal lets RoundLine index a choice with them, and the satisfies clause
 * makes a misspelt field a type error.
 */
const roundSelects = [
  ['pinSelectionMode', 'pins', orBlank('Default pins', Object.values(PinSelection))],
  ['windDirection', 'wind direction', orBlank("Setup's", Object.values(WindDirection))],
  ['windSpeed', 'wind speed', orBlank("Setup's", valuesWithoutCustom(WindSpeed))],
] as const satisfies readonly [keyof RoundChoice, string, object][]

/**
 * The write and the lookup of an unfinished one must use this same key, or a form left behind by
 * an earlier write would not be found.
 */
const addKey = ['tournaments', 'events', 'add']

export function NewEventForm({ seasonId }: { seasonId: string }) {
  const left = useUnfinishedWrite<EventForm>(addKey)
  // Runs on the first render only, so an unfinished write that turns up later doesn't overwrite
  // what is being typed.
  const [form, setForm] = useState(() => left?.variables ?? newEvent())
  // Merges into the latest state, not into the form of this render, so two changes made before the
  // next render both count.
  const set = (change: Partial<EventForm>) => setForm(last => ({ ...last, ...change }))
  const field = fieldsOf(form, set)
  const events = useSeasonEvents(seasonId)
  const add = useWrite({
    mutationKey: addKey,
    toast: ['Event', 'added'],
    write: async (sent: EventForm) => tournamentsApi.adminCreateEvent(eventRecord(sent, seasonId)),
    // Looks for the event among the season's by trimmed name and branch. The trim has to match the
    // one in eventRecord: a form holding " Links Week " is stored as "Links Week" and would never
    // be found by its raw text.
    findMade: ({ name, branch }) =>
      refetchAndFindNew(
        events,
        data => data.events,
        one => one.name === name.trim() && one.branch === branch,
      ),
    stale: [eventsKey(seasonId)],
    // Branch, tier, week, round count and venue carry over to the next event, while name, round
    // choices and own courses start empty. The fields stay editable during a write, so the current
    // form is passed along with the sent one instead of being replaced outright.
    onSaved: sent =>
      setForm(now => rebaseForm(now, sent, { ...sent, name: '', choices: [], ownCourses: {} })),
    onFresh: () => showToast('Event added', 'success', { onlyOnce: true }),
  })
  // One value drives the submit guard, the disabled button, its tooltip and the hint beside it, so
  // they can't disagree.
  const missing = missingInEvent(form)
  // Only a name or a round choice counts as half filled. The week and round count have values from
  // the start, so they say nothing about whether someone began typing. A form that is being sent
  // at the moment doesn't count either.
  useAskWhenHalfFilled(
    (form.name.trim() !== '' || form.choices.length > 0) && !isSending(add, form),
  )

  return (
    <form
      className={admin.form}
      aria-label="New event"
      onSubmit={event => {
        event.preventDefault()
        // Repeats the conditions of the button's disabled state, because a second submit can
        // arrive before React has rendered the button as disabled.
        if (!missing && !add.isPending) add.mutate(form)
      }}
    >
      <h3 className={admin.subheading}>New event (draft)</h3>
      <div className={admin.fields}>
        <TextField
          label="Name — our own, never the Tour's"
          className={admin.double}
          placeholder="Venue Week"
          {...field('name')}
        />
        <ChoiceField label="Branch" options={tournamentBranches} {...field('branch')} />
        <ChoiceField label="Tier (winner's points)" options={eventTierOptions} {...field('tier')} />
        <TextField
          label="Week starting (Monday, UTC)"
          type="date"
          {...mondaysOnly}
          {...field('week')}
        />
        <ChoiceField
          label="Rounds"
          value={String(roundsOf(form))}
          options={roundCountOptions}
          disabled={form.branch === 'par3'}
          onChange={count => set({ roundCount: Number(count) })}
        />
      </div>
      <VenuePicker venue={form.venue} onPick={venue => set({ venue })} />

      <fieldset className={admin.group}>
        <legend>
          Per round (blank pins = default, ending on Sunday; blank wind = the setup's)
        </legend>
        {roundNumbers(form).map(round => (
          <RoundLine key={round} round={round} form={form} onChange={setForm} />
        ))}
      </fieldset>

      <div className={admin.buttons}>
        <Button
          type="submit"
          variant="primary"
          disabled={add.isPending || missing !== null}
          title={missing ?? undefined}
        >
          Add draft
        </Button>
        {missing && <span className={admin.muted}>{missing}.</span>}
        <FailureLine of={[add]} />
      </div>
    </form>
  )
}

/**
 * The line gets the whole form and hands back a function from form to form. That is the shape of a
 * state setter's updater, so setForm can be passed in directly and each change applies to the
 * latest form.
 */
type RoundLineProps = {
  round: number
  form: EventForm
  onChange: (change: (form: EventForm) => EventForm) => void
}

/**
 * Edits the settings and the course of one round without any state of its own; everything it shows
 * is read from the form.
 */
function RoundLine({ round, form, onChange }: RoundLineProps) {
  const choice = choiceOf(form, round)
  // Three states matter here: undefined plays the event's course and offers the switch, null shows
  // an empty picker, and a hit shows the picked course. Testing for undefined instead of falsiness
  // is what keeps the picker open before a course is chosen.
  const own = form.ownCourses[round]
  return (
    <div className={styles.round}>
      <div className={styles.roundChoices}>
        <span>Round {round}</span>
        {roundSelects.map(([name, label, options]) => (
          <Choice
            key={name}
            aria-label={`Round ${round} ${label}`}
            value={choice[name]}
            options={options}
            onChange={value => onChange(last => withChoice(last, round, { [name]: value }))}
          />
        ))}
        {own === undefined ? (
          <Button
            size="sm"
            variant="quiet"
            title={`Play round ${round} on a different course from the event's`}
            onClick={() => onChange(last => withOwnCourse(last, round, null))}
          >
            Round {round} on another course
          </Button>
        ) : (
          <Button
            size="sm"
            variant="quiet"
            title={`Round ${round} plays the event's course`}
            onClick={() => onChange(last => withOwnCourse(last, round, undefined))}
          >
            Use event's course
          </Button>
        )}
      </div>
      {own !== undefined && (
        <div className={styles.ownCourse}>
          <VenuePicker
            label={`Round ${round} course`}
            pickedLabel={`Round ${round} course`}
            venue={own}
            onPick={course => onChange(last => withOwnCourse(last, round, course))}
          />
        </div>
      )}
    </div>
  )
}
