import { expect, test } from 'vitest'
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import {
  canvasChange,
  fitFootprintToGolf,
  footprintRoundGolf,
  footprintSides,
  movedFootprint,
  planOfCanvasOp,
  resizeFootprint,
  samePlan,
} from './footprint-plan'

function box(eastWest: number, northSouth: number, lat = 0) {
  const [lon, high] = [eastWest / heldMetresPerLonDegree(lat), northSouth / metresPerDegree]
  return { minLat: lat - high / 2, maxLat: lat + high / 2, minLon: -lon / 2, maxLon: lon / 2 }
}

test.each([
  { golf: box(500, 300), width: 800, length: 600 },
  { golf: box(11_900, 2000), width: 12_000, length: 2300 },
  { golf: box(200, 200), width: 800, length: 500 },
  { golf: box(100, 400, 60), width: 400, length: 800 },
  { golf: box(900, 900, 50), width: 1200, length: 1200 },
])('the footprint round golf is $width by $length', ({ golf, width, length }) => {
  const plan = footprintRoundGolf(golf)
  expect(footprintSides(plan)).toEqual({ width, length })
  expect(plan.innerMeters).toBe(Math.max(width, length))
  expect(plan.outerMeters).toBe(plan.innerMeters + 1500)
  expect(
    footprintRoundGolf(golf, { ...plan, innerMeters: 1000, outerMeters: 3700 }).outerMeters,
  ).toBe(plan.innerMeters + 2700)
})

test('the holes decide the fit; a course outline alone gives none', () => {
  const feature = (kind: string, size: number) => ({
    type: 'Feature' as const,
    properties: { kind },
    geometry: {
      type: 'LineString',
      coordinates: [
        [0, 0],
        [0, size],
      ],
    },
  })
  const [hole, green, outline] = [
    feature('hole', 0.01),
    feature('feature', 0.02),
    feature('course', 0.1),
  ]
  expect(fitFootprintToGolf([outline, green, hole])?.center.lat).toBe(0.005)
  expect(fitFootprintToGolf([outline, green])?.center.lat).toBe(0.01)
  expect(fitFootprintToGolf([outline])).toBeNull()
})

test('a hole that only its maker has placed counts, too', () => {
  const line = (kind: string, ref: string, ...coordinates: number[][]) => ({
    type: 'Feature' as const,
    properties: { kind, ref },
    geometry: { type: 'LineString', coordinates },
  })
  const pin = { key: 'pin', kind: 'pin' as const, lon: 0, lat: 0.03 }
  const middleOf = (kind: string, holeNumber: number) => {
    const features = [line(kind, '1', [0, 0], [0, 0.01]), line('hole', '2')]
    return fitFootprintToGolf(features, null, [{ holeNumber, elements: [pin] }])?.center.lat
  }
  expect(middleOf('hole', 1)).toBe(0.005)
  expect(middleOf('hole', 2)).toBe(0.015)
  // Many maps have greens and fairways, but no holes.
  expect(middleOf('feature', 1)).toBe(0.015)
})

test.each([
  { length: 900, asked: 120, width: 200 },
  { length: 700, asked: 120, width: 800 },
  { length: 900, asked: 1249, width: 1200 },
  { length: 900, asked: 1250, width: 1300 },
  { length: 900, asked: 99_999, width: 12_000 },
])('asked for $asked m beside $length m, the width is $width', ({ length, asked, width }) => {
  const plan = { ...movedFootprint(null, { lat: 50, lon: 8 }), lengthMeters: length }
  const resized = resizeFootprint(plan, 'width', asked)
  expect(footprintSides(resized)).toEqual({ width, length })
  expect(resized.outerMeters - resized.innerMeters).toBe(1500)
})

test('a first footprint, moved there and back, is the same as it was', () => {
  const first = movedFootprint(null, { lat: 50.123456789, lon: 8 })
  expect(first).toMatchObject({ innerMeters: 1500, outerMeters: 3000, center: { lat: 50.123457 } })
  const moved = movedFootprint(first, { lat: 50.2, lon: 8 })
  expect(samePlan(moved, first)).toBe(false)
  expect(samePlan(movedFootprint(moved, first.center), first)).toBe(true)
  expect(planOfCanvasOp(canvasChange(moved, first))).toEqual(moved)
})
