import { expect, test } from 'vitest'
import { ringBounds } from '../../course/geometry/canvas-geometry'
import { nextShapeName, ShapeNames } from './next-shape-name'
import { centreOfShapes, offsetFeature, resampleRing, turnedShape } from './shape-transforms'
import { editorWith, shape, square } from './shapes.fixture'

test('a positive turn is clockwise on the screen, and takes roofs and objects along', () => {
  const osmTags = { 'roof:shape': 'gabled', 'roof:direction': 'W' }
  const turned = turnedShape(shape('a', { points: [[10, 0]], osmTags }), [0, 0], 100)
  expect(turned.points[0]![1]).toBeCloseTo(9.85, 2)
  expect(turned.osmTags).toEqual({ 'roof:shape': 'gabled', 'roof:direction': '10' })

  const bench = { 'teskgolf:library_object': 'bench', key: 'k', yaw: '100' }
  const object = shape('b', { renderType: 'point', points: [[0, 0]], osmTags: bench })
  expect(turnedShape(object, [0, 0], 90).osmTags).toEqual({ ...bench, yaw: '-170' })
})

test('handles that bulge out move the centre', () => {
  const bulging = shape('a', { bezierControls: [[[5, -10]]] })
  expect(centreOfShapes([bulging])).toEqual([5, 0])
})

test('growing an area keeps its number of nodes, and its handles go along', () => {
  expect(ringBounds(offsetFeature(shape('a'), 1)!.points)).toEqual(ringBounds(square(12, [-1, -1])))
  expect(ringBounds(offsetFeature(shape('a'), -1)!.points)).toEqual(ringBounds(square(8, [1, 1])))
  // Half the way across nothing is left of it.
  expect(offsetFeature(shape('a'), -8)).toBeUndefined()
  const curved = editorWith([shape('a')]).shape('a')
  const grown = offsetFeature(curved, 1)!
  expect(grown.bezierControls![0]![0]![1]).toBeCloseTo(-1)
  const smooth = shape('a', { curveEnabled: true, points: [...square(10), [-3, 5]] })
  expect(offsetFeature(smooth, 1)).toMatchObject({ bezierControls: undefined })
  expect(offsetFeature(smooth, 1)!.points).toHaveLength(5)
  expect(offsetFeature(shape('a', { renderType: 'line' }), 1)).toBeUndefined()
})

test('a ring is resampled evenly from its first point', () => {
  expect(resampleRing(square(10), 8)).toEqual([
    [0, 0],
    [5, 0],
    [10, 0],
    [10, 5],
    [10, 10],
    [5, 10],
    [0, 10],
    [0, 5],
  ])
  expect(
    resampleRing(
      [
        [1, 1],
        [1, 1],
        [1, 1],
      ],
      2,
    ),
  ).toEqual([
    [1, 1],
    [1, 1],
  ])
})

test.each([
  { inUse: ['Fairway_1', 'Fairway_3', 'Fairway_2b'], names: ['Fairway_4', 'Fairway_5'] },
  // Adding one to such a number changes nothing, and the search would never end.
  { inUse: ['Fairway_100000000000000000000'], names: ['Fairway_1', 'Fairway_2'] },
])('beside $inUse come $names', ({ inUse, names }) => {
  const taken = new ShapeNames(inUse.map(name => ({ name })))
  expect([nextShapeName('fairway', taken), nextShapeName('fairway', taken)]).toEqual(names)
})
