import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import {
  canvasBox,
  clipLineToBox,
  clipRingToBox,
  pointSegmentDistance,
  ringSignedArea,
} from './canvas-geometry'
import { geometryBounds } from './geometry-bounds'
import type { Line, Point, Ring } from './point'

const box = { minX: 0, minY: 0, maxX: 100, maxY: 100 }

test('the canvas box reaches to the outer canvas, or to the canvas when that is larger', () => {
  expect(canvasBox(1000, 2500, 2)).toEqual({ minX: -752, minY: -752, maxX: 1752, maxY: 1752 })
  expect(canvasBox(1000, 500, 2)).toEqual({ minX: -2, minY: -2, maxX: 1002, maxY: 1002 })
})

describe('clipping a ring', () => {
  test('keeps the part inside, and nothing of a ring outside or of a sliver', () => {
    const clipped = clipRingToBox(
      [
        [50, 50],
        [150, 50],
        [150, 80],
        [50, 80],
      ],
      box,
    )
    expect(Math.abs(ringSignedArea(clipped))).toBeCloseTo(50 * 30)
    expect(
      clipRingToBox(
        [
          [200, 0],
          [300, 0],
          [300, 50],
        ],
        box,
      ),
    ).toEqual([])
    expect(
      clipRingToBox(
        [
          [99.9, 0],
          [150, 0],
          [150, 5],
          [99.9, 5],
        ],
        box,
      ),
    ).toEqual([])
  })

  test('cuts a border shared by two rings at the same point', () => {
    const a: Point = [33.3, 70.7]
    const b: Point = [141.7, 13.9]
    const above: Ring = [a, b, [141.7, 0], [33.3, 0]]
    const below: Ring = [b, a, [33.3, 100], [141.7, 100]]
    const cut = (ring: Ring) =>
      clipRingToBox(ring, box).filter(([x, y]) => x > 99 && y > 1 && y < 99)
    expect(cut(above)).toHaveLength(1)
    expect(cut(above)).toEqual(cut(below))
  })

  test('cuts at the very digits that the ids of stored shapes were made from', () => {
    const ring: Ring = [
      [10, 10],
      [171, 90],
      [137, 56],
    ]
    expect(clipRingToBox(ring, box)).toContainEqual([99.99999999999999, 54.72049689440993])
  })

  test('never leaves the box, however far away the ring comes from', () => {
    const ring: Ring = [
      [-1.3e79, 10],
      [7.7e80, 10],
      [50, 90],
    ]
    for (const [x, y] of clipRingToBox(ring, box)) {
      expect([x, y].every(value => value >= 0 && value <= 100)).toBe(true)
    }
  })
})

describe('clipping a line', () => {
  test('gives one piece for each stay in the box, and none for a touch', () => {
    expect(
      clipLineToBox(
        [
          [50, 50],
          [150, 50],
          [150, 60],
          [50, 60],
        ],
        box,
      ),
    ).toEqual([
      [
        [50, 50],
        [100, 50],
      ],
      [
        [100, 60],
        [50, 60],
      ],
    ])
    expect(
      clipLineToBox(
        [
          [-50, 50],
          [50, -50],
        ],
        box,
      ),
    ).toEqual([])
    expect(
      clipLineToBox(
        [
          [-10, 10],
          [0, 20],
          [-10, 30],
        ],
        box,
      ),
    ).toEqual([])
  })

  test('leaves a line inside the box whole, whatever its coordinates', () => {
    const coordinate = fc.double({ min: 0, max: 100, noNaN: true })
    const line = fc.array(fc.tuple(coordinate, coordinate), { minLength: 2, maxLength: 8 })
    fc.assert(
      fc.property(line, (points: Line) => {
        fc.pre(points.some(([x, y]) => x !== points[0]![0] || y !== points[0]![1]))
        expect(clipLineToBox(points, box)).toEqual([points])
      }),
    )
  })
})

test('the distance to a segment ends at its ends', () => {
  expect(pointSegmentDistance([5, 3], [0, 0], [10, 0])).toBe(3)
  expect(pointSegmentDistance([13, 4], [0, 0], [10, 0])).toBe(5)
  expect(pointSegmentDistance([3, 4], [0, 0], [0, 0])).toBe(5)
})

test('the bounds of a geometry cover all its positions and pass over broken ones', () => {
  const coordinates = [[[[1, 2], [3, -4], null]], 'odd', [[[-5, 6]]]]
  expect(geometryBounds({ type: 'MultiPolygon', coordinates })).toEqual({
    minLat: -4,
    minLon: -5,
    maxLat: 6,
    maxLon: 3,
  })
  expect(geometryBounds({ type: 'Point', coordinates: [7, 8] })).toMatchObject({ minLon: 7 })
  expect(geometryBounds({ type: 'MultiPoint', coordinates: [[1, 2]] })).toBeNull()
  expect(geometryBounds({ type: 'LineString', coordinates: [] })).toBeNull()
})
