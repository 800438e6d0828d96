import { expect, test } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { canvasChange, type FootprintPlan } from '../footprint/footprint-plan'
import {
  type SurroundingsChoice,
  surroundingsChangeWords,
  withSurroundingsChoice,
} from './surroundings-choice'
import { autoSurroundingSizes, formatKilometres } from './surroundings-sizes'

const seen = (extentMeters: number, horizonSideMeters: number) => ({
  extentMeters,
  horizonSideMeters,
  detail: [],
  stale: false,
})

test.each([
  { seen: seen(1234, 3000), outerMeters: 1200, horizonMeters: 3000 },
  { seen: seen(5350, 3000), outerMeters: 5400, horizonMeters: 6000 },
  { seen: seen(20_000, 90_000), outerMeters: 16_000, horizonMeters: 60_000 },
  { seen: seen(300, 1000), outerMeters: 1200, horizonMeters: 2000 },
])('ground seen over $seen.extentMeters m', ({ seen, outerMeters, horizonMeters }) => {
  expect(autoSurroundingSizes(seen, 1200)).toEqual({ outerMeters, horizonMeters })
})

const stateOf = (
  surroundings: Partial<FootprintViewState['surroundings']> = {},
): FootprintViewState => ({
  points: [],
  settings: {},
  playKey: '',
  surroundings: {
    mode: 'manual',
    innerMeters: 1200,
    outerMeters: 4000,
    horizonMeters: 9000,
    ...surroundings,
  },
  view: seen(5400, 12_000),
  built: null,
})

test.each<{ what: string; stored?: object; choice: SurroundingsChoice; change: object | null }>([
  {
    what: 'sides set by hand',
    choice: { outerMeters: 5000, horizonMeters: null },
    change: { mode: 'manual', outerMeters: 5000, horizonMeters: null },
  },
  {
    what: 'the sides that it has',
    choice: { horizonMeters: 9000 },
    change: null,
  },
  {
    what: 'the automatic sides, set by hand',
    stored: { mode: 'auto' },
    choice: { outerMeters: 5400, horizonMeters: 12_000 },
    change: null,
  },
  {
    what: 'Auto for the surroundings, which push the horizon',
    stored: { horizonMeters: 5000 },
    choice: { auto: 'surroundings' },
    change: { mode: 'manual', outerMeters: 5400, horizonMeters: 6000 },
  },
  {
    what: 'Auto for the horizon',
    choice: { auto: 'horizon' },
    change: { mode: 'manual', outerMeters: 4000, horizonMeters: 12_000 },
  },
  {
    what: 'Auto for the last side that was not',
    stored: { outerMeters: 5400 },
    choice: { auto: 'horizon' },
    change: { mode: 'auto' },
  },
])('$what', ({ stored, choice, change }) => {
  const state = stateOf(stored)
  const { mode, outerMeters, horizonMeters } = state.surroundings
  const from = { mode, outerMeters, horizonMeters }
  const before: DraftChange[] = [{ op: 'surroundings', mode: 'auto', from }]
  const clean = withSurroundingsChoice(state, [], choice, plan(1200))
  expect(clean).toEqual(change ? [{ op: 'surroundings', ...change, from }] : [])
  // An earlier choice is replaced.
  const later = withSurroundingsChoice(
    state,
    before,
    { outerMeters: 4100, horizonMeters: null },
    plan(1200),
  )
  expect(later).toHaveLength(1)
})

const plan = (innerMeters: number, outerMeters = innerMeters + 2800): FootprintPlan => ({
  center: { lat: 50, lon: 8 },
  innerMeters,
  outerMeters,
})

test('a size chosen round a longer footprint of the draft is the size that it gets', () => {
  const changes = [canvasChange(plan(2200), plan(1200))]
  const choice = { outerMeters: 6000, horizonMeters: 9000 }
  const after = withSurroundingsChoice(stateOf(), changes, choice, plan(1200))
  expect(after).toMatchObject([
    { op: 'canvas', innerMeters: 2200, outerMeters: 6000, from: { outerMeters: 5000 } },
    { op: 'surroundings', outerMeters: 5000, horizonMeters: 9000 },
  ])
})

test.each([
  [2000, { outerMeters: 2400, horizonMeters: 3000 }],
  [16_000, { outerMeters: 16_000, horizonMeters: 16_000 }],
])('%i m chosen round a shorter footprint of the draft keep to the limits', (side, sizes) => {
  const changes = [canvasChange(plan(800), plan(1200))]
  const choice = { outerMeters: side, horizonMeters: side }
  const after = withSurroundingsChoice(stateOf(), changes, choice, plan(1200))
  expect(after[1]).toMatchObject(sizes)
})

test('a moved footprint gives up a size set by hand when its surroundings are automatic again', () => {
  const state = stateOf({ mode: 'auto' })
  const moved = canvasChange(plan(2200), plan(1200))
  const byHand = { outerMeters: 7000, horizonMeters: 9000 }
  const before = withSurroundingsChoice(state, [moved], byHand, plan(1200))
  expect(before[0]).toMatchObject({ outerMeters: 7000, from: { outerMeters: 6000 } })
  const half = withSurroundingsChoice(state, before, { auto: 'surroundings' }, plan(1200))
  expect(withSurroundingsChoice(state, half, { auto: 'horizon' }, plan(1200))).toEqual([moved])
})

test('a version that only changes the surroundings says what it did', () => {
  expect(surroundingsChangeWords({ mode: 'manual', outerMeters: 2500, horizonMeters: null })).toBe(
    'Surroundings: Manual, 2.5 km, no horizon',
  )
  expect(surroundingsChangeWords({ mode: 'manual', horizonMeters: 12_000 })).toBe(
    'Surroundings: Manual, horizon 12 km',
  )
  expect(formatKilometres(2000)).toBe('2')
})
