import { expect, test } from 'vitest'
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import { ringArea } from '../../../course/geometry/ring-area'
import { toBezierFeature } from '../bezier/to-bezier-feature'
import { sampledOutline } from '../canvas/shape-outline'
import { ShapeNames } from '../next-shape-name'
import { duplicateShape } from '../shape-transforms'
import { shape, square } from '../shapes.fixture'
import { canMerge, mergedShape } from './merge-shapes'
import { splitBlockReason, splitPolygonAt, splitShape } from './split-shape'

const octagon = Array.from(
  { length: 8 },
  (_, index): Point => [Math.cos((index * Math.PI) / 4), Math.sin((index * Math.PI) / 4)],
)

test.each([
  { picked: [0, 2], reason: null },
  { picked: [0], reason: 'Select two points on the same shape to split it.' },
  { picked: [1, 1], reason: 'Choose two different points.' },
  { picked: [0, 3], reason: 'Choose two non-adjacent points.' },
])('splitting a square at $picked: $reason', ({ picked, reason }) => {
  expect(splitBlockReason([shape('a')], picked)).toBe(reason)
})

test('a cut along a straight edge is none', () => {
  const [corner, ...others] = square(10)
  expect(splitPolygonAt([corner!, [5, 0], ...others], 0, 2)).toBeNull()
})

test('each piece keeps its curves and closes along the chord', () => {
  const controls = octagon.map((_, index): Point[] => [
    [index, 0],
    [index, 1],
  ])
  const [inner, outer] = splitPolygonAt(octagon, 4, 1, controls)!
  expect(inner.points).toEqual(octagon.slice(1, 5))
  expect(inner.bezierControls!.slice(0, -1)).toEqual(controls.slice(1, 4))
  expect(outer.bezierControls!.slice(0, -1)).toEqual([...controls.slice(4), controls[0]])
  const chord = outer.bezierControls!.at(-1)!
  expect(chord[0]![0]).toBeCloseTo((octagon[1]![0] * 2 + octagon[4]![0]) / 3)
})

test('pieces take the next free names', () => {
  const green = shape('g', { name: 'Green' })
  const pieces = splitShape(green, [0, 2], [green, shape('o', { name: 'Green_1' })])!
  expect(pieces.map(({ name }) => name)).toEqual(['Green_2', 'Green_3'])
})

test('parts, merged shapes and copies tell which shape they were made of, also those of a copy', () => {
  const copy = duplicateShape(shape('first'), 5, 0, new ShapeNames([]))
  const merged = mergedShape([copy, shape('other', { points: square(10, [10, 0]) })], 2)
  const made = [copy, ...splitShape(copy, [0, 2], [])!, merged!]
  expect(made.map(({ madeOf }) => madeOf)).toEqual([
    ['first'],
    ['first'],
    ['first'],
    ['first', 'other'],
  ])
})

const merge = (...rings: Point[][]) => {
  const shapes = rings.map((points, index) => shape(`s${index}`, { points }))
  return mergedShape(shapes, shapes.length)
}

test.each([
  { gap: 'that touch', other: square(10, [10, 0]), area: 200 },
  { gap: 'half a metre apart', other: square(10, [10.5, 0]), area: 205 },
  // Joined by a way there and back, which has no area.
  { gap: 'far apart', other: square(6, [15, 0]), area: 136 },
  { gap: 'one inside the other', other: square(4, [3, 3]), area: 100 },
])('squares $gap become one outline', ({ other, area }) => {
  const { points } = merge(square(10), other)!
  expect(ringArea(points)).toBeCloseTo(area)
  expect(ringBounds(points).maxX).toBeCloseTo(Math.max(10, ringBounds(other).maxX))
})

test('points on a straight edge outlive the merge', () => {
  const withMiddle: Point[] = [[0, 0], [5, 0], ...square(10).slice(1)]
  expect(merge(withMiddle, square(10, [10, 0]))!.points).toContainEqual([5, 0])
})

test('areas with straight edges keep them as they become one', () => {
  const carPark = (id: string, points: Point[]) =>
    toBezierFeature(shape(id, { surface: 'concrete', points }))
  const merged = mergedShape([carPark('a', square(10)), carPark('b', square(10, [10, 0]))], 2)!
  expect(ringArea(sampledOutline(merged))).toBeCloseTo(200)
})

test('round areas that lie apart keep their curves, with nothing between them', () => {
  const bunkers = [0, 30].map(x => {
    const points = octagon.map((point): Point => [x + 5 * point[0], 5 * point[1]])
    const curve = { curveEnabled: true, curveTension: 0 }
    return { ...toBezierFeature(shape(`${x}`, { points, ...curve })), curveTension: 0.5 }
  })
  const areas = [...bunkers, mergedShape(bunkers, 2)!].map(one => ringArea(sampledOutline(one)))
  expect(areas[2]).toBeCloseTo(areas[0]! + areas[1]!)
})

test('only areas of one surface are merged', () => {
  expect(canMerge([shape('a'), shape('b')])).toBe(true)
  expect(canMerge([shape('a'), shape('b', { surface: 'green' })])).toBe(false)
  expect(canMerge([shape('a'), shape('b', { renderType: 'line' })])).toBe(false)
})
