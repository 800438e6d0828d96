import { expect, test } from 'vitest'
import type { Point } from '../../course/geometry/point'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { SelectionRegion } from './editor-inputs'
import { boxRegion, extendBrushStroke, regionCovers } from './selection-region'
import { shape, square } from './shapes.fixture'

const brush = (radius: number, ...stamps: Point[]): SelectionRegion => ({
  kind: 'brush',
  radius,
  stamps,
})
const area = (surface: string) => shape('a', { surface, points: square(100) })
const line = shape('l', {
  renderType: 'line',
  points: [
    [0, 0],
    [100, 0],
  ],
})
const inside = boxRegion([60, 60], [40, 40])

test.each<[string, SelectionRegion, LayoutFeature, boolean]>([
  ['a box well inside an area', inside, area('fairway'), true],
  ['a box inside an outline', inside, area('hazard'), false],
  ['a box across an outline', boxRegion([90, 40], [110, 60]), area('hazard'), true],
  ['a box that a line only crosses', boxRegion([40, -5], [60, 5]), line, true],
  ['a stroke that grazes a line', brush(10, [50, 9]), line, true],
  ['a stroke beside a line', brush(10, [50, 11]), line, false],
  ['a stroke inside an area', brush(2, [50, 50]), area('green'), true],
  ['a box beside everything', boxRegion([200, 0], [210, 100]), area('green'), false],
])('%s', (_, region, covered, expected) => {
  expect(regionCovers(region, covered)).toBe(expected)
})

test('a brush that jumps leaves no gaps', () => {
  const stroke = extendBrushStroke([[0, 0]], [30, 0], 10)
  expect(stroke.map(([x]) => x)).toEqual([0, 5, 10, 15, 20, 25, 30])
  expect(extendBrushStroke(stroke, [32, 0], 10)).toHaveLength(7)
})
