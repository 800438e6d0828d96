import { expect, test } from 'vitest'
import type { Ring } from '../geometry/point'
import { insideAreaPolygon, sampleAreaPoints } from './tree-areas'

//  179.9998  ┌───┆───┐  -179.9998   some 44 metres
//            └───┆───┘
const area: Ring[][] = [
  [
    [
      [179.9998, 10],
      [-179.9998, 10],
      [-179.9998, 10.0004],
      [179.9998, 10.0004],
    ],
  ],
]

test('an area across the date line is filled with trees, and nothing else is', () => {
  const trees = sampleAreaPoints(area, 7)
  expect(trees.length).toBeGreaterThan(25)
  expect(trees.filter(([lon]) => lon < 0).length).toBeGreaterThan(10)
  expect(trees.filter(([lon, lat]) => !insideAreaPolygon(area, lon, lat))).toEqual([])
  expect(insideAreaPolygon(area, 0, 10.0002)).toBe(false)
})
