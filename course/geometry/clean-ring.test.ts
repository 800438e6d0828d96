import { expect, test } from 'vitest'
import { cleanRing } from './clean-ring'
import type { Point } from './point'

test('a closed ring opens and loses repeats, but keeps points on a straight side', () => {
  const ring: Point[] = [
    [0, 0],
    [5, 0],
    [10, 0],
    [10, 0],
    [10, 10],
    [0, 0],
    [0, 0],
  ]
  expect(cleanRing(ring)).toEqual([
    [0, 0],
    [5, 0],
    [10, 0],
    [10, 10],
  ])
  expect(ring).toHaveLength(7)
})

test('only a tolerance merges points that merely lie close', () => {
  const ring: Point[] = [
    [0, 0],
    [0.1, 0],
    [10, 0],
    [10, 10],
    [0, 0.1],
  ]
  expect(cleanRing(ring)).toHaveLength(5)
  expect(cleanRing(ring, 0.2)).toEqual([
    [0, 0],
    [10, 0],
    [10, 10],
  ])
})
