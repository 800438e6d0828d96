import { expect, test } from 'vitest'
import type { ChallengeStation } from '../../../server/types/challenges'
import {
  describeRunConditions,
  describeStation,
  formatStationScores,
  formatTimeLeft,
  lastRunText,
} from './challenge-texts'
import { boardRows } from './tournament-leaderboard'
import { divisionTeeText, positionText } from './tournament-texts'

const station = (given: Partial<ChallengeStation>): ChallengeStation => ({
  attempts: 3,
  holeNumber: null,
  teeId: null,
  pinDay: null,
  distanceYards: null,
  greenWidthYards: null,
  greenDepthYards: null,
  fairwayWidthYards: null,
  targetYards: null,
  ...given,
})

test.each([
  [
    { holeNumber: 7, teeId: 'White', pinDay: 'sunday' },
    'Hole 7 from the White tee, sunday pin · 3 shots',
  ],
  [
    { holeNumber: 3, teeId: 'Blue', targetYards: 150 },
    'Hole 3 from the Blue tee, aim for 150 yd · 3 shots',
  ],
  [{ holeNumber: 1 }, 'Hole 1 · 3 shots'],
  [{ distanceYards: 150, targetYards: 150 }, '150 yd target · 3 shots'],
  [{ attempts: 1 }, 'The range · 1 shot'],
])('a station reads "%s"', (given, text) => expect(describeStation(station(given))).toBe(text))

test.each([
  [-1, 'closed'],
  [59_000, '1m left'],
  [24 * 3_600_000, '1d 0h left'],
  [24 * 3_600_000 - 60_000, '23h left'],
])('%i ms before the end: %s', (left, text) => {
  expect(formatTimeLeft(new Date(1_000_000_000 + left).toISOString(), 1_000_000_000)).toBe(text)
})

test.each([
  ['northEast', 'Breezy from the north east · 80°F'],
  ['course', "Breezy from the course's own direction · 80°F"],
])('wind from "%s" reads "%s"', (windDirection, text) => {
  const settings = { windSpeed: 'breezy', windDirection }
  expect(describeRunConditions({ settings, lockClub: false, forcedClub: null })).toBe(text)
})

test('scores, places and tees', () => {
  expect(formatStationScores([3.5, null])).toBe(`10' 6" / ✕`)
  const run = { runs: 1, bestScore: null, rank: null }
  expect(lastRunText({ ...run, lastRun: { verdict: 'rejected', reason: 'foo_bar' } })).toBe(
    "Your last run didn't count: Foo_bar.",
  )
  const place = { status: 'active', position: 3, tied: true }
  expect(positionText(place)).toBe('T3')
  expect(positionText({ ...place, status: 'withdrawn' })).toBe('WD')
  const rounds = [1, 2].map(roundNumber => ({ roundNumber }))
  const tees = { teeId: 'White', roundTees: [{ roundNumber: 1, teeId: 'Blue' }] }
  expect(divisionTeeText({ rounds }, tees)).toBe('R1 Blue · R2 White tees')
})

test("the viewer's own line is there once", () => {
  const entry = (entryId: string) => ({ entryId }) as never
  const board = { entries: [entry('a')], total: 30, roundCount: 1, final: false, roundCards: [] }
  expect(boardRows({ ...board, viewerEntry: entry('b') })).toHaveLength(2)
  expect(boardRows({ ...board, viewerEntry: entry('a') })).toHaveLength(1)
})
