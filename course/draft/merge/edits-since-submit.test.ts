import { expect, test } from 'vitest'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { isSourceEdit } from '../changes/change-keys'
import type { AddTee, DraftChange } from '../changes/draft-change'
import { editsSinceSubmit } from './edits-since-submit'
import { mergeDraftLists } from './merge-drafts'
import { onNewHoles, oppositeOrder } from './new-hole-numbers'
import { oppositeEdits } from './opposite-change'

const ring = (x: number): [number, number][] => [
  [x, 0],
  [x + 5, 0],
  [x, 5],
]
const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [{ id: 'u1', slot: 'osmGolf.greens', value: { $pts: 'p1' } }],
  pointLists: [{ id: 'p1', points: ring(0) }],
}

const grass = (value: string, from: string | null): DraftChange => ({
  op: 'look',
  field: 'grass',
  value,
  from,
})
const water = (value: string, from: string): DraftChange => ({
  op: 'water',
  waterId: 'w',
  field: 'kind',
  value,
  from,
})
const drag = (x: number): DraftChange => ({ op: 'points', pointsId: 'p1', points: ring(x) })
const tee = (yards: number): AddTee => ({
  op: 'addTee',
  name: 'Blue',
  isCombo: false,
  yardages: { 1: yards },
})
const white = { kind: 'teeBox', label: 'White', holeNumber: 3 } as const
const placed = (lon: number): DraftChange => ({ op: 'layoutAdd', ...white, at: { lon, lat: 0 } })
const moved = (to: number, from: number): DraftChange => ({
  op: 'layoutMove',
  key: 'tee-3-White',
  ...white,
  to: { lon: to, lat: 0 },
  from: { lon: from, lat: 0 },
})
const order = (...numbers: number[]): DraftChange => ({ op: 'holeOrder', order: numbers })
const none = { handicap: null, parWomen: null, handicapWomen: null }
const newHoles = (...pars: (number | null)[]): DraftChange => ({
  op: 'addHoles',
  holes: pars.map((par, index) => ({ number: index + 1, par, ...none })),
})
const yardages = (yards: Record<string, number>): DraftChange => ({
  op: 'addYardages',
  teeId: 'white',
  yardages: yards,
})
const tree: DraftChange = {
  op: 'tree',
  edit: { op: 'add', ref: 'new:1', tree: { lon: 0, lat: 0 } },
}

type Case = {
  sent: DraftChange[]
  now: DraftChange[]
  left: DraftChange[]
  submittedDespiteUndo?: DraftChange[]
}

test.each<[string, Case]>([
  ['nothing was done since', { sent: [grass('y', 'x')], now: [grass('y', 'x')], left: [] }],
  ['a later value', { sent: [grass('y', 'x')], now: [grass('z', 'x')], left: [grass('z', 'y')] }],
  ['a value taken back', { sent: [grass('y', 'x')], now: [], left: [grass('x', 'y')] }],
  ['a value that was unset before', { sent: [grass('y', null)], now: [], left: [grass('', 'y')] }],
  [
    'a value set back to an earlier one',
    {
      sent: [water('pond', 'river'), water('lake', 'pond')],
      now: [water('pond', 'river'), water('lake', 'pond'), water('pond', 'lake')],
      left: [water('pond', 'lake')],
    },
  ],
  ['an outline put back', { sent: [drag(1), drag(2)], now: [drag(1)], left: [drag(1)] }],
  ['an outline as it was', { sent: [drag(1)], now: [], left: [drag(0)] }],
  [
    'a shape that is back',
    {
      sent: [{ op: 'remove', unitId: 'u1' }],
      now: [],
      left: [
        {
          op: 'add',
          unitId: 'u1',
          slot: 'osmGolf.greens',
          value: { $pts: 'p1' },
          pointLists: [{ id: 'p1', points: ring(0) }],
        },
      ],
    },
  ],
  [
    'a corrected tee',
    {
      sent: [tee(300)],
      now: [tee(310)],
      left: [
        { op: 'removeTee', name: 'Blue' },
        { ...tee(310), published: tee(300) },
      ],
    },
  ],
  // The others may have another value by now.
  [
    'a par of new holes',
    { sent: [newHoles(4, 3)], now: [newHoles(4, 5)], left: [newHoles(null, 5)] },
  ],
  [
    'a yardage',
    {
      sent: [yardages({ 1: 300 })],
      now: [yardages({ 1: 300, 2: 150 })],
      left: [yardages({ 2: 150 })],
    },
  ],
  ['a new tee box moved', { sent: [placed(1)], now: [placed(2)], left: [moved(2, 1)] }],
  [
    'a new tee box taken off',
    { sent: [placed(1)], now: [], left: [{ op: 'layoutRemove', key: 'tee-3-White' }] },
  ],
  ['a tee box moved back', { sent: [moved(2, 1)], now: [], left: [moved(1, 2)] }],
  ['holes put back in order', { sent: [order(2, 3, 1)], now: [], left: [order(3, 1, 2)] }],
  [
    'a tee box of a hole that got another number',
    {
      sent: [order(2, 3, 1)],
      now: [order(2, 3, 1), moved(2, 1)],
      left: [{ ...moved(2, 1), key: 'tee-2-White', holeNumber: 2 } as DraftChange],
    },
  ],
  [
    'a tree, which nothing takes back',
    { sent: [tree], now: [], left: [], submittedDespiteUndo: [tree] },
  ],
])('%s is left of a draft that went in', (_, { sent, now, left, submittedDespiteUndo = [] }) => {
  const submit = {
    lists: [sent],
    draft: [sent],
    mapOpposites: oppositeEdits(sources, sent.filter(isSourceEdit)),
  }
  const since = editsSinceSubmit(submit, [now])
  expect(since.lists.flat()).toEqual(left)
  expect(since.submittedDespiteUndo).toEqual(submittedDespiteUndo)
})

test('what was sent alone leaves the rest of the draft as it is', () => {
  const submit = { lists: [[grass('y', 'x')]], draft: [[drag(1)]], mapOpposites: [] }
  expect(editsSinceSubmit(submit, [[drag(1)]])).toEqual({
    lists: [[drag(1)]],
    submittedDespiteUndo: [],
  })
})

test('the last of two equal changes is not the first', () => {
  const base = [[drag(1)]]
  expect(
    mergeDraftLists(base, [[drag(2)], [drag(1)]], base)
      .flat()
      .at(-1),
  ).toEqual(drag(1))
})

test('an edit follows its hole to a new number, and back once the order is reverted', () => {
  const edits = [moved(2, 1)]
  const there = onNewHoles(edits, [2, 3, 1])
  expect(there).toMatchObject([{ key: 'tee-2-White', holeNumber: 2 }])
  expect(onNewHoles(there, oppositeOrder([2, 3, 1]))).toEqual(edits)
})
