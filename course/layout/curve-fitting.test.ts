/*
 * Checks that fitted curves stay close to their source, agree between neighbours and respect
 * curves that were saved. Rings are built by hand or from sines and circles, fitted, and then
 * compared by their nodes and controls or by points sampled along the curve. The limits follow
 * from the simplification tolerance of 0.5 in the fitting code, so a change there moves what these
 * tests may expect.
 */
import { describe, expect, test } from 'vitest'
import { sampleBezierPath } from '../geometry/bezier'
import { distanceToPolyline } from '../geometry/fit-bezier-controls'
import type { Line, Point, Ring } from '../geometry/point'
import { setRingCurve } from '../sources/document/shape-provenance'
import {
  courseSharedEdges,
  fitLineCurve,
  fitOffsetBand,
  fitPolygonCurve,
  fitTeeCurve,
} from './curve-fitting'

/**
 * An open ring. With 60 nodes on a radius of 30 they lie about 3.1 apart, dense enough to be
 * thinned out.
 */
const circle = (x: number, y: number, radius: number, count = 60): Ring =>
  Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
const closed = (ring: Ring): Ring => [...ring, ring[0]!]

describe('a polygon', () => {
  test('is thinned out and still follows its ring', () => {
    const ring = closed(circle(50, 50, 30))
    const fit = fitPolygonCurve(ring)
    expect(fit.points.length).toBeLessThan(30)
    const outline = sampleBezierPath(fit.points, fit.bezierControls!, 16)
    // Half a metre for the simplification and half for the curve.
    expect(Math.max(...outline.map(point => distanceToPolyline(point, ring)))).toBeLessThan(1)
  })

  test('keeps the curve that was saved for it, but not one for other nodes', () => {
    // One entry per segment of the four-node square: the first bends outward to y = -9, the empty
    // ones have no controls.
    const bezierControls: Line[] = [
      [
        [1, -9],
        [9, -9],
      ],
      [],
      [],
      [],
    ]
    const square = (): Ring => [
      [0, 0],
      [10, 0],
      [10, 10],
      [0, 10],
      [0, 0],
    ]
    const curve = { curveEnabled: true, curveMode: 'bezier', bezierControls }
    const bounds = { minX: 0, minY: 0, maxX: 10, maxY: 10 }
    const ring = setRingCurve(square(), { ...curve, nodeTypes: ['cusp', 'cusp', 'cusp', 'cusp'] })
    // A saved curve is returned before the bounds are applied, so its controls at y = -9 survive a
    // box that starts at 0.
    expect(fitPolygonCurve(ring, bounds)).toMatchObject({ ...curve, points: square().slice(0, 4) })
    expect(fitTeeCurve(ring, bounds)).toMatchObject(curve)
    // Three entries for four segments do not match, so the ring is fitted afresh. Four nodes are
    // too few for smoothing, and the result is straight.
    const stale = setRingCurve(square(), { ...curve, bezierControls: bezierControls.slice(1) })
    expect(fitPolygonCurve(stale)).toEqual({ points: square().slice(0, 4), curveEnabled: false })
  })

  test('stays inside the bounds', () => {
    const bounds = { minX: 20, minY: 20, maxX: 80, maxY: 80 }
    // The circle touches the box on all four sides, so a control that overshoots would land
    // outside if it were not clamped.
    for (const [x, y] of fitPolygonCurve(circle(50, 50, 30), bounds).bezierControls!.flat()) {
      expect(Math.min(x, y)).toBeGreaterThanOrEqual(20 - 1e-9)
      expect(Math.max(x, y)).toBeLessThanOrEqual(80 + 1e-9)
    }
  })
})

test('neighbours have the same curve along their border', () => {
  const border: Point[] = Array.from({ length: 12 }, (_, i) => [50 + 4 * Math.sin(i), i * 5])
  const green: Ring = [...border, [0, 55], [-5, 30], [0, 0]]
  // As it was drawn beside the green, and read from the server since.
  const read = border.map(([x, y]): Point => [x + 1e-9, y])
  // Runs along the border in the opposite direction to the green, as two areas on either side of
  // an edge do.
  const fairway: Ring = [...read.toReversed(), [100, 0], [105, 30], [100, 55]]
  const sharedEdges = courseSharedEdges({ osmGolf: { greens: [green], fairways: [fairway] } })
  // Keys each segment by the exact text of its two ends. A lookup therefore succeeds only if the
  // border nodes came through the fit unmoved and none was thinned out.
  const segments = (ring: Ring) => {
    const { points, bezierControls } = fitPolygonCurve(ring, null, { sharedEdges })
    return new Map(
      points.map((a, index) => {
        const b = points[(index + 1) % points.length]!
        return [`${a} ${b}`, bezierControls![index]!] as const
      }),
    )
  }
  const ofGreen = segments(green)
  const ofFairway = segments(fairway)
  for (const index of border.slice(0, -1).keys()) {
    const own = ofGreen.get(`${border[index]} ${border[index + 1]}`)!
    // The fairway passes this edge from its far end, so both the key and the order of the controls
    // are turned round. The key uses the `read` points, whose text differs by the 1e-9.
    const across = ofFairway.get(`${read[index + 1]} ${read[index]}`)!.toReversed()
    // Two controls mean a real curve; two straight edges would match without proving anything.
    expect(own).toHaveLength(2)
    for (const [end, [x, y]] of own.entries()) {
      expect(across[end]![0]).toBeCloseTo(x, 6)
      expect(across[end]![1]).toBeCloseTo(y, 6)
    }
  }

  // A ring without neighbours is thinned out as a whole.
  const wave: Ring = [
    [0, 0],
    [5, 0.1],
    [10, 0],
    [10, 10],
    [0, 10],
  ]
  // The second node is 0.1 off the line between its neighbours, below the tolerance of 0.5, so
  // five nodes become four.
  expect(fitPolygonCurve(wave).points).toHaveLength(4)
})

test('a band round a green follows it at its distance', () => {
  const green = fitPolygonCurve(circle(50, 50, 12))
  const band = fitOffsetBand(green, 0.66)!
  // The band is meant to lie near 12 + 0.66 = 12.66; the limits leave room for the thinned-out
  // nodes and the curve between them.
  for (const [x, y] of sampleBezierPath(band.points, band.bezierControls!)) {
    expect(Math.hypot(x - 50, y - 50)).toBeGreaterThan(12)
    expect(Math.hypot(x - 50, y - 50)).toBeLessThan(13.5)
  }
  // Two points enclose no area, so there is no grown ring with a node for each of them.
  expect(
    fitOffsetBand(
      {
        points: [
          [0, 0],
          [1, 0],
        ],
        curveEnabled: false,
      },
      1,
    ),
  ).toBeUndefined()
})

test('a line is curved from three nodes on, repeats not counted', () => {
  expect(
    fitLineCurve([
      [0, 0],
      [0, 0],
      [9, 0],
    ]),
  ).toEqual({
    points: [
      [0, 0],
      [9, 0],
    ],
    curveEnabled: false,
  })
  const bent = fitLineCurve([
    [0, 0],
    [9, 0],
    [9, 9],
  ])
  expect(bent).toMatchObject({ curveEnabled: true, curveMode: 'bezier' })
  // An open line of three nodes has two segments; a closed ring would have three.
  expect(bent.bezierControls).toHaveLength(2)
})
