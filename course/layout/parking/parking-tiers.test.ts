/*
 * Checks the way from the ground to tiers and ramps on small made-up terrains. The ground is a
 * plain function of x and y with two flat heights and a bank or cliff between them, so the
 * expected edges can be worked out by hand. The first tests find tiers in a car park outline, the
 * next ones pass fixed tiers to parkingRamps, and the last covers the rectangle that a ramp is
 * drawn as.
 */
import { expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { ringArea } from '../../geometry/ring-area'
import { rampOfRectangle, rampRectangle, rampsOverlap } from './parking-ramp'
import { parkingRamps } from './parking-ramps'
import { type ParkingTier, parkingTiersOf } from './parking-tiers'

const box = (x0: number, y0: number, x1: number, y1: number): Ring => [
  [x0, y0],
  [x1, y0],
  [x1, y1],
  [x0, y1],
]

/**
 * Turns a point about the origin by an angle in radians.
 */
const turned = (angle: number, [x, y]: Point): Point => [
  x * Math.cos(angle) - y * Math.sin(angle),
  x * Math.sin(angle) + y * Math.cos(angle),
]

/** 12 m high up to x = 40, then a bank of 10 m, then 10 m high. */
const step = (x: number) => 12 - 2 * Math.min(1, Math.max(0, (x - 40) / 10))
const terraces = { sample: step }

const xs = (tier: ParkingTier | undefined) => tier!.points.map(([x]) => x)

test('finds the flat parts on both sides of a bank, the higher one first', () => {
  // The first corner is repeated at the end, so a closed ring is covered here; the other tests
  // pass open ones.
  const carPark = { outer: [...box(0, 0, 90, 40), [0, 0] as Point] }
  const [upper, lower, ...others] = parkingTiersOf(carPark, terraces)
  expect(others).toEqual([])
  expect([upper?.heightM, lower?.heightM]).toEqual([12, 10])
  // Each tier reaches its own edge of the car park and leaves the bank free.
  expect(Math.min(...xs(upper))).toBeCloseTo(0, 1)
  expect(Math.max(...xs(upper))).toBeGreaterThan(38)
  // The bank starts at x = 40, and at 43 the ground has already dropped by 0.6 m.
  expect(Math.max(...xs(upper))).toBeLessThan(43)
  expect(Math.min(...xs(lower))).toBeGreaterThan(47)
  expect(Math.min(...xs(lower))).toBeLessThan(52)
  expect(Math.max(...xs(lower))).toBeCloseTo(90, 1)

  expect(parkingTiersOf(carPark, { sample: () => 12 }), 'a level car park').toEqual([])
  expect(parkingTiersOf({ outer: box(0, 0, 20, 20) }, terraces), 'a small one').toEqual([])
})

test('draws banks straight that cross the car park at a slant', () => {
  // Turning the point back by 30 degrees measures x across the slanted bank: (40, 20) becomes
  // 44.6, which is on the bank.
  const ground = { sample: (x: number, y: number) => step(turned(-Math.PI / 6, [x, y])[0]) }
  const tiers = parkingTiersOf({ outer: box(-50, -10, 90, 100) }, ground)
  expect(tiers).toHaveLength(2)
  // Stairs along the bank would need many more corners.
  for (const { points } of tiers) expect(points.length).toBeLessThan(9)
})

test('keeps tiers out of the holes of a car park', () => {
  const tiers = parkingTiersOf({ outer: box(0, 0, 90, 40), holes: [box(60, 0, 90, 20)] }, terraces)
  expect(tiers.some(({ points }) => pointInRing([75, 10], points))).toBe(false)
  // The lower flat part is 40 by 40 m, and the hole takes 30 by 20 m of it. That leaves 1000 m²,
  // with some room for where the edge falls on the bank.
  expect(ringArea(tiers[1]!.points)).toBeLessThan(1100)
})

const upper = { points: box(0, 0, 40, 40) }
const lower = { points: box(50, 0, 90, 40) }

test('takes the ramp that the ground shows, or else lays one over the bank', () => {
  // A wall of 1.2 m with one even way down.
  const sloped = (x: number, y: number) => {
    // Between y = 15 and 25 the ground falls evenly over 13 m, a slope of about 9 percent;
    // elsewhere it drops at once at x = 45.
    const down = y > 15 && y < 25 ? Math.min(1, Math.max(0, (x - 38.5) / 13)) : Number(x > 45)
    return 12 - 1.2 * down
  }
  // The lower tier comes first in the list, so this shows that heights and not places decide which
  // one is upper.
  const [found] = parkingRamps([lower, upper], { sample: sloped }, null, [])
  expect(found).toMatchObject({ upper: 1, lower: 0, fromSurvey: true, widthM: 6 })
  expect(found!.a[0]).toBeLessThan(found!.b[0])
  expect(Math.abs((found!.a[1] + found!.b[1]) / 2 - 20)).toBeLessThan(4)

  // A cliff in the middle of the gap looks like no ramp.
  const cliff = { sample: (x: number) => (x < 45 ? 13 : 10) }
  const [laid, ...others] = parkingRamps([upper, lower], cliff, null, [])
  expect(others).toEqual([])
  expect(laid).toMatchObject({ upper: 0, lower: 1, fromSurvey: false })
  // A drop of 3 m at 12 percent needs 25 m, more than the gap of 10 m, so the ramp has to reach
  // into the tiers. The last digits leave room for rounding.
  expect(3 / (laid!.b[0] - laid!.a[0])).toBeLessThanOrEqual(0.1201)
})

test.each([
  { why: 'it would leave the car park', carPark: box(0, 0, 44, 40) },
  { why: 'a third tier lies between', tiers: [upper, lower, { points: box(43, -5, 47, 45) }] },
  {
    why: 'an aisle runs on at the same height',
    height: 10,
    aisle: [
      [20, 20],
      [70, 20],
    ] as Point[],
  },
])('lays no ramp when $why', ({ carPark, tiers = [upper, lower], height, aisle }) => {
  const ground = height ? { sample: () => height } : terraces
  const ramps = parkingRamps(tiers, ground, carPark, aisle ? [aisle] : [])
  // Only ramps between the first two tiers count, since the third tier may well get ramps of its
  // own.
  const joins = ramps.filter(ramp => ramp.upper < 2 && ramp.lower < 2)
  expect(joins).toEqual([])
})

test('reads a drawn ramp back, and tells touching ramps from overlapping ones', () => {
  const ramp = { a: [10, 5] as Point, b: [22, 14] as Point, widthM: 6 }
  const ring = rampRectangle(ramp)
  // The ring is read both open and closed. Its long sides measure 15 m and its short ones 6 m, so
  // the short ones are taken for the ends.
  for (const drawn of [ring, [...ring, ring[0]!]]) {
    const read = rampOfRectangle(drawn)!
    expect([...read.a, ...read.b].map(Math.round)).toEqual([10, 5, 22, 14])
    expect(read.widthM).toBeCloseTo(6, 1)
  }
  expect(rampOfRectangle([...ring, [0, 0]])).toBeUndefined()

  const level = (y: number) => ({ a: [0, y] as Point, b: [20, y] as Point, widthM: 6 })
  // At 6 m apart the ramps share an edge, and narrowing each by 0.2 m parts them. At 5 m they
  // still overlap by 0.8 m.
  expect(rampsOverlap(level(0), level(6))).toBe(false)
  expect(rampsOverlap(level(0), level(5))).toBe(true)
})
