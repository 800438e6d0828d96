import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { DraftChange, GroundBlockChange, MapBatchChange } from '../changes/draft-change'
import {
  applyGroundBlockEdits,
  compactMapHistory,
  holeOrderInForce,
  mapHistoryOf,
} from '../changes/map-history'
import { capDraftLists, splitDraftLists } from './draft-lists'

const remove = (unitId: string | number): MapBatchChange => ({ op: 'remove', unitId: `${unitId}` })
const removals = (count: number) => Array.from({ length: count }, (_, index) => remove(index))

test.each([
  { lists: [removals(1500)], lengths: [1000, 500] },
  { lists: [[], removals(2)], lengths: [2] },
  // The first two are joined.
  { lists: Array(1001).fill(removals(1)), lengths: [2, ...Array(999).fill(1)] },
])('a draft is saved in at most a thousand lists of a thousand', ({ lists, lengths }) => {
  const capped = capDraftLists(lists)
  expect(capped.flat()).toHaveLength(lists.flat().length)
  expect(capped.map(list => list.length)).toEqual(lengths)
})

test('parts of a long gesture stay the same lists, which are not written down again', () => {
  const batch = removals(1500)
  const [first, second] = capDraftLists([batch])
  const next = capDraftLists([batch, removals(1)])
  expect([next[0] === first, next[1] === second]).toEqual([true, true])
})

test('a loaded draft is taken apart by kind, and what nobody knows is kept', () => {
  const unknown = { op: 'later', value: 1 } as unknown as DraftChange
  const canvas = { op: 'canvas' } as DraftChange
  const whole = [remove('a'), remove('b')]
  const order: MapBatchChange = { op: 'holeOrder', order: [2, 1] }
  const split = splitDraftLists([
    whole,
    [remove('c'), { op: 'look', field: 'grass', value: 'x', from: null }, canvas, unknown, order],
  ])
  expect(split).toMatchObject({
    map: { batches: [whole, [remove('c'), order]], cursor: 2 },
    slots: { terrain: [canvas], layout: [unknown] },
  })
  expect([...split.look]).toEqual([['grass', { value: 'x', from: null }]])
  // Saves tell by identity what the server has.
  expect(split.map.batches[0]).toBe(whole)
})

test('a long history keeps its last 800 gestures, and what can be redone', () => {
  const batches = removals(950).map(change => [change])
  expect(compactMapHistory({ batches, cursor: 900 }).batches).toBe(batches)
  const { batches: compacted, cursor } = compactMapHistory({ batches, cursor: 901 })
  expect(cursor).toBe(801)
  expect(compacted).toHaveLength(801 + 49)
  expect(compacted[0]).toHaveLength(101)
  expect(compacted.flat()).toEqual(batches.flat())
})

test('a very large history is squashed as far as its size asks', () => {
  const large = (id: number): MapBatchChange[] => [
    { op: 'unit', unitId: `${id}`, value: 'x'.repeat(3_000_000) },
  ]
  const { batches, cursor } = compactMapHistory(mapHistoryOf([0, 1, 2, 3, 4].map(large)))
  expect([cursor, ...batches.map(batch => batch.length)]).toEqual([2, 4, 1])
})

test.each([
  { orders: [[1, 2, 3]], inForce: null },
  { orders: [[2, 1, 3]], inForce: [2, 1, 3] },
  {
    orders: [
      [2, 1],
      [1, 2],
    ],
    inForce: null,
  },
])('of the orders $orders the holes take $inForce', ({ orders, inForce }) => {
  const map = mapHistoryOf(orders.map(order => [{ op: 'holeOrder', order }]))
  expect(holeOrderInForce(map)).toEqual(inForce)
})

test('ground reshaped again replaces the draft of its block, or ends it', () => {
  const block = (
    row: number,
    deltasCm: number[],
    from: number[] | null = null,
  ): GroundBlockChange => ({
    op: 'groundBlock',
    row,
    col: 1,
    terrainId: 't',
    deltasCm,
    from,
  })
  const first = applyGroundBlockEdits(mapHistoryOf([[remove('a')]]), [block(1, [5]), block(2, [5])])
  expect(first.batches).toEqual([[remove('a')], [block(1, [5]), block(2, [5])]])
  const again = applyGroundBlockEdits(first, [block(1, [7], [6.95]), block(1, [8])])
  expect(again.batches).toEqual([[remove('a')], [block(2, [5])], [block(1, [8])]])
  // As stored, but for what is lost in rounding; and as surveyed, as it was before.
  const back = applyGroundBlockEdits(again, [block(1, [7], [6.95]), block(2, [])])
  expect(back.batches).toEqual([[remove('a')]])
  expect(applyGroundBlockEdits(back, [])).toBe(back)
})

test('what is saved in lists is what is loaded from them', () => {
  const batch = fc.array(fc.integer({ min: 0, max: 9 }).map(remove), { minLength: 1, maxLength: 4 })
  fc.assert(
    fc.property(fc.array(batch), batches => {
      const map = mapHistoryOf(batches)
      expect(splitDraftLists(capDraftLists(map.batches)).map).toEqual(map)
    }),
  )
})
