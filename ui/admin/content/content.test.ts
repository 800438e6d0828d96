import { isMainThread } from 'node:worker_threads'
import { afterEach, expect, test, vi } from 'vitest'
import type { ManagedAnnouncement } from '../../../server/types/announcements'
import { formatReleaseDate } from '../../frame/announcements/release-date'
import {
  announcementRecord,
  announcementToForm,
  newAnnouncement,
  validateAnnouncement,
} from './announcement-form'
import {
  newReleaseNote,
  releaseNoteRecord,
  releaseNoteToForm,
  validateReleaseNote,
} from './release-note-form'

afterEach(() => vi.unstubAllEnvs())

const note = { ...newReleaseNote, version: ' v1 ', title: 'Fog' }

test.each([
  [{ version: '  ' }, { version: 'Version is required.' }],
  [{ version: 'v'.repeat(33) }, { version: 'Version must be 32 characters or less.' }],
  [{ title: '' }, { title: 'Title is required.' }],
  [{ title: 't'.repeat(256) }, { title: 'Title must be 255 characters or less.' }],
  [{ body: 'b'.repeat(4001) }, { body: 'Body must be 4000 characters or less.' }],
  [{ sortOrder: '1.5' }, { sortOrder: 'Sort order must be 0 or greater.' }],
  [{ sortOrder: '-1' }, { sortOrder: 'Sort order must be 0 or greater.' }],
  [{ sortOrder: '', body: 'b'.repeat(4000) }, {}],
])('a note with %o: %o', (change, errors) => {
  expect(validateReleaseNote({ ...note, ...change })).toEqual(errors)
})

const link = (length: number) => 'http://tesk.test/'.padEnd(length, 'x')

test.each([
  [{ message: ' ' }, { message: 'Message is required.' }],
  [{ linkUrl: 'tesk.test' }, { linkUrl: 'Enter a valid URL (including https://).' }],
  [{ linkUrl: 'ftp://tesk.test' }, { linkUrl: 'Enter a valid URL (including https://).' }],
  [{ linkUrl: link(1025) }, { linkUrl: 'Link URL must be 1024 characters or less.' }],
  [{ linkUrl: ` ${link(1024)} ` }, {}],
  [{ endsAt: '2027-01-02T08:00' }, {}],
  [
    { startsAt: '2027-01-03T08:00', endsAt: '2027-01-02T08:00' },
    { endsAt: 'It must end after it starts.' },
  ],
  [{ linkLabel: 'l'.repeat(65) }, { linkLabel: 'Link label must be 64 characters or less.' }],
])('a banner with %o: %o', (change, errors) => {
  expect(validateAnnouncement({ ...newAnnouncement, message: 'Hi', ...change })).toEqual(errors)
})

test('what is left empty is sent as nothing', () => {
  expect(releaseNoteRecord({ ...note, body: '  ', sortOrder: '' })).toMatchObject({
    version: 'v1',
    body: null,
    sortOrder: 0,
  })
  expect(announcementRecord({ ...newAnnouncement, message: ' Hi ' })).toEqual({
    ...{ title: null, message: 'Hi', severity: 'info', targetApp: 'both' },
    ...{ linkUrl: null, linkLabel: null, startsAt: null, endsAt: null },
  })
})

// A thread can't change its time zone.
test.runIf(isMainThread)('an untouched schedule stays where it is when the clocks go back', () => {
  vi.stubEnv('TZ', 'America/New_York')
  // 1:30 comes twice that night; this is the second one.
  const stored = {
    ...{ ...newAnnouncement, id: 'a', message: 'Hi', isActive: true },
    startsAt: '2026-11-01T06:30:45.000Z',
    endsAt: null,
  } as ManagedAnnouncement
  const form = announcementToForm(stored)
  expect(form.startsAt).toBe('2026-11-01T01:30')
  expect(announcementRecord(form, stored).startsAt).toBe('2026-11-01T06:30:00.000Z')
  expect(announcementRecord({ ...form, startsAt: '2026-11-01T12:00' }, stored).startsAt).toBe(
    '2026-11-01T17:00:00.000Z',
  )
})

test.each(['America/New_York', 'Pacific/Auckland'])('a release day is a day in %s', zone => {
  vi.stubEnv('TZ', zone)
  const released = { ...note, id: 'n', sortOrder: 0, releasedAt: '2026-05-12T00:00:00.000Z' }
  expect(formatReleaseDate(released.releasedAt)).toBe('May 12, 2026')
  expect(releaseNoteToForm(released).releasedAt).toBe('2026-05-12')
})
