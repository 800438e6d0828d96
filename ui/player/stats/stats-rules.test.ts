import { expect, test } from 'vitest'
import { bagEntry } from '../shared/player.fixture'
import { axisBounds, nearestPoint, trendX } from '../shared/trend-chart'
import {
  bagEntryOptionText,
  compareClubChoices,
  compareMetrics,
  defaultComparePair,
  formatMetricDelta,
} from './compare-clubs'
import { dispersionSummary } from './dispersion'
import { gappingRows } from './gapping'
import { clubsUsedText } from './played-lists'
import { handicapHint, tournamentHint } from './stats-page'
import { wedgeCellNote } from './wedge-matrix'

const shot = (rawCarryYards: number | null, given = {}) => ({
  id: String(rawCarryYards),
  ignored: false,
  swingLength: null,
  rawCarryYards,
  rawOfflineYards: 0,
  ...given,
})
const series = (...shots: ReturnType<typeof shot>[]) => ({
  key: 'a',
  label: 'A',
  color: '#fff',
  marker: 'circle' as const,
  shots,
})

test("a club's pattern is that of its largest group, without partial and ignored swings", () => {
  const summary = dispersionSummary(
    series(
      shot(200),
      shot(204),
      shot(210),
      shot(90),
      shot(100, { ignored: true }),
      shot(101, { swingLength: 'half' }),
      shot(102, { rawOfflineYards: null }),
    ),
  )
  expect(summary).toMatchObject({ valid: { length: 4 }, centreCarry: 204, sigmaCarry: 4 * 1.4826 })
  expect(dispersionSummary(series(shot(150), shot(190)))).toMatchObject({
    centreCarry: 170,
    sigmaCarry: 20 * 1.4826,
  })
  expect(dispersionSummary(series(shot(null)))).toBeNull()
})

test('gaps are free of the noise of sums', () => {
  const club = (club: string, averageRawCarry: number | null) => ({
    club,
    averageRawCarry,
    averageBallSpeed: null,
    shotCount: 1,
  })
  const rows = gappingRows([club('W3', 215.4), club('PT', 0), club('DR', 230.1), club('I7', null)])
  expect(rows.map(({ clubCode, gap }) => [clubCode, gap])).toEqual([
    ['DR', 14.7],
    ['W3', null],
  ])
})

test('the club in the bag is compared with the one on trial', () => {
  const trial = bagEntry('7i', { id: 'new', label: 'Demo', role: 'trial' })
  const removed = bagEntry('7i', { id: 'old', role: 'trial', deletedAt: '2026-01-01' })
  const driver = bagEntry('driver')
  const iron = bagEntry('7i')
  const choices = compareClubChoices({
    bagEntries: [removed, trial, iron, bagEntry('putter'), driver],
    clubBuilds: [{ ...trial, label: 'Stale' }],
  })
  expect(choices).toEqual([driver, iron, trial, removed])
  expect(defaultComparePair(choices)).toEqual([iron.id, trial.id])
  expect(defaultComparePair([driver, iron])).toEqual([driver.id, iron.id])
  expect(choices.map(bagEntryOptionText)).toEqual([
    'Driver',
    '7 Iron',
    'Demo · 7 Iron · on trial',
    '7 Iron · removed',
  ])
})

test.each([
  [150, 150.4, '0 yds'],
  [148, 152, '+4 yds'],
  [152, 148, '−4 yds'],
  [null, 148, '--'],
])('from %s to %s yards the difference reads %s', (a, b, text) => {
  expect(formatMetricDelta(a, b, compareMetrics[1]!)).toBe(text)
})

test('hints under the handicaps say how far the player is', () => {
  const handicap = { handicapIndex: null, lowHandicapIndex: null, holesToEstablish: 18 }
  expect(handicapHint(handicap)).toBe('18 more rated holes to establish')
  expect(handicapHint({ ...handicap, holesToEstablish: 54 })).toBe('No rated rounds yet')
  expect(handicapHint(undefined)).toBeNull()
  expect(handicapHint({ ...handicap, handicapIndex: 2, lowHandicapIndex: -0.8 })).toBe(
    'Low +0.8 this year',
  )
  const tour = { handicapIndex: 9.1, holesToEstablish: 0, seasonLow: 9.1, roundsCounted: 4 }
  expect(tournamentHint(tour)).toBeNull()
  expect(tournamentHint({ ...tour, seasonLow: 8.4 })).toBe('Season low 8.4')
})

test('small words of the lists', () => {
  const cell = { swingLength: 'half' as const, carryYards: 60, carrySpreadYards: 4.5 }
  expect(wedgeCellNote({ ...cell, shots: 3 })).toBe('3 shots · ±5 yds')
  expect(wedgeCellNote({ ...cell, shots: 1 })).toBe('1 shot')
  expect([['DR', 'PW'], 4, 'DR'].map(clubsUsedText)).toEqual(['DR, PW', '4', 'DR'])
})

test('trend charts stretch to whole steps and find the nearest point', () => {
  expect(axisBounds([2.6, 3.1, 2.9], 0.5)).toEqual([2.5, 3.5])
  expect(axisBounds([40], 10)).toEqual([30, 50])
  expect([trendX(0, 1), trendX(0, 3), trendX(2, 3)]).toEqual([160, 8, 312])
  expect([0, 0.5, 1].map(share => nearestPoint(share, 3))).toEqual([0, 1, 2])
})
