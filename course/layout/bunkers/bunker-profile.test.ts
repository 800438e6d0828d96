/*
 * Follows a bunker from its settings and surroundings to the shape of its cut. Fixed inputs go
 * through the dig profile, the variation by key, the face bearing and the depth settings. The
 * expected numbers depend on the style catalog as well as on the clamps, reaches and rounding in
 * the functions, so a changed style can fail a test here.
 */
import { expect, test } from 'vitest'
import type { Point } from '../../geometry/point'
import { bunkerFaceBearing } from './bunker-face-bearing'
import { bunkerDigProfile, bunkerExtraDepthFromDepth, resolveBunkerProfile } from './bunker-profile'
import { bunkerKeyOf, bunkerVariationOf } from './bunker-variation'

const square = (x: number, y: number, side = 10): Point[] => [
  [x - side / 2, y - side / 2],
  [x + side / 2, y - side / 2],
  [x + side / 2, y + side / 2],
  [x - side / 2, y + side / 2],
]
const bunker = square(0, 0)

test('the style, the lip and the depth shape the cut', () => {
  expect(bunkerDigProfile('parkland', 12)).toMatchObject({
    lipDropCm: 12,
    bankDepthCm: 20,
    floorDepthCm: 20,
    lipWidthCm: 15,
    bankWidthCm: 160,
    belowRim: 1,
    extraDepthCm: 0,
    faceDeepen: 0,
    faceBearingDeg: 0,
  })
  // A wall of sods is the whole depth, whatever is asked for.
  expect(bunkerDigProfile('links', 200, undefined, undefined, 9)).toMatchObject({
    lipDropCm: 150,
    floorDepthCm: 150,
    revetLayerCm: 10,
    extraDepthCm: 200,
  })
  // 170 + 20 = 190, which wraps round to -170.
  const turned = { ...bunkerVariationOf('way/1'), bearingOffsetDeg: 20 }
  expect(bunkerDigProfile('desert', 3, 170, turned).faceBearingDeg).toBe(-170)
})

test('a bunker keeps its variation through every release', () => {
  expect(bunkerVariationOf('way/1234')).toEqual({
    lipScale: expect.closeTo(0.8374185382854193, 12),
    depthScale: expect.closeTo(1.1498014772776515, 12),
    faceScale: expect.closeTo(0.6336568608880043, 12),
    bearingOffsetDeg: expect.closeTo(0.5311675602570176, 9),
    ownBearingDeg: expect.closeTo(-79.25500798970461, 9),
  })
  // The ring repeats its first corner at the end. Counted twice, that corner would pull the mean
  // away and change the key.
  expect(bunkerKeyOf(null, [...square(12.34, -45.58), square(12.34, -45.58)[0]!])).toBe(
    '12.3,-45.6',
  )
  const surroundings = { greens: [], holeLines: [] }
  const settings = { style: 'parkland', lipCm: 12 } as const
  const own = resolveBunkerProfile(settings, true, bunker, 'way/1234', surroundings)
  const varied = resolveBunkerProfile(settings, false, bunker, 'way/1234', surroundings)
  expect(own.lipDropCm).toBe(12)
  // This key scales the lip by about 0.84, so 12 cm becomes about 10.
  expect(varied.lipDropCm).not.toBe(12)
  expect(own.faceBearingDeg).toBeCloseTo(bunkerVariationOf('way/1234').ownBearingDeg, 0)
})

// Distance is taken to the green's edge: 30 is within the reach of 35, 40 is not. The hole line
// then counts up to 60, so 61 finds nothing.
test.each([
  { where: 'by a green', green: square(0, 35), line: 50, bearing: 90 },
  { where: 'with its green out of reach', green: square(0, 45), line: 50, bearing: 180 },
  { where: 'far from everything', green: square(0, 45), line: 61, bearing: undefined },
])('a bunker $where faces $bearing', ({ green, line, bearing }) => {
  const hole: Point[] = [
    [100, line],
    [-100, line],
  ]
  expect(bunkerFaceBearing(bunker, [green], [hole])).toBe(bearing)
})

test('a bunker outside a dogleg faces along the part before the corner', () => {
  // The corner is the nearest point of both segments, so they tie and the first one wins:
  // atan2(-13.2, 106.7) is -7.05 degrees.
  const hole: Point[] = [
    [-65.3, 2152.7],
    [41.4, 2139.5],
    [-102.7, 2134.9],
  ]
  expect(bunkerFaceBearing(square(61.4, 2140.5), [], [hole])).toBeCloseTo(-7.05, 2)
})

// Plain objects inherit the name `constructor`, so it must not pass for a style; it gets the
// default style's 0.4.
test.each([
  [{ bunkerDepthMode: 'shift', bunkerFloorShiftM: 0.33 }, 0.35],
  [{ bunkerDepthMode: 'shift', bunkerDepthM: 1 }, undefined],
  [{ bunkerDepthM: 0.6 }, 0.4],
  [{ bunkerDepthM: 0.1 }, -0.05],
  [{ bunkerDepthM: 0.6, bunkerStyle: 'links' }, undefined],
  [{ bunkerDepthM: 0.6, bunkerStyle: 'constructor' }, 0.4],
  [{}, undefined],
])('the depth settings %o move the floor by %s', (look, extraM) => {
  expect(bunkerExtraDepthFromDepth(look)).toBe(extraM)
})
