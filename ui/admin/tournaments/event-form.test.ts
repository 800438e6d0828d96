/*
 * Checks what an event form sends for its rounds and what it reports as missing. Each test builds
 * on one four-round event and changes rounds through withChoice and withOwnCourse, which return a
 * new form.
 */
import { expect, test } from 'vitest'
import type { DirectoryHit } from '../../../server/types/directory'
import {
  type EventForm,
  eventRecord,
  missingInEvent,
  newEvent,
  withChoice,
  withOwnCourse,
} from './event-form'

const course = (id: string) => ({ id, name: id }) as DirectoryHit

const event: EventForm = {
  ...newEvent(),
  name: ' Heath Week ',
  week: '2026-01-12',
  roundCount: 4,
  venue: course('heath'),
}

const none = { pinSelectionMode: null, windDirection: null, windSpeed: null }

test('only rounds that differ are sent: changed ones by their latest change, then moved ones', () => {
  let form = withChoice(event, 3, { windSpeed: 'gale' })
  form = withChoice(form, 1, { pinSelectionMode: 'sunday' })
  // Clears the wind again, yet round 3 stays listed, and behind round 1, since this is now the
  // latest change. Round 1 also gets its own course below but is listed only once.
  form = withChoice(form, 3, { windSpeed: '' })
  form = withOwnCourse(form, 2, course('links'))
  form = withOwnCourse(form, 1, course('links'))
  expect(eventRecord(form, 's1')).toMatchObject({
    name: 'Heath Week',
    directoryCourseId: 'heath',
    rounds: [
      { ...none, roundNumber: 1, pinSelectionMode: 'sunday', directoryCourseId: 'links' },
      { ...none, roundNumber: 3 },
      { ...none, roundNumber: 2, directoryCourseId: 'links' },
    ],
  })
})

test('par 3 events have one round, whatever was chosen for the others before', () => {
  // Null stands for an own course still to be picked, while undefined takes the round back to the
  // event's course.
  const form = withOwnCourse(withChoice(event, 2, { windSpeed: 'gale' }), 3, null)
  expect(missingInEvent(form)).toBe('Pick the course of round 3 first')
  const par3: EventForm = { ...form, branch: 'par3' }
  expect(missingInEvent(par3)).toBeNull()
  expect(eventRecord(par3, 's1')).toMatchObject({ roundCount: 1, rounds: [] })
  expect(missingInEvent(withOwnCourse(form, 3, undefined))).toBeNull()
})
