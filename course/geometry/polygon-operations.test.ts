/*
 * Checks polygon set operations, the cutting of rings with holes and the splitting of rings that
 * touch themselves. The shapes are mostly axis-parallel squares, so expected areas and corners can
 * be worked out by hand.
 */
import { describe, expect, test } from 'vitest'
import { boxRing } from './canvas-geometry'
import { assignHolesToOuters, cutRingWithHoles, subtractRingsOrKeep } from './hole-cutting'
import type { Ring } from './point'
import {
  differencePolygons,
  intersectPolygons,
  subtractRingsFromFeatures,
  unionPolygons,
} from './polygon-operations'
import { ringArea } from './ring-area'
import { splitSelfTouchingRing } from './self-touching-ring'

const square = (x: number, y: number, size: number) =>
  boxRing({ minX: x, minY: y, maxX: x + size, maxY: y + size })

describe('polygon operations', () => {
  test('a union keeps given corners to the digit and starts at its smallest point', () => {
    const a = square(0.123456789, 0, 10)
    const [outline, ...others] = unionPolygons([[square(5, 5, 10)], [a]])
    expect(others).toEqual([])
    expect(outline).toHaveLength(1)
    // At 10000 steps per metre this x is rounded to 1235, which alone would come back as 0.1235.
    // The full digits show that the given corner was looked up.
    expect(outline![0]![0]).toEqual([0.123456789, 0])
    expect(outline![0]!.at(-1)).toEqual([0.123456789, 0])
    // This corner is made by the union, where the side y = 10 of one square crosses the side x = 5
    // of the other.
    expect(outline![0]).toContainEqual([5, 10])
    expect(unionPolygons([])).toEqual([])
  })

  test('holes and the islands in them survive, whichever way the rings run', () => {
    const given = [square(0, 0, 100), square(20, 20, 60)]
    const island = [square(40, 40, 20)]
    const result = unionPolygons([given, island])
    // Index 0 is the outer ring and keeps its direction, while the hole comes back reversed. The
    // island is a polygon of its own, sorted after the one that starts at [0, 0].
    expect(result).toEqual([given.map((ring, hole) => (hole ? ring.toReversed() : ring)), island])
    expect(unionPolygons([given.map(ring => ring.toReversed()), island])).toEqual(result)
  })

  test('a single polygon stands for a set of one', () => {
    expect(intersectPolygons([square(0, 0, 10)], [square(5, 5, 10)])).toEqual([[square(5, 5, 5)]])
    expect(differencePolygons([square(0, 0, 10)], [])).toEqual([[square(0, 0, 10)]])
  })

  test('cutting a feature gives copies of it, without crumbs', () => {
    const bar = { name: 'bar', points: boxRing({ minX: 0, minY: 0, maxX: 30, maxY: 1 }) }
    const cutters = [square(10, -5, 10), square(29.5, -5, 10)]
    const pieces = subtractRingsFromFeatures([bar], cutters)
    // The bar runs from 0 to 30 and loses 10 to 20 and 29.5 to 30, which leaves lengths of 10 and
    // 9.5 at a width of 1.
    expect(pieces.map(({ name, points }) => [name, ringArea(points)])).toEqual([
      ['bar', 10],
      ['bar', 9.5],
    ])
    // Only 0.5 square metres remain, less than the default smallest area of 1, so the feature
    // vanishes.
    expect(subtractRingsFromFeatures([bar], [square(0.5, -5, 50)])).toEqual([])
  })
})

describe('a ring with holes', () => {
  const outer = boxRing({ minX: 0, minY: 0, maxX: 100, maxY: 40 })
  const holes = [square(20, 10, 10), square(60, 15, 12)]

  test('becomes pieces that leave the holes free and meet on the cuts', () => {
    const pieces = cutRingWithHoles(outer, holes)
    const area = pieces.reduce((sum, piece) => sum + ringArea(piece), 0)
    expect(area).toBeCloseTo(4000 - 100 - 144)
    // The cuts run through the middles of the holes, which span 20 to 30 and 60 to 72.
    for (const cut of [25, 66]) {
      const ends = pieces.map(piece =>
        piece
          .filter(([x]) => x === cut)
          .map(([, y]) => y)
          .sort(),
      )
      // Exactly two pieces touch each cut, with corners at the same heights. The plain sort orders
      // numbers as text, which is enough for comparing two lists sorted alike.
      expect(ends.filter(ys => ys.length > 0)).toHaveLength(2)
      expect(ends.filter(ys => ys.length > 0)[0]).toEqual(ends.filter(ys => ys.length > 0)[1])
    }
  })

  test('is clipped to a box on the way, but comes back itself without holes', () => {
    const box = { minX: 0, minY: 0, maxX: 50, maxY: 40 }
    const pieces = subtractRingsOrKeep(outer, holes, box)
    // The box keeps 50 by 40 metres and the first hole; the second starts at x = 60, outside the
    // box, and takes nothing away.
    expect(pieces.reduce((sum, piece) => sum + ringArea(piece), 0)).toBeCloseTo(2000 - 100)
    // Without holes the very same ring object comes back, not clipped to the box either.
    expect(subtractRingsOrKeep(outer, [], box)[0]).toBe(outer)
  })

  test('is the smallest one around the hole', () => {
    const [wide, narrow] = [square(0, 0, 100), square(10, 10, 50)]
    const hole = square(20, 20, 5)
    // The first hole lies in both squares and goes to the smaller; the one at x = 200 lies in
    // neither and is left out.
    expect(assignHolesToOuters([wide, narrow], [hole, square(200, 0, 5)])).toEqual([[], [hole]])
  })
})

describe('a ring that runs in, round a hole and out again', () => {
  // The way in and the way out lie `gap` apart at the bottom.
  const ringAround = (gap: number, size: number): Ring => [
    [0, 0],
    [50 - gap, 0],
    [50 - gap, 40],
    [50 - size, 40],
    [50 - size, 40 + size],
    [50, 40 + size],
    [50, 40],
    [50, 0],
    [100, 0],
    [100, 100],
    [0, 100],
  ]

  test('gives the outline and the hole', () => {
    const { outer, holes } = splitSelfTouchingRing(ringAround(1.5, 20))
    expect(holes).toHaveLength(1)
    expect(ringArea(holes[0]!)).toBeGreaterThan(350)
    // The given ring measures 10000 - 400 for the hole - 60 for the way in = 9540, so more than
    // 9800 means that both were filled.
    expect(ringArea(outer)).toBeGreaterThan(9800)
  })

  test.each([
    ['a wide way in', ringAround(3, 20)],
    ['a tiny hole', ringAround(1.5, 5)],
  ])('stays whole with %s', (_, ring) => {
    expect(splitSelfTouchingRing(ring)).toEqual({ outer: ring, holes: [] })
  })
})
