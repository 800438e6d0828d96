import { expect, test } from 'vitest'
import type { DraftChange } from '../changes/draft-change'
import { applyLayoutChanges, type HoleElement, validHoleOrder } from './hole-edits'

const element = (key: string, more: Partial<HoleElement> = {}): HoleElement => ({
  key,
  kind: 'pin',
  lon: 1,
  lat: 2,
  ...more,
})

const layout = {
  title: 'Two holes',
  holes: [
    { holeNumber: 1, par: 4, cardYardages: { White: 400 }, elements: [element('pin-1')] },
    { holeNumber: 2, par: 3, cardYardages: { White: 150 }, elements: [element('pin-2')] },
  ],
}
const at = { lon: 5, lat: 6 }

test('moves, additions, removals and renames are laid over the stored holes', () => {
  const changes: DraftChange[] = [
    { op: 'layoutMove', key: 'pin-1', kind: 'pin', holeNumber: 1, to: { lon: 9, lat: 9 } },
    { op: 'layoutMove', key: 'pin-1', kind: 'pin', holeNumber: 1, to: at },
    { op: 'layoutRetag', key: 'pin-1', pinDay: 'friday', target: null },
    { op: 'layoutRemove', key: 'pin-2' },
    { op: 'layoutAdd', holeNumber: 2, kind: 'teeBox', label: 'Blue', at, target: 'pin-1' },
    { op: 'layoutAdd', holeNumber: 2, kind: 'pin', at, ref: 'new:pin:2::7', target: 'pin-1' },
  ]
  const { holes, title } = applyLayoutChanges(layout, changes)
  expect(title).toBe('Two holes')
  expect(holes[0]!.elements).toEqual([
    element('pin-1', { ...at, pinDay: 'friday', corrected: true }),
  ])
  expect(holes[1]!.elements).toEqual([
    element('new:teeBox:2:Blue:1', {
      ...at,
      kind: 'teeBox',
      label: 'Blue',
      target: 'pin-1',
      corrected: true,
    }),
    element('new:pin:2::7', { ...at, corrected: true }),
  ])
})

test('in a new order the ground moves, and the card stays', () => {
  const added: DraftChange = { op: 'layoutAdd', holeNumber: 2, kind: 'aimPoint', at }
  const changes: DraftChange[] = [added, { op: 'holeOrder', order: [2, 1] }]
  const [first, second] = applyLayoutChanges(layout, changes).holes
  expect(first).toMatchObject({ holeNumber: 1, par: 4, cardYardages: { White: 400 } })
  expect(first!.elements.map(({ key }) => key)).toEqual(['pin-2', 'new:aimPoint:2::1'])
  expect(second!.elements.map(({ key }) => key)).toEqual(['pin-1'])
  // The draft's own order counts, even when it says that there is none.
  expect(applyLayoutChanges(layout, changes, null).holes[0]!.elements[0]!.key).toBe('pin-1')
  expect(applyLayoutChanges(layout, [], null)).toBe(layout)
})

test.each([
  [
    [3, 1, 2],
    [3, 1, 2],
  ],
  [
    [3, 3, 1],
    [1, 2, 3],
  ],
  [
    [1, 2],
    [1, 2, 3],
  ],
  [
    [1, 2, 4],
    [1, 2, 3],
  ],
  [null, [1, 2, 3]],
])('the order %j of three holes counts as %j', (order, shown) => {
  expect(validHoleOrder([1, 2, 3], order)).toEqual(shown)
})
