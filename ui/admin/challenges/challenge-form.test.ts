import { expect, test } from 'vitest'
import type { AdminChallenge, ChallengeCourseCard } from '../../../server/types/challenges'
import {
  type ChallengeForm,
  challengeToForm,
  draftChallengeRecord,
  missingInChallenge,
  newChallengeForm,
  publishedChallengeRecord,
} from './challenge-form'
import { describeChallengeWindow, describeStationBrief, reasonText } from './challenge-texts'
import { movedStation, newStationDefaults, toHole, toRangeTarget, withHole } from './stations'

const monday = Date.parse('2026-01-05T09:00:00Z')
const form: ChallengeForm = { ...newChallengeForm(monday), name: ' Postage Stamp ' }

const stored = (change: Partial<AdminChallenge>): AdminChallenge => ({
  ...draftChallengeRecord(form, 'heath'),
  id: 'c1',
  status: 'draft',
  courseVersionId: null,
  players: 0,
  ...change,
})

test('a new challenge fills the week after this one', () => {
  expect(form).toMatchObject({ opensOn: '2026-01-12', closesOn: '2026-01-18', never: false })
  expect(draftChallengeRecord(form, 'heath')).toMatchObject({
    name: 'Postage Stamp',
    description: null,
    opensAt: '2026-01-12T00:00:00.000Z',
    closesAt: '2026-01-18T23:59:59.000Z',
    courseId: 'heath',
  })
  expect(() => draftChallengeRecord({ ...form, opensOn: '' }, 'heath')).toThrow('Pick a date.')
})

test('a challenge that would close before it opens is not saved', () => {
  const later = { ...form, opensOn: '2026-01-26' }
  expect(missingInChallenge(later, null, true)).toContain('close before it opens')
  expect(missingInChallenge({ ...later, closesOn: '2026-01-26' }, null, true)).toBeNull()
  expect(missingInChallenge({ ...later, never: true }, null, true)).toBeNull()
})

test('an always-on challenge stays one, and offers a week when it no longer is', () => {
  const loaded = challengeToForm(stored({ closesAt: '9999-12-31T23:59:59.000Z' }), monday)
  expect(loaded).toMatchObject({ never: true, closesOn: '2026-01-18' })
  expect(draftChallengeRecord(loaded, 'heath').closesAt).toBeNull()
})

test('a published challenge sends only what may still change', () => {
  const loaded = challengeToForm(stored({ status: 'published', icon: '⛳' }))
  expect(publishedChallengeRecord(loaded)).toEqual({
    name: 'Postage Stamp',
    description: null,
    icon: '⛳',
    tier: 'standard',
    isPublic: true,
    verified: true,
    closesAt: '2026-01-18T23:59:59.000Z',
  })
})

test('a draft sends what the server knows of it, without its numbers and its state', () => {
  const station = { ...newStationDefaults(range, 'closestToPin'), stationNumber: 1 }
  const listed = { ...stored({ stations: [station] }), editedBy: 'Ada' }
  const record = draftChallengeRecord(challengeToForm(listed), 'heath')
  expect(Object.keys(record).sort()).toEqual(
    Object.keys(draftChallengeRecord(form, 'heath')).sort(),
  )
  expect(record.stations[0]).not.toHaveProperty('stationNumber')
})

test.each([
  [{ lockClub: true }, 'Driver'],
  [{ lockClub: true, forcedClub: 'Iron7' }, 'Iron7'],
  [{ lockClub: false, forcedClub: 'Iron7' }, null],
])('%o plays with the club %s', (change, club) => {
  expect(draftChallengeRecord({ ...form, ...change }, 'heath').forcedClub).toBe(club)
})

const range: ChallengeCourseCard = {
  kind: 'builtin',
  title: 'Range',
  currentBuildId: null,
  holes: [],
}
const heath: ChallengeCourseCard = {
  kind: 'directory',
  title: 'Heath',
  currentBuildId: 'b1',
  holes: [
    { number: 1, par: 4, tees: [{ teeId: 'Blue', yardage: 400 }] },
    {
      number: 7,
      par: 3,
      tees: [
        { teeId: 'White', yardage: 150 },
        { teeId: 'Blue', yardage: 160 },
      ],
    },
  ],
}

test('a station starts where the course has something to offer', () => {
  expect(newStationDefaults(heath, 'closestToPin')).toMatchObject({
    holeNumber: 1,
    teeId: 'Blue',
    pinDay: 'sunday',
    distanceYards: null,
    attempts: 3,
  })
  expect(newStationDefaults(range, 'distanceLadder')).toMatchObject({
    holeNumber: null,
    distanceYards: 150,
    targetYards: 150,
  })
  expect(newStationDefaults(range, 'longDrive')).toMatchObject({ distanceYards: null, attempts: 5 })
})

test('a station keeps its tee and distance where it can', () => {
  const blue = newStationDefaults(heath, 'closestToPin')
  const seventh = withHole(blue, heath, 7)
  expect(seventh.teeId).toBe('Blue')
  expect(withHole({ ...seventh, teeId: 'White' }, heath, 1).teeId).toBe('Blue')
  expect(withHole(newStationDefaults(range, 'closestToPin'), heath, 7)).toMatchObject({
    teeId: 'White',
    distanceYards: null,
  })
  expect(toRangeTarget(blue)).toMatchObject({ holeNumber: null, pinDay: null, distanceYards: 150 })
  expect(toHole(newStationDefaults(range, 'longDrive'), range)).toMatchObject({
    holeNumber: 1,
    teeId: null,
    pinDay: null,
  })
  expect(movedStation(['a', 'b', 'c'], 2, 1)).toEqual(['a', 'c', 'b'])
})

test('stations, windows and refusals in a line', () => {
  const seventh = withHole(newStationDefaults(heath, 'closestToPin'), heath, 7)
  expect(describeStationBrief(seventh)).toBe('Hole 7, Blue tee, sunday pin · 3 shots')
  expect(describeStationBrief(newStationDefaults(range, 'distanceLadder'))).toBe(
    'Range 150 yd → 150 yd · 3 shots',
  )
  expect(describeStationBrief(newStationDefaults(range, 'longDrive'))).toBe('Range · 5 shots')
  expect(describeChallengeWindow(stored({}))).toBe('Jan 12 – Jan 18 UTC')
  expect(describeChallengeWindow(stored({ closesAt: '9999-12-31T23:59:59Z' }))).toBe(
    'From Jan 12, never closes',
  )
  expect(reasonText({ reason: 'settings_mismatch', detail: 'Wind' })).toBe(
    "A setting didn't match the challenge — Wind",
  )
  expect(reasonText({ reason: 'brokenClock', detail: null })).toBe('Broken Clock')
})
