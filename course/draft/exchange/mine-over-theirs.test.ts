import { expect, test } from 'vitest'
import { noRowLabels } from '../card/card-rows'
import type { DraftChange } from '../changes/draft-change'
import { type DraftContent, emptyDraft } from '../content/draft-content'
import { isGone, withMineOverTheirs } from './mine-over-theirs'

const added: DraftChange = { op: 'addTee', name: 'Gold', isCombo: false, yardages: {} }
const name = {
  table: 'tees',
  rowId: 'blue',
  field: 'name',
  value: 'Apricot',
  from: 'Blue',
} as const
const renamed: DraftChange = { op: 'field', ...name }

test.each([
  ['that somebody has added', emptyDraft, [added], ['Gold']],
  [
    'that somebody has renamed so, and this player otherwise',
    { ...emptyDraft, editedCells: new Map([['tees:blue:name', name]]) },
    [added, renamed],
    [],
  ],
])('a tee %s makes room for one of that name', (_, draft: DraftContent, changes, removed) => {
  for (const order of [changes, changes.toReversed()]) {
    const mine = order.reduce((rest, change) => withMineOverTheirs(rest, change, 'Gold'), draft)
    expect(mine.removedTees).toEqual(removed)
    expect(mine.overruled.size).toBe(2)
  }
})

test.each<DraftChange>([
  { op: 'points', pointsId: 'green', points: [] },
  // Makes room for the shape with another type.
  { op: 'remove', unitId: 'u-green' },
])('nothing can be put on a shape that somebody has deleted or retyped: $op', change => {
  expect(isGone(change, true, noRowLabels)).toBe(true)
  expect(isGone(change, { type: 'Polygon', coordinates: [] }, noRowLabels)).toBe(false)
})
