import { expect, test } from 'vitest'
import type { Point } from '../../geometry/point'
import { type RoofModel, ridgeBearing, roofModel } from './roof-model'
import { roofShapes } from './roof-tags'

/** A footprint with its long side from west to east. */
const footprint = (width: number, depth: number): Point[] => [
  [100, 50],
  [100 + width, 50],
  [100 + width, 50 + depth],
  [100, 50 + depth],
]

const heightsAtCorners = (model: RoofModel) =>
  model.planes.map(({ a, b, c, region }) => region.map(([x, y]) => a * x + b * y + c))

test('the ridge follows the long side, or crosses it', () => {
  expect(ridgeBearing(footprint(10, 6))).toBeCloseTo(90)
  expect(ridgeBearing(footprint(10, 6), true)).toBeCloseTo(0)
  expect(ridgeBearing(footprint(6, 6))).toBeCloseTo(90)
  expect(ridgeBearing(footprint(6, 6), true)).toBeCloseTo(0)
  expect(
    ridgeBearing([
      [0, 0],
      [1, 1],
      [2, 2],
    ]),
  ).toBeNull()
})

test('heights come from the tags, then from levels and pitch', () => {
  const gabled = { 'roof:shape': 'gabled' }
  const rise = 3 * Math.tan(Math.PI / 6)
  const heights = (tags: Record<string, string>) => {
    const model = roofModel(footprint(10, 6), tags)!
    return [model.shape, model.eaveM, model.roofM]
  }
  expect(heights(gabled)).toEqual(['gabled', 3, expect.closeTo(rise)])
  expect(heights({ ...gabled, 'building:levels': '2' })).toEqual([
    'gabled',
    6,
    expect.closeTo(rise),
  ])
  expect(heights({ height: '4' })).toEqual(['flat', 4, 0])
  expect(heights({ ...gabled, height: '3' })).toEqual(['gabled', 2.2, expect.closeTo(0.8)])
  expect(heights({ ...gabled, height: '2' })).toEqual(['flat', 2.2, 0])
})

test.each(roofShapes)('the planes of a %s roof meet at its eaves and top', shape => {
  for (const [width, depth, direction] of [
    [10, 6, ''],
    [8, 8, ''],
    [10, 6, '90'],
    [10, 6, '33'],
  ] as const) {
    const model = roofModel(footprint(width, depth), {
      'roof:shape': shape,
      ...(direction && { 'roof:direction': direction }),
    })!
    const heights = heightsAtCorners(model).flat()
    // Facing along its long side, a hipped roof's short ridge stays below the full height.
    const { hu, hv } = model.frame
    const risen = shape === 'hipped' ? Math.min(1, hu / hv) : 1
    expect(Math.max(...heights)).toBeCloseTo(model.eaveM + model.roofM * risen)
    expect(Math.min(...heights)).toBeCloseTo(model.eaveM)
  }
})

test('a lean-to slopes down the way it faces', () => {
  const model = roofModel(footprint(10, 6), { 'roof:shape': 'skillion', 'roof:direction': 's' })!
  const [[, from], [, to]] = model.downSlope!
  expect(to).toBeGreaterThan(from)
  expect(model.planes[0]!.b).toBeLessThan(0)
})
