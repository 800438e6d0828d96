import { expect, test } from 'vitest'
import { simplifyLine, simplifyRing } from './simplify-line'

test('a line keeps its ends and whatever strays farther than the tolerance', () => {
  expect(
    simplifyLine(
      [
        [0, 0],
        [5, 1],
        [10, 0],
      ],
      1,
    ),
  ).toEqual([
    [0, 0],
    [10, 0],
  ])
  expect(
    simplifyLine(
      [
        [0, 0],
        [5, 1.01],
        [7, 0.6],
        [10, 0],
      ],
      1,
    ),
  ).toEqual([
    [0, 0],
    [5, 1.01],
    [10, 0],
  ])
  // Beyond the segment's end the line through it is near, but the segment is not.
  expect(
    simplifyLine(
      [
        [0, 0],
        [15, 0],
        [10, 0],
      ],
      1,
    ),
  ).toEqual([
    [0, 0],
    [15, 0],
    [10, 0],
  ])
})

test('a ring comes back open, whether it was closed or not', () => {
  const corners: [number, number][] = [
    [0, 0],
    [10, 0],
    [10, 10],
    [0, 10],
  ]
  const traced: [number, number][] = [
    [0, 0],
    [5, 0.01],
    [10, 0],
    [10, 10],
    [0, 10],
  ]
  expect(simplifyRing(traced, 0.1)).toEqual(corners)
  expect(simplifyRing([...traced, [0, 0]], 0.1)).toEqual(corners)
})

test('a long saw-tooth line is thinned without exhausting the stack', () => {
  const line = Array.from({ length: 9_000 }, (_, i): [number, number] => [
    i * 0.001,
    i % 2 ? i : -i,
  ])
  expect(simplifyLine(line, 0.1)).toHaveLength(9_000)
})
