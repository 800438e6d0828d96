import { expect, test } from 'vitest'
import { curvePathData, densifyClosedRing, ringPathData } from './curve-path'
import type { Point } from './point'

const triangle: Point[] = [
  [0, 0],
  [10, 0],
  [10, 2.346],
]

test('a path is drawn with the controls of each segment', () => {
  expect(curvePathData(triangle, [])).toBe('M 0.00 0.00 L 10.00 0.00 L 10.00 2.35 Z')
  expect(
    curvePathData(triangle, [
      [
        [1, 1],
        [2, 2],
      ],
      [],
      [[3, 3]],
    ]),
  ).toBe('M 0.00 0.00 C 1.00 1.00 2.00 2.00 10.00 0.00 L 10.00 2.35 Q 3.00 3.00 0.00 0.00 Z')
  expect(curvePathData(triangle.slice(0, 2), [])).toBe('M 0.00 0.00 L 10.00 0.00')
  expect([curvePathData([], []), ringPathData([])]).toEqual(['', ''])
  expect(ringPathData(triangle)).toBe('M 0.00 0.00 L 10.00 0.00 L 10.00 2.35 Z')
})

test('a smoothed ring still passes through its points', () => {
  const smooth = densifyClosedRing(triangle)
  expect(smooth).toHaveLength(24)
  expect(smooth.filter((_, index) => index % 8 === 0)).toEqual(triangle)
  expect(ringPathData(triangle, { enabled: true, segments: 2 }).match(/L/g)).toHaveLength(5)
})
