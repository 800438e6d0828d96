import { expect, test } from 'vitest'
import type { Frame } from '../../geometry/frame'
import type { Point } from '../../geometry/point'
import { datumConverter } from './canvas-datum'
import { pointSlotDatum, slotListDatum, withSlotPoint } from './slot-datum'

const frame: Frame = {
  center: [9, 49],
  canvasSize: 1000,
  outerCanvasSize: 2000,
  osmShiftMeters: { x: 3, y: -2 },
}

test('a place keeps its longitude and latitude through either datum, a shift apart', () => {
  const place: Point = [9.001, 49.002]
  const source = datumConverter(frame, 'source')
  const ground = datumConverter(frame, 'ground')
  for (const { toCanvas, toLonLat } of [source, ground]) {
    const [lon, lat] = toLonLat(toCanvas(place))
    expect(lon).toBeCloseTo(place[0], 9)
    expect(lat).toBeCloseTo(place[1], 9)
  }
  const [x, y] = ground.toCanvas(place)
  expect(source.toCanvas(place)).toEqual([x + 3, y + 2])

  const unshifted = { ...frame, osmShiftMeters: null }
  expect(datumConverter(unshifted, 'source').toCanvas(place)).toEqual([x, y])
})

const bench = { 'teskgolf:library_object': 'bench', key: 'k' }

test.each([
  { entry: 'a pin', slot: 'osmGolf.pins', value: [1, 2], datum: 'ground' },
  { entry: 'a tree', slot: 'canopyTreePoints', value: { point: [1, 2] }, datum: 'source' },
  { entry: 'a tower', slot: 'osmCtx.landmarks', value: { point: [1, 2] }, datum: 'source' },
  {
    entry: 'a placed bench',
    slot: 'osmCtx.landmarks',
    value: { point: [1, 2], tags: bench },
    datum: 'ground',
  },
  {
    entry: 'a point of three numbers',
    slot: 'osmCtx.landmarks',
    value: { point: [1, 2, 3] },
    datum: null,
  },
])('$entry has its point in the datum $datum', ({ slot, value, datum }) => {
  expect(pointSlotDatum(slot, value)).toBe(datum)
  const moved = withSlotPoint(slot, value, ([x, y]) => [x + 1, y])
  if (datum === null) expect(moved).toBe(value)
  else expect(moved).toEqual(Array.isArray(value) ? [2, 2] : { ...value, point: [2, 2] })
})

test.each([
  ['osmCtx.landmarks', {}, null],
  ['osmCtx.roadLines', {}, 'source'],
  ['osmCtx.landcoverRings', {}, 'source'],
  ['parkingTiers', {}, 'ground'],
  ['osmGolf.greens', { $pts: 'a' }, 'ground'],
  ['osmGolf.pins', [1, 2], null],
  ['groundBands', { surface: 'deep_rough' }, 'ground'],
  ['groundBands', { surface: 'lava' }, null],
  ['referenceImages', {}, null],
])('the point lists of %s %j have the datum %s', (slot, value, datum) => {
  expect(slotListDatum(slot, value)).toBe(datum)
})
