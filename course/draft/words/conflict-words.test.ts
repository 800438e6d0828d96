import { expect, test } from 'vitest'
import { noRowLabels } from '../card/card-rows'
import type { DraftChange } from '../changes/draft-change'
import { presentValueWords } from './conflict-words'

const [here, east] = [
  { lon: 9, lat: 49 },
  { lon: 9.001, lat: 49 },
]
const tee = { kind: 'teeBox', label: 'Blue', holeNumber: 1 } as const
const par = { op: 'field', table: 'holes', rowId: 'h', field: 'par', value: 3, from: 4 } as const
const changes = {
  par,
  move: { op: 'layoutMove', key: 'tee-1-Blue', ...tee, to: here, from: here },
  placing: { op: 'layoutAdd', ...tee, at: here },
  dryness: { op: 'look', field: 'surfaceDryness:green', value: '0.25', from: null },
  outline: { op: 'points', pointsId: 'p', points: [] },
  removal: { op: 'remove', unitId: 'u' },
  reach: { op: 'surroundings', mode: 'manual', outerMeters: 5200 },
  survey: { op: 'surveyOffset', offset: { x: 1, y: 0 }, from: null },
} satisfies Record<string, DraftChange>

test.each([
  ['par', 5, '5'],
  ['par', null, 'nothing'],
  ['move', east, 'moved 73 m east'],
  ['move', null, 'deleted'],
  ['placing', east, 'placed elsewhere'],
  ['dryness', '0.5', '50 %'],
  ['outline', { type: 'Polygon' }, 'reshaped'],
  ['outline', true, 'deleted'],
  ['removal', { type: 'Polygon' }, 'changed'],
  ['reach', { mode: 'manual', outerMeters: 4900 }, 'Manual, 4.9 km'],
  ['survey', { x: 2, y: -1 }, '2.0 m east, -1.0 m north'],
] as const)('where a %s clashes with %j, it is now %s', (change, current, words) => {
  expect(presentValueWords(changes[change], current, noRowLabels)).toBe(words)
})
