import { expect, test } from 'vitest'
import { dailySeries } from './daily-series'
import { formatCount, formatMemory, formatShare } from './insight-figures'
import { actionName, matchFacts, playerName } from './match-texts'
import { memoryColumns, presetName, startsGroup } from './performance-columns'

test('the series has every day up to today, and none outside the window', () => {
  const used = { day: '2026-02-28', installs: 3, signedIn: 1, sessions: 4 }
  const outside = { ...used, day: '2026-01-01' }
  const series = dailySeries([outside, used], 3, Date.parse('2026-03-01T23:30:00Z'))
  expect(series.map(({ day, installs }) => [day, installs])).toEqual([
    ['2026-02-27', 0],
    ['2026-02-28', 3],
    ['2026-03-01', 0],
  ])
})

test('figures that are missing or shares of nothing read as a dash', () => {
  expect([
    formatCount(null),
    formatCount(1234.56, 1),
    formatShare(1, 0),
    formatShare(1, 8),
  ]).toEqual(['—', '1,234.6', '—', '13%'])
  expect([1024, 1023, null].map(formatMemory)).toEqual(['1.0 GB', '1,023 MB', '—'])
})

test('a match tells how many machines are silent', () => {
  const player = { roundId: 'r', isHost: false, holesPlayed: 9, endState: null }
  const guest = { ...player, displayName: null, profileId: null }
  const match = {
    ...{ matchId: 'm', courseName: null, startedAt: '2026-01-05T10:00:00Z' },
    players: [guest, guest, guest],
  }
  expect(matchFacts({ ...match, playerCount: 4, machines: 1 })).toBe(
    '4 players on 1 machine · 1 not reporting',
  )
  expect(matchFacts({ ...match, playerCount: 3, machines: 0 })).toBe('3 players on 0 machines')
  expect([guest, { ...guest, profileId: 'p' }].map(playerName)).toEqual(['Guest', 'Local profile'])
  expect(['launcher.windowShown', 'update'].map(actionName)).toEqual(['windowShown', 'update'])
})

test('memory columns show only when a row has the figure, and a name only once a group', () => {
  const none = {
    ...{ memMbP50: 1, memMbP90: null, memMbMax: 1 },
    ...{ headroomMbMin: null, systemFreeMbMin: null, gpuMbP90: null },
  }
  expect(memoryColumns([none])).toEqual([])
  expect(
    memoryColumns([none, { ...none, memMbP90: 900, gpuMbP90: 10 }]).map(({ header }) => header),
  ).toEqual(['Mem p50', 'Mem p90', 'Mem max', 'GPU p90'])
  const rows = ['a', 'a', 'b', 'a'].map(key => ({ key }))
  expect(rows.map((_, index) => startsGroup(rows, index))).toEqual([true, false, true, true])
  expect([null, -1, 4, 7].map(presetName)).toEqual(['Custom', 'Custom', 'Cinematic', '7'])
})
