/*
 * Checks the even-odd answer on a ring with a notch, whose bounding box also holds places outside
 * it.
 */
import { expect, test } from 'vitest'
import { type PlanePoint, pointInRing } from './point-in-ring'

//  (0,10) ┌──┐  ┌──┐ (10,10)
//         │  └──┘  │   the notch reaches down to y = 5
//   (0,0) └────────┘ (10,0)
const notched: PlanePoint[] = [
  [0, 0],
  [10, 0],
  [10, 10],
  [7, 10],
  [7, 5],
  [3, 5],
  [3, 10],
  [0, 10],
]

test.each([
  { where: 'in the body', point: [5, 2], inside: true },
  { where: 'in the notch', point: [5, 8], inside: false },
  { where: 'in the right arm', point: [8, 8], inside: true },
  { where: 'beside it', point: [12, 2], inside: false },
] as const)('a point $where, ring open or closed', ({ point, inside }) => {
  expect(pointInRing(point, notched)).toBe(inside)
  // Repeating the first point adds an edge without height, which is not counted, so the answer
  // must stay the same.
  expect(pointInRing(point, [...notched, notched[0]!])).toBe(inside)
})
