/*
 * Checks the canvas size, the rectangle's corners and the union of boxes with boxes that start at
 * longitude 7. Expected sizes follow from 111320 metres per degree.
 */
import { expect, test } from 'vitest'
import { boxUnion, canvasPlanFor, rectangleAround } from './canvas-plan'

/**
 * Without a third argument the box spans as many degrees of longitude as of latitude.
 */
const box = (lat: number, latSpan: number, lonSpan = latSpan) => ({
  minLat: lat,
  minLon: 7,
  maxLat: lat + latSpan,
  maxLon: 7 + lonSpan,
})

test('the canvas holds the course with room around it', () => {
  expect(canvasPlanFor(box(45, 0))).toMatchObject({ innerMeters: 800, outerMeters: 2300 })
  // 0.01 degrees are 1113.2 metres; with 300 added that is 1413.2, rounded up to 1500.
  expect(canvasPlanFor(box(45, 0.01))).toMatchObject({ innerMeters: 1500, outerMeters: 3000 })
  // At a pole a degree of longitude counts as a tenth of one at the equator.
  expect(canvasPlanFor(box(89.9, 0, 0.2)).innerMeters).toBe(2600)
})

test('exactly 1200 metres never gain another hundred', () => {
  // Subtracting the latitudes again leaves a different rounding error for different starts, which
  // a single box might not show.
  const sizes = Array.from({ length: 500 }, (_, i) => canvasPlanFor(box(i / 10, 1200 / 111320, 0)))
  expect(new Set(sizes.map(plan => plan.innerMeters))).toEqual(new Set([1500]))
})

test('a rectangle round a point, and the box round boxes', () => {
  const ring = rectangleAround({ lat: 60, lon: 10 }, 1113.2, 2226.4)
  expect(ring[0]).toEqual([expect.closeTo(9.99), expect.closeTo(59.99)])
  expect(ring[2]).toEqual([expect.closeTo(10.01), expect.closeTo(60.01)])
  expect(ring[4]).toEqual(ring[0])
  expect(boxUnion([])).toBeNull()
  expect(boxUnion([box(1, 1), box(5, 2)])).toEqual({ minLat: 1, minLon: 7, maxLat: 7, maxLon: 9 })
})
