/*
 * Runs changes through the two steps that callers take: they are first gathered by water id, then
 * laid onto the sources. The sources are one small pond with three nodes in a row, next to a list
 * without water that has to come through untouched. The tests cover which change wins, which node
 * and bank it reaches, and that sources without a matching edit come back as the same object.
 */
import { expect, test } from 'vitest'
import type { Ring } from '../../geometry/point'
import type { PreparedSources, WaterRecord } from '../../sources/document/prepared-sources'
import type { WaterStretchChange } from '../changes/draft-change'
import {
  applyWaterEdits,
  applyWaterStretchEdits,
  waterEditsById,
  waterStretchEditsById,
} from './water-edits'

const points: Ring = [
  [0, 0],
  [10, 0],
  [20, 0],
]
const pond = (water: WaterRecord): PreparedSources => ({
  version: 1,
  context: {},
  units: [],
  pointLists: [
    { id: 'p', points, water: { id: 'w', ...water }, waterKind: 'pond' },
    { id: 'dry', points },
  ],
})
/**
 * By default the change lies off the nodes at [11, 1]. The nearest node is [10, 0], the middle
 * one.
 */
const edge = (change: Partial<WaterStretchChange>): WaterStretchChange => ({
  op: 'waterStretch',
  waterId: 'w',
  at: [11, 1],
  edge: 'reeds',
  ...change,
})
/**
 * Each bank becomes one text, so { edge: 'wall', bank: 'mown' } reads 'wallmown', and a bank
 * without an edge stays null.
 */
const stretched = (water: WaterRecord, ...changes: WaterStretchChange[]) =>
  applyWaterStretchEdits(
    pond(water),
    waterStretchEditsById(changes),
  ).pointLists[0]!.water!.stretches!.map(({ banks }) =>
    banks.map(bank => bank && [bank.edge, bank.bank].join('')),
  )

test('the latest value of each field of a water body holds', () => {
  const set = (field: 'kind' | 'edgeType', value: string) =>
    ({ op: 'water', waterId: 'w', field, value, from: null }) as const
  const sources = pond({ edgeType: 'turf' })
  const edits = waterEditsById([set('kind', 'river'), set('edgeType', 'wall'), set('kind', 'lake')])
  expect(applyWaterEdits(sources, edits).pointLists[0]).toMatchObject({
    water: { id: 'w', kind: 'lake', edgeType: 'wall' },
    waterKind: 'lake',
  })
  // With no new kind, the `waterKind` of the list is kept, although the water record has no kind
  // itself.
  const onlyEdge = applyWaterEdits(sources, waterEditsById([set('edgeType', 'wall')]))
  expect(onlyEdge.pointLists[0]!.waterKind).toBe('pond')
  expect(applyWaterEdits(sources, new Map())).toBe(sources)
  expect(applyWaterEdits(sources, new Map([['other', { kind: 'sea' }]]))).toBe(sources)
})

test('an edge is set at the nearest node, on its own bank', () => {
  expect(stretched({}, edge({}))).toEqual([[null], ['reeds'], [null]])
  expect(stretched({}, edge({ side: 1 }))).toEqual([
    [null, null],
    [null, 'reeds'],
    [null, null],
  ])
  // The stretch at [9, 0] is on no node. It is still the one that gets changed, and no stretches
  // are laid out for the three nodes.
  const one: WaterRecord = { stretches: [{ at: [9, 0], banks: [{ edge: 'wall', bank: 'mown' }] }] }
  expect(stretched(one, edge({}))).toEqual([['reedsmown']])
  expect(stretched(one, edge({ side: 1 }))).toEqual([['wallmown', 'reeds']])
  // Both changes have the same place and side, so only the later one is applied, and its null
  // clears the bank.
  expect(stretched(one, edge({}), edge({ edge: null }))).toEqual([[null]])
  expect(stretched(one, edge({ edge: 'lava' }))).toEqual([[null]])
})
