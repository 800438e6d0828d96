/*
 * Checks the raster way of growing shapes, from its parts up to its results. Rings and lines are
 * drawn into a mask, the mask becomes a field of distances, and the field's contours become rings
 * again. Early tests use small grids that can be worked out by hand; later ones run the whole
 * chain and bound the areas, since contours on a grid only approximate a shape. The last test
 * covers ring identity, without a grid.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import { setOsmRingSource } from '../../sources/document/shape-provenance'
import { dropDuplicateRings, ringKey } from '../areas/ring-key'
import { nestContours, traceContours } from './contours'
import { distanceField } from './distance-field'
import { emptyMask, fillRingCells, fillRings, type RasterGrid, ringRasterGrid } from './raster-grid'
import { bufferLines, growRings, offsetRings, unionReaches } from './ring-buffers'

function square(x: number, y: number, side: number): Ring {
  return [
    [x, y],
    [x + side, y],
    [x + side, y + side],
    [x, y + side],
  ]
}

const grid = (w: number, h: number, cell = 1): RasterGrid => ({
  w,
  h,
  cell,
  originX: 0,
  originY: 0,
})
const field = (...rows: number[][]) => Float32Array.from(rows.flat())

test('the grid keeps to 2048 steps and to cells of at least a metre', () => {
  const long = ringRasterGrid([square(0, 0, 5000)], 50)
  // 5000 plus a margin of 50 on both sides makes 5100. In the small case below, the samples run
  // from 3 to 27, two cells beyond the margin at either end.
  expect(long.cell).toBeCloseTo(5100 / 2043)
  expect(Math.abs(long.w - 2048)).toBeLessThanOrEqual(1)
  expect(ringRasterGrid([square(10, 0, 10)], 5)).toMatchObject({ cell: 1, originX: 3, w: 25 })
})

test('distances are exact for any pattern of marks', () => {
  const pattern = fc.record({
    w: fc.integer({ min: 1, max: 12 }),
    h: fc.integer({ min: 1, max: 12 }),
    marks: fc.array(fc.nat(143), { minLength: 1, maxLength: 8 }),
  })
  fc.assert(
    fc.property(pattern, ({ w, h, marks }) => {
      const mask = new Uint8Array(w * h)
      const marked = marks.map(mark => mark % (w * h))
      for (const index of marked) mask[index] = 7
      const distances = distanceField(grid(w, h, 2.5), mask)
      return distances.every((distance, index) => {
        const nearest = marked.map(other =>
          Math.hypot((index % w) - (other % w), Math.floor(index / w) - Math.floor(other / w)),
        )
        return Math.abs(distance - 2.5 * Math.min(...nearest)) < 1e-4
      })
    }),
  )
  // Without a mark the distance is huge but finite, here 1e10 cells of 3 m. The precision of -5
  // allows an error of 50000, as 32-bit floats of this size are 2048 apart.
  expect(distanceField(grid(2, 2, 3), new Uint8Array(4))[3]).toBeCloseTo(3e10, -5)
})

test('a ring fills exactly the samples inside it, and a sliver at least its nodes', () => {
  const area = grid(20, 20)
  const bent: Ring = [
    [2.5, 2.5],
    [10.5, 2.5],
    [10.5, 10.5],
    [6.5, 4.5],
    [2.5, 10.5],
  ]
  const mask = emptyMask(area)
  fillRingCells(area, [bent, square(3.5, 3.5, 2)], mask, 3)
  const at = (x: number, y: number) => mask[y * 20 + x]
  // (6, 8) lies in the notch cut by the point at (6.5, 4.5), so it stays 0 although it is within
  // the ring's bounds.
  expect([at(3, 3), at(10, 3), at(3, 9), at(6, 8), at(2, 2), at(11, 3)]).toEqual([3, 3, 3, 0, 0, 0])

  const thin = emptyMask(area)
  fillRings(
    area,
    [
      [
        [4.1, 4.2],
        [12.2, 4.2],
        [-50, 4.3],
      ],
    ],
    thin,
  )
  // No row of samples lies between y 4.2 and 4.3, so just the nodes count: two land on (4, 4) and
  // (12, 4), and the third is off the grid.
  expect(thin.reduce((sum, value) => sum + value, 0)).toBe(2)
})

test('a saddle keeps its corners apart unless its middle is inside', () => {
  const saddle = (inside: number) =>
    field([1, 1, 1, 1], [1, inside, 1, 1], [1, 1, inside, 1], [1, 1, 1, 1])
  // The four middle values average 0.25, then 0, then -1. Just the last is inside, so just there
  // do the two corners join into one contour.
  expect(traceContours(grid(4, 4), saddle(-0.5))).toHaveLength(2)
  expect(traceContours(grid(4, 4), saddle(-1))).toHaveLength(2)
  expect(traceContours(grid(4, 4), saddle(-3))).toHaveLength(1)
})

test('contours know how deep they lie in each other', () => {
  const rings = [40, 30, 20, 10].map((side, order) => ({
    ring: square(-side, -side, 2 * side),
    order,
  }))
  const beside = { ring: square(100, 0, 5), order: 9 }
  const nested = nestContours([beside, ...rings.reverse()])
  expect(nested.map(({ depth }) => depth)).toEqual([0, 1, 2, 3, 0])
})

test('a grown square keeps its sides parallel and loses its corners', () => {
  const [grown, ...others] = offsetRings([square(0, 0, 10)], 5)
  expect(others).toEqual([])
  expect(grown!.depth).toBe(0)
  const xs = grown!.points.map(([x]) => x)
  expect(Math.min(...xs)).toBeCloseTo(-5, 0)
  expect(Math.max(...xs)).toBeCloseTo(15, 0)
  expect(ringArea(grown!.points)).toBeGreaterThan(350)
  // Sharp corners would give 20 × 20 = 400, round ones about 379.
  expect(ringArea(grown!.points)).toBeLessThan(392)
  expect(growRings([], 5)).toEqual([])
})

test('lines widen, and rings join what reaches them', () => {
  const [band] = bufferLines(
    [
      [
        [0, 0],
        [100, 0],
      ],
      [[5, 5]],
    ],
    10,
  )
  expect(ringArea(band!)).toBeGreaterThan(2150)
  expect(ringArea(band!)).toBeLessThan(2350)
  const base = [square(0, 0, 50)]
  // The gap is 30 m: a reach of 10 leaves it open and 40 closes it. The entry without rings is
  // ignored, so its reach of 500 does not widen the grid.
  expect(unionReaches(base, [{ rings: [square(80, 0, 50)], reachM: 10 }])).toHaveLength(2)
  expect(
    unionReaches(base, [
      { rings: [square(80, 0, 50)], reachM: 40 },
      { rings: [], reachM: 500 },
    ]),
  ).toHaveLength(1)
})

test('equal rings are told by their shape, and dropped only within one map element', () => {
  const ring = square(0, 0, 10)
  const turned: Ring = [ring[2]!, ring[1]!, ring[0]!, ring[3]!, ring[2]!]
  expect(ringKey(turned)).toBe(ringKey(ring))
  expect(ringKey(square(0, 0, 11))).not.toBe(ringKey(ring))
  expect(ringKey([...ring, [Number.NaN, 0]])).toBeUndefined()

  // Each call tags a fresh copy, so `ring` and `turned` themselves stay without a source. That is
  // why both survive below though their keys match, while the second island of relation/1 goes.
  const island = (points: Ring, lake: string) =>
    setOsmRingSource([...points] as Point[], {
      elementRef: lake,
      memberRef: 'way/7',
      memberRole: 'inner',
    })
  const rings = [
    island(ring, 'relation/1'),
    island(turned, 'relation/1'),
    island(ring, 'relation/2'),
    ring,
    turned,
  ]
  expect(dropDuplicateRings(rings)).toEqual([rings[0], rings[2], ring, turned])
})
