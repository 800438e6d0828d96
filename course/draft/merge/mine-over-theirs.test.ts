import { expect, test } from 'vitest'
import { noRowLabels } from '../card/card-rows'
import type { DraftChange } from '../changes/draft-change'
import { isGone } from './mine-over-theirs'

test.each<DraftChange>([
  { op: 'points', pointsId: 'green', points: [] },
  // Makes room for the shape with another type.
  { op: 'remove', unitId: 'u-green' },
])('nothing can be put on a shape that somebody has deleted or retyped: $op', change => {
  expect(isGone(change, true, noRowLabels)).toBe(true)
  expect(isGone(change, { type: 'Polygon', coordinates: [] }, noRowLabels)).toBe(false)
})

test('a pin that others have taken off has no day to be changed', () => {
  const change = { op: 'layoutRetag', key: 'pin-1-friday', pinDay: 'sunday' } as const
  expect(isGone(change, null, noRowLabels)).toBe(true)
  expect(isGone(change, 'saturday', noRowLabels)).toBe(false)
})
