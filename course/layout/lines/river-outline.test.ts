/*
 * Checks how a river drawn as a line becomes a closed outline, and the helpers that this rests on.
 * Most outlines start from a short straight line with a stroke width of 2, so the expected half
 * width is 1 unless a test overrides it. Positions in the ring are worked out from its order: left
 * side, cap of 11 points, right side backwards, second cap. Other tests cover the choice and
 * blending of widths, resampling by the metre, values carried along with nodes, and the water
 * record behind a river.
 */
import { expect, test } from 'vitest'
import type { Line, Point } from '../../geometry/point'
import { resampleLine } from '../../geometry/resample-line'
import { markTracedRing, setRingWater } from '../../sources/document/shape-provenance'
import type { LayoutFeature } from '../layout-document'
import { halfWidths, type WidthSources } from './half-widths'
import { carryNodeValues } from './node-widths'
import { riverOutline, riverWaterOf } from './river-outline'

const river = (points: Line, more: Partial<LayoutFeature> = {}) => ({
  surface: 'river',
  renderType: 'line' as const,
  points,
  curveEnabled: false,
  strokeWidth: 2,
  ...more,
})

const straight: Line = [
  [0, 0],
  [10, 0],
]

test('outlines a straight stream with round ends', () => {
  const ring = riverOutline(river(straight))!
  // Ten metres resampled by the metre give 11 points per side, and each of the two round caps adds
  // 11.
  expect(ring).toHaveLength(2 * 11 + 2 * 11)
  for (const [x, y] of ring) {
    // This is the x distance past the nearer end, or 0 alongside the line, so the hypotenuse is
    // the distance to the line itself.
    const beyond = x - Math.min(10, Math.max(0, x))
    expect(Math.hypot(beyond, y), `${x},${y}`).toBeCloseTo(1)
  }
  const grown = riverOutline(river(straight), 0.5)!
  // The margin of 0.5 adds to the half width of 1 on every side, caps included.
  expect(Math.max(...grown.map(([x]) => x))).toBeCloseTo(11.5)
  expect(Math.min(...grown.map(([, y]) => y))).toBeCloseTo(-1.5)

  // Two nodes at one place have no length and so no outline.
  expect(
    riverOutline(
      river([
        [0, 0],
        [0, 0],
      ]),
    ),
  ).toBeUndefined()
  expect(riverOutline({ ...river(straight), renderType: 'polygon' })).toBeUndefined()
})

test('follows the drawn curve', () => {
  const bezierControls: Line[] = [
    [
      [0, 8],
      [10, 8],
    ],
  ]
  const curve = { curveEnabled: true, curveMode: 'bezier' as const, bezierControls }
  const ring = riverOutline(river(straight, curve))!
  // The curve peaks at y = 6, three quarters of its controls' height, and the half width adds 1. A
  // precision of 0 digits leaves room for the sampling.
  expect(Math.max(...ring.map(([, y]) => y))).toBeCloseTo(7, 0)
})

//  A stream 20 m wide that turns left by a right angle: without a limit its inner bank would
//  run back over itself.
test('holds in the inner side of a tight bend only', () => {
  const bend: Line = [
    [0, 0],
    [30, 0],
    [30, 30],
  ]
  const count = resampleLine(bend).length
  const ring = riverOutline(river(bend, { strokeWidth: 20 }))!
  const corner = (point: Point) => Math.hypot(point[0] - 30, point[1])
  // Point 30 of the left side is the corner. The limit there is 0.9 times the 2 m step over the
  // turn of a quarter circle, about 1.15 m instead of 10.
  expect(corner(ring[30]!)).toBeCloseTo((0.9 * 2) / (Math.PI / 2))
  // The right side runs backwards after the left side and one cap, so its corner sits at this
  // index; as the outer bank it keeps the full 10 m.
  expect(corner(ring[count + 11 + count - 1 - 30]!)).toBeCloseTo(10)
})

// Six feet are 1.8288 m, half of which is 0.9144. A half width of 0.3 is raised to 0.5, and 1e999
// parses as infinity, so the stroke width of 4 counts instead. A width tag without a waterway tag
// is ignored.
test.each<{ what: string; feature: WidthSources; half: number }>([
  { what: 'feet', feature: { osmTags: { waterway: 'stream', width: '6 ft' } }, half: 0.9144 },
  { what: 'a tiny width', feature: { osmTags: { waterway: 'stream', width: '0.6' } }, half: 0.5 },
  {
    what: 'a width without end',
    feature: { osmTags: { waterway: 'stream', width: '1e999' }, strokeWidth: 4 },
    half: 2,
  },
  { what: 'the width of a road', feature: { osmTags: { width: '9' } }, half: 1 },
  {
    what: 'measured widths',
    feature: {
      widthSamples: [
        [0, 1, 6],
        [10, 1, 6],
      ],
    },
    half: 3,
  },
  {
    what: 'a tag before measured widths',
    feature: {
      osmTags: { waterway: 'river', width: '8' },
      widthSamples: [[5, 0, 6]],
    },
    half: 4,
  },
  {
    what: "a player's width before all others",
    feature: {
      osmTags: { waterway: 'river', width: '8' },
      widthSetSamples: [[5, 0, 10]],
    },
    half: 5,
  },
])('takes $what', ({ feature, half }) => {
  for (const width of halfWidths(resampleLine(straight), feature)) expect(width).toBeCloseTo(half)
})

test('widths change softly and only near their samples', () => {
  const line = resampleLine([
    [0, 0],
    [100, 0],
  ])
  const widths = halfWidths(line, { strokeWidth: 2, widthSetSamples: [[50, 0, 10]] })
  // The sample of 10 m gives a half width of 5 at its own place, while both ends keep the 1 from
  // the stroke width.
  expect([widths[0], widths[50], widths[100]]).toEqual([1, 5, 1])
  const steps = widths.slice(1).map((width, index) => Math.abs(width - widths[index]!))
  // With less than 0.5 per metre, the rise from 1 to 5 has to spread over more than eight steps.
  expect(Math.max(...steps)).toBeLessThan(0.5)
})

test('a line keeps its end when it is walked metre by metre', () => {
  const ends = (length: number) =>
    resampleLine([
      [0, 0],
      [1.5, 0],
      [length, 0],
    ])
      .slice(-2)
      .map(([x]) => x)
  // The last whole metre gives way when the end follows 0.2 m later, but stays when 0.4 m remain.
  expect(ends(3.2)).toEqual([2, 3.2])
  expect(ends(3.4)).toEqual([3, 3.4])
})

test('widths set on nodes stay with them', () => {
  const nodes: Line = [
    [0, 0],
    [5, 0],
    [10, 0],
  ]
  const moved = nodes.map(([x, y]): Point => [x, y + 1])
  // With an equal number of nodes the values go by index, so moving nodes does not lose them; the
  // missing third value becomes null.
  expect(carryNodeValues(nodes, moved, [null, 4])).toEqual([null, 4, null])
  // With another number of nodes the values go by place, rounded to two decimals: 5.001 still
  // matches the node at 5.
  const shorter = carryNodeValues(
    nodes,
    [
      [5.001, 0],
      [10, 0],
    ],
    [3, 4, null],
  )
  expect(shorter).toEqual([4, null])
  // The node that stayed had no value and the one at 7 matches no old place, so nothing is left to
  // carry.
  expect(
    carryNodeValues(
      nodes,
      [
        [0, 0],
        [7, 0],
      ],
      [null, 4, 5],
    ),
  ).toBeUndefined()
})

test('finds the water that a river was drawn from', () => {
  const source = setRingWater([...straight], { key: 'brook' })
  // The record is reached through the ring that the feature was traced from; without that mark
  // there is none.
  expect(riverWaterOf(markTracedRing(river(straight), source, 'waterway'))).toEqual({
    key: 'brook',
  })
  expect(riverWaterOf(river(straight))).toBeUndefined()
})

test('a misplaced node far away makes no endless outline', () => {
  // The node is 5,000 km away, which at one point per metre would mean millions of points. Cut at
  // 10 km from the origin on each axis, the line keeps about 12.5 km, or some 25,000 outline
  // points.
  const outline = riverOutline(river([...straight, [4e6, 3e6]]))!
  expect(outline.length).toBeLessThan(100_000)
  expect(outline.flat().every(Number.isFinite)).toBe(true)
})
