/*
 * Pins down where plantingPoints puts trees: the exact places for a given ring, the clearances
 * around obstacles, and the fallbacks that give a crowded or narrow area its one tree. The
 * expected results are worked out separately, by filtering an unobstructed planting or by simpler
 * geometry functions. The last tests use very large or misshapen rings to guard time and memory.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { insideTest } from '../../geometry/inside-test'
import { outlineDistance } from '../../geometry/outline-distance'
import type { Point, Ring } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { distanceToRing } from '../../geometry/pole-of-inaccessibility'
import { indexPlantingObstacles, noPlantingObstacles } from './planting-obstacles'
import { plantingPoints } from './planting-points'

const rectangle = (x: number, y: number, width: number, height: number): Ring => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
]
const wood = rectangle(0, 0, 100, 100)
const none = noPlantingObstacles
const distance = ([x, y]: Point, [x2, y2]: Point) => Math.hypot(x - x2, y - y2)

test('a wood is planted once and for all', () => {
  const points = plantingPoints(wood, 10, none)
  // Indexing the obstacles beforehand must not change the result.
  expect(points).toEqual(plantingPoints(wood, 10, indexPlantingObstacles(none)))
  expect(points.length).toBeGreaterThan(80)
  // Nodes from 0 to 100 in steps of 10 make 11 x 11 = 121; those jittered out of the wood are
  // lost.
  expect(points.length).toBeLessThanOrEqual(121)
  for (const [x, y] of points) {
    // Jitter is 0.45 of the step, here 4.5, and rounding to centimetres adds up to 0.005. As that
    // stays below half a step, the nearest multiple of 10 is the tree's own node.
    expect(Math.abs(x - Math.round(x / 10) * 10)).toBeLessThanOrEqual(4.51)
    expect(Math.abs(y - Math.round(y / 10) * 10)).toBeLessThanOrEqual(4.51)
    expect(pointInRing([x, y], wood)).toBe(true)
  }
  // The trees of every stored course stand where this generator puts them.
  expect(points.slice(0, 3)).toMatchInlineSnapshot(`
    [
      [
        28.23,
        1.29,
      ],
      [
        37.99,
        3.6,
      ],
      [
        58.73,
        3.17,
      ],
    ]
  `)
  // The seed comes from the centroid in whole centimetres, so moving the ring by one centimetre
  // already changes the draws.
  expect(plantingPoints(rectangle(0.01, 0, 100, 100), 10, none)).not.toEqual(points)
  expect(plantingPoints(wood, null, none)).toEqual(plantingPoints(wood, 7, none))
  const small = rectangle(0, 0, 5, 5)
  expect(plantingPoints(small, 0.2, none)).toEqual(plantingPoints(small, 0.5, none))
})

test('trees keep clear of what stands there, and the others stay in place', () => {
  const standing: Point = [80, 80]
  const obstacles = {
    houses: [rectangle(10, 10, 20, 20)],
    areas: [rectangle(60, 10, 20, 20)],
    water: [rectangle(10, 60, 20, 20)],
    lines: [
      {
        points: [
          [-50, 45],
          [150, 45],
        ] as Ring,
        halfWidthM: 3,
      },
    ],
    trees: [standing],
  }
  // Distance to a 20 m square given by its corner; it is 0 inside, so the interior counts as near.
  const nearBox = ([x, y]: Point, [left, top]: Point, clear: number) =>
    Math.hypot(Math.max(left - x, 0, x - left - 20), Math.max(top - y, 0, y - top - 20)) <= clear
  // Repeats the clearances of the planting code: 1.5 for houses, 1 for areas and water, 3 + 1 = 4
  // from the middle of the line, and 6 for trees by default.
  const isBlocked = (point: Point) =>
    nearBox(point, [10, 10], 1.5) ||
    nearBox(point, [60, 10], 1) ||
    nearBox(point, [10, 60], 1) ||
    Math.abs(point[1] - 45) <= 4 ||
    distance(point, standing) < 6
  const all = plantingPoints(wood, 3, none)
  // Filtering afterwards gives the same trees only because blocked nodes use up their random draws
  // too.
  const free = all.filter(point => !isBlocked(point))
  // Makes sure the obstacles really remove many trees, so that the next comparison means
  // something.
  expect(free.length).toBeLessThan(all.length - 100)
  expect(plantingPoints(wood, 3, obstacles)).toEqual(free)
})

test('an area too small for the grid gets one tree, unless one stands in it', () => {
  // At a step of 100 the grid has a single node, at the corner, so the tree comes from the
  // fallback, which tries the centroid first.
  const strip = rectangle(0, 0, 0.4, 30)
  const [tree, ...others] = plantingPoints(strip, 100, none)
  expect(others).toEqual([])
  expect(pointInRing(tree!, strip)).toBe(true)
  // Trees 6 m apart leave no place in the strip 6 m from all of them, so nothing is free and the
  // standing trees count as its planting.
  const standing: Point[] = [
    [0.2, 3],
    [0.2, 9],
    [0.2, 15],
    [0.2, 21],
    [0.2, 27],
  ]
  expect(plantingPoints(strip, 100, { ...none, trees: standing })).toEqual([])
  // Two points enclose no area, so even the fallback tree is left out.
  expect(plantingPoints(strip.slice(0, 2), 5, none)).toEqual([])
})

test('an area under a house still gets its tree', () => {
  const house = rectangle(-10, -10, 200, 200)
  const covered = plantingPoints(wood, 10, { ...none, houses: [house] })
  expect(covered).toEqual([[expect.closeTo(50, 0), expect.closeTo(50, 0)]])
  // All but a corridor that is open, though nowhere far enough from the house.
  const [tree] = plantingPoints(wood, 10, { ...none, houses: [rectangle(-10, -10, 108.4, 200)] })
  // The finer grid has a step of 2.5 and columns at 1.25, 3.75 and so on. Its last one, 98.75,
  // lies past the house's edge at 98.4.
  expect(tree![0]).toBeGreaterThan(98.4)
})

test('many points of a ring are told apart as single ones are', () => {
  // Whole numbers from a small range often produce repeated corners and points exactly on an edge.
  // Rings with fewer than three points occur as well.
  const point = fc.tuple(fc.integer({ min: -20, max: 40 }), fc.integer({ min: -20, max: 40 }))
  fc.assert(
    fc.property(fc.array(point, { maxLength: 9 }), fc.array(point), (ring, points) => {
      const isInside = insideTest(ring)
      expect(points.map(isInside)).toEqual(points.map(one => pointInRing(one, ring)))
    }),
  )
  fc.assert(
    fc.property(fc.array(point, { maxLength: 60 }), fc.array(point), (ring, points) => {
      const distanceTo = outlineDistance(ring)
      expect(points.map(distanceTo)).toEqual(points.map(one => distanceToRing(one, ring)))
    }),
  )
})

test('a ring with a node misplaced by far needs no more memory', () => {
  // The edge from the origin runs along y = x, so [1, 2] lies just inside and [3, 2] outside.
  const isInside = insideTest([
    [0, 0],
    [1e12, 1e12],
    [0, 9],
  ])
  expect([isInside([1, 2]), isInside([3, 2])]).toEqual([true, false])
})

test('a large wood among many obstacles is planted quickly', () => {
  const houses = Array.from({ length: 3000 }, (_, index) =>
    rectangle((index % 60) * 40, Math.floor(index / 60) * 40, 12, 9),
  )
  const edge = Array.from({ length: 1500 }, (_, index): Point => {
    const angle = (index / 1500) * 2 * Math.PI
    const radius = 1200 + 40 * Math.sin(angle * 50)
    return [1200 + radius * Math.cos(angle), 1200 + radius * Math.sin(angle)]
  })
  const start = performance.now()
  // A circle of radius 1200 at one tree per 49 square metres holds about 92,000, and the houses
  // take only a part of them.
  expect(plantingPoints(edge, 7, { ...none, houses }).length).toBeGreaterThan(50_000)
  expect(performance.now() - start).toBeLessThan(10_000)
})

test('a lake drawn with very many points does not hold up the woods around it', () => {
  const count = 100_000
  const lake = Array.from({ length: count }, (_, index): Point => {
    const angle = (index / count) * 2 * Math.PI
    return [2000 * Math.cos(angle), 2000 * Math.sin(angle)]
  })
  // Both woods are given the same lake array, so its outline can be reused.
  const plant = (wood: Ring) => plantingPoints(wood, 7, { ...none, water: [lake] })
  const shore = plant(rectangle(1950, -50, 100, 100))
  expect(shore.length).toBeGreaterThan(50)
  // The shore is at 2000 and water keeps 1 m clear; the missing 0.1 allows for rounding and for
  // the lake's straight edges.
  expect(shore.every(point => Math.hypot(...point) > 2000.9)).toBe(true)
  // No place of this one is free, and every one is tried.
  expect(plant(rectangle(-200, -200, 400, 400))).toEqual([[expect.closeTo(0), expect.closeTo(0)]])
})
