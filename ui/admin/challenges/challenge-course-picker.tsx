import { useState } from 'react'
import { ReadState } from '../../frame/read-state'
import { PickedCourse } from '../competitions/picked-course'
import { VenuePicker } from '../competitions/venue-picker'
import admin from '../shared/admin.module.css'
import { ChoiceField } from '../shared/choice'
import type { CourseChoice } from './challenge-form'
import { useFacilities } from './challenge-queries'

type Props = {
  choice: CourseChoice | null
  /** Of the chosen course, once its card is there. */
  cardTitle: string | undefined
  onPick: (choice: CourseChoice | null) => void
}

const modes = [
  { id: 'directory', label: 'Real course' },
  { id: 'facility', label: 'Built-in facility' },
] as const

export function ChallengeCoursePicker({ choice, cardTitle, onPick }: Props) {
  const facilities = useFacilities()
  const [mode, setMode] = useState<(typeof modes)[number]['id']>(
    choice?.kind === 'facility' ? 'facility' : 'directory',
  )
  if (choice && choice.kind !== 'directory') {
    return (
      <PickedCourse label="Course" onChange={() => onPick(null)}>
        {choice.kind === 'facility' ? choice.name : (cardTitle ?? '…')}
      </PickedCourse>
    )
  }

  return (
    <div className={admin.form}>
      <fieldset className={admin.choices} aria-label="Kind of course">
        {modes.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            className={admin.chip}
            aria-pressed={id === mode}
            onClick={() => setMode(id)}
          >
            {label}
          </button>
        ))}
      </fieldset>
      {mode === 'directory' ? (
        <VenuePicker
          label="Course (directory)"
          venue={choice?.hit ?? null}
          onPick={hit => onPick(hit && { kind: 'directory', hit })}
        />
      ) : facilities.data ? (
        <ChoiceField
          label="Facility"
          placeholder="Pick a facility…"
          value={null}
          options={facilities.data.facilities.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={id => {
            const facility = facilities.data.facilities.find(one => one.id === id)
            if (facility) onPick({ kind: 'facility', id, name: facility.name })
          }}
        />
      ) : (
        <ReadState read={facilities} failed="The facilities couldn't be loaded." />
      )}
    </div>
  )
}
