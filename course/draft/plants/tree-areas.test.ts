import { expect, test } from 'vitest'
import type { Ring } from '../../geometry/point'
import { areaTest, sampleAreaPoints } from './tree-areas'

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
  const isInside = areaTest(area)
  expect(trees.filter(([lon, lat]) => !isInside({ lon, lat }))).toEqual([])
  expect(isInside({ lon: 0, lat: 10.0002 })).toBe(false)
})
