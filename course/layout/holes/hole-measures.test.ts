import { expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import {
  farthestFrom,
  greenForPin,
  greenFront,
  holeStartPoint,
  labelClearance,
  labelPosition,
  localMetreProjection,
  rayHitOnRing,
  yardsBetween,
} from './hole-measures'

const square = (x: number, y: number, side = 10): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

test('places go to local metres and back', () => {
  const { toMetres, toLonLat } = localMetreProjection({ lon: -114, lat: 60 })
  const place = { lon: -113.999, lat: 60.001 }
  const [x, y] = toMetres(place)
  expect(x).toBeCloseTo(55.66)
  expect(y).toBeCloseTo(-110.574)
  const back = toLonLat([x, y])
  expect(back.lon).toBeCloseTo(place.lon, 9)
  expect(back.lat).toBeCloseTo(place.lat, 9)
})

test('a pin belongs to the first green around it, else to the nearest, but to none of another hole', () => {
  const [wide, small, far] = [square(0, 0, 30), square(5, 5), square(100, 0)]
  const notAnOutline: Ring = [[8, 8]]
  expect(greenForPin([8, 8], [notAnOutline, wide, small, far])).toBe(wide)
  expect(greenForPin([90, 5], [wide, far])).toBe(far)
  expect(greenForPin([150, 5], [wide])).toBeNull()
  expect(greenForPin([0, 0], [notAnOutline])).toBeNull()
})

test('a shot is played to the front of the green', () => {
  const green: Ring = [
    [0, 0],
    [10, 2],
    [20, 0],
    [10, -20],
  ]
  expect(greenFront([10, 200], green)).toEqual([10, 2])
  expect(greenFront([10, -4.5], green)).toBeNull()
  const teeBoxes: Point[] = [
    [0, 100],
    [0, 120],
  ]
  expect(holeStartPoint({ teeBoxes }, green)).toEqual([0, 120])
  expect(holeStartPoint({ teeBoxes, aimPoint: [5, 50] }, green)).toEqual([5, 50])
  expect(holeStartPoint({ teeBoxes })).toEqual([0, 100])
  expect(farthestFrom([], [0, 0])).toBeNull()
})

test('a ray meets the nearest side before it, the closing one included', () => {
  expect(rayHitOnRing([5, 5], [-1, 0], square(0, 0))).toEqual({ point: [0, 5], t: 5 })
  expect(rayHitOnRing([-5, 5], [1, 0], square(0, 0))?.t).toBe(5)
  expect(rayHitOnRing([-5, 5], [-1, 0], square(0, 0))).toBeNull()
})

test('yardages are whole, and their labels step aside', () => {
  expect(yardsBetween([0, 0], [0, 100])).toBe(109)
  const line: [Point, Point] = [
    [0, 0],
    [100, 0],
  ]
  expect(labelPosition(...line, 2)).toEqual([50, 0])
  expect(labelPosition(...line, 2, { offsetLabel: true })).toEqual([50, 38])
  expect(labelPosition(...line, 2, { offsetDirection: [-5, 0], extraOffset: 4 })).toEqual([8, 0])
  // The circle round the label reaches 49 pixels.
  expect(labelClearance([0, 0], [10, 0], [3, 0], 1)).toBeCloseTo(59)
  expect(labelClearance([0, 0], [49, 0], [1, 0], 1)).toBe(0)
})
