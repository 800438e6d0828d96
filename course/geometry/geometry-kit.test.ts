import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { simplifyRingsSharingEdges } from '../layout/ground/simplify-rings-sharing-edges'
import {
  isSharedEdge,
  isSharedPoint,
  sharedEdgeControls,
  sharedEdgeIndex,
  simplifyAroundSharedPoints,
} from '../layout/shared-edges'
import { catmullRomControls, roundedCornerRing, sampleBezierPath } from './bezier'
import { fitBezierControls, fitSegmentControls } from './fit-bezier-controls'
import { isSliver } from './is-sliver'
import type { Point, Ring } from './point'
import { poleOfInaccessibility } from './pole-of-inaccessibility'
import { ringsOverlap } from './ring-overlap'

const rectangle = (x: number, y: number, width: number, height = width): Ring => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
]

describe('rings overlap', () => {
  const square = rectangle(0, 0, 10)
  test.each([
    { how: 'one inside the other', other: rectangle(4, 4, 2), overlap: true },
    // No corner of either lies in the other.
    { how: 'a cross', other: rectangle(-5, 4, 20, 2), overlap: true },
    { how: 'apart', other: rectangle(20, 20, 5), overlap: false },
    { how: 'a line', other: rectangle(4, 4, 2).slice(0, 2), overlap: false },
  ])('$how: $overlap', ({ other, overlap }) => {
    expect(ringsOverlap(square, other)).toBe(overlap)
    expect(ringsOverlap(other, square)).toBe(overlap)
  })
})

test('a sliver is narrower than two metres, however it lies', () => {
  const turned = (ring: Ring): Ring => ring.map(([x, y]) => [x * 0.6 - y * 0.8, x * 0.8 + y * 0.6])
  expect(isSliver(turned(rectangle(0, 0, 10, 1.9)))).toBe(true)
  expect(isSliver(turned(rectangle(0, 0, 10, 2.1)))).toBe(false)
  expect(
    isSliver([
      [0, 0],
      [5, 5],
      [9, 9],
    ]),
  ).toBe(true)
})

test('the pole lies in the widest part, and a hair-thin ring does not exhaust the memory', () => {
  expect(poleOfInaccessibility(rectangle(0, 0, 10))).toEqual([5, 5])
  // A pond with a long creek.
  const [x, y] = poleOfInaccessibility([
    [0, 0],
    [20, 0],
    [20, 9],
    [90, 9],
    [90, 11],
    [20, 11],
    [20, 20],
    [0, 20],
  ])
  expect(Math.hypot(x - 10, y - 10)).toBeLessThan(0.5)
  expect(poleOfInaccessibility(rectangle(0, 0, 500, 0.000001))[0]).toBeGreaterThan(0)
  // Aslant it falls into a hundred thousand cells, which once took minutes.
  const strip = poleOfInaccessibility([
    [0, 0],
    [5000, 5000],
    [5001, 5000],
    [1, 0],
  ])
  expect(strip[0] - strip[1]).toBeCloseTo(0.5, 0)
})

describe('curves', () => {
  test('corners are rounded by the radius, at most by four tenths of a side', () => {
    const { points, bezierControls } = roundedCornerRing(rectangle(0, 0, 10), 1.5)
    expect(points).toHaveLength(8)
    expect(points[0]![1]).toBeCloseTo(1.5)
    expect(points[1]![0]).toBeCloseTo(1.5)
    expect(bezierControls[0]![0]![1]).toBeCloseTo(1.5 - 0.8284, 4)
    expect(bezierControls[1]).toEqual([])
    expect(roundedCornerRing(rectangle(0, 0, 10), 10).points[1]![0]).toBeCloseTo(4)
    const repeated = roundedCornerRing([[0, 0], ...rectangle(0, 0, 10)], 1)
    expect(repeated.points.flat().every(Number.isFinite)).toBe(true)
  })

  test('a smooth ring passes through its points, an open line ends at its last', () => {
    const square = rectangle(0, 0, 10)
    const outline = sampleBezierPath(square, catmullRomControls(square, true), 4)
    expect(outline).toHaveLength(16)
    expect(outline.filter((_, index) => index % 4 === 0)).toEqual(square)
    // By symmetry the middle of a side bulges straight outward.
    expect(outline[2]![0]).toBeCloseTo(5)
    expect(outline[2]![1]).toBeLessThan(-0.5)
    expect(catmullRomControls(square, false)).toHaveLength(3)
    expect(catmullRomControls(square.slice(0, 2), true)).toEqual([[]])
  })

  test('handles shrink until the curve stays near what it stands for', () => {
    const wide: [Point, Point] = [
      [0, 20],
      [10, 20],
    ]
    const [c1, c2] = fitSegmentControls(
      [0, 0],
      wide,
      [10, 0],
      [
        [0, 0],
        [10, 0],
      ],
    )
    // A symmetric cubic rises to three quarters of its handles.
    expect(c1![1]).toBeGreaterThan(0.6)
    expect(c1![1]).toBeLessThanOrEqual(0.5 / 0.75 + 1e-9)
    expect(c2![1]).toBeCloseTo(c1![1])
    const gentle: [Point, Point] = [
      [3, 0.5],
      [7, 0.5],
    ]
    expect(
      fitSegmentControls(
        [0, 0],
        gentle,
        [10, 0],
        [
          [0, 0],
          [10, 0],
        ],
      ),
    ).toBe(gentle)
  })

  test('curves that cross become straight, locked ones stay', () => {
    // Two long sides one metre apart, each bulging over the other.
    const ring = rectangle(0, 0, 30, 1)
    const controls = [
      [
        [10, 2],
        [20, 2],
      ],
      [],
      [
        [20, -1],
        [10, -1],
      ],
      [],
    ] as [Point, Point][]
    const fitted = (isLocked?: (segment: number) => boolean) =>
      fitBezierControls(ring, controls, ring, isLocked, 5)
    expect(fitted()).toEqual([[], [], [], []])
    expect(fitted(segment => segment === 0)).toEqual([controls[0], [], [], []])
  })
})

describe('a border that two rings share', () => {
  //  ┌──────┬──────┐
  //  │ left ≀ right│   the border between them is a wavy line of 40 points
  //  └──────┴──────┘
  const border: Point[] = Array.from({ length: 40 }, (_, i) => [50 + 3 * Math.sin(i / 4), i * 2])
  const left: Ring = [...border, [0, 78], [0, 40], [0, 0]]
  const right: Ring = [...border.toReversed(), [100, 0], [100, 40.1], [100, 78]]
  const onBorder = (ring: Ring) => ring.filter(([x]) => x > 40 && x < 60)

  test('is simplified to the same points in both, wherever each ring starts', () => {
    fc.assert(
      fc.property(fc.nat(left.length - 1), fc.nat(right.length - 1), fc.boolean(), (i, j, turn) => {
        const a = [...left.slice(i), ...left.slice(0, i)]
        const b = [...right.slice(j), ...right.slice(0, j)]
        const [first, second] = simplifyRingsSharingEdges([a, turn ? b.reverse() : b], 0.5)
        const sorted = (ring: Ring) => onBorder(ring).sort((p, q) => p[1] - q[1])
        expect(sorted(first!)).toEqual(sorted(second!))
        expect(sorted(first!).length).toBeLessThan(20)
        expect(first!.length - sorted(first!).length).toBeLessThanOrEqual(3)
      }),
    )
  })

  test('stays the same for rings that are equal all the way round', () => {
    const [first, second] = simplifyRingsSharingEdges(
      [left, [...left.slice(9), ...left.slice(0, 9)].reverse()],
      0.5,
    )
    const keys = (ring: Ring) => ring.map(String).sort()
    expect(keys(first!)).toEqual(keys(second!))
    expect(first!.length).toBeLessThan(left.length)
  })

  test('has the same curve from either side', () => {
    const index = sharedEdgeIndex(sharedEdgeIndex(null, [left]), [right])
    const [a, b] = [border[10]!, border[11]!]
    expect(isSharedEdge(index, a, b) && isSharedEdge(index, b, a)).toBe(true)
    expect(isSharedEdge(index, a, border[12]!)).toBe(false)
    expect(isSharedPoint(index, [0, 0])).toBe(false)
    expect(sharedEdgeControls(index, a, b)).toEqual(sharedEdgeControls(index, b, a).reverse())
    expect(sharedEdgeControls(index, a, b)).toEqual(catmullRomControls(border, false)[10])
    const simplified = simplifyAroundSharedPoints(left, 0.5, index)
    expect(onBorder(simplified)).toEqual(border)
    expect(simplified).toHaveLength(border.length + 2)
  })
})
