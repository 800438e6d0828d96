// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { layoutSvgLayers, writeLayoutSvg } from '../../../course/live/layout-svg'
import { layer, shape, square } from '../shapes.fixture'
import { layoutSvgProfileElement } from './export-profile'
import { gimpPalette } from './gimp-palette'
import { importSvgShapes, isValidSvgText, matchSurfaceColour } from './import-svg-shapes'
import { sanitiseImportedShape } from './sanitise-imported-shape'
import { normaliseSvgColour } from './svg-colour'
import { parseImportPathData } from './svg-path'
import { parseSvgTransform, transformed } from './svg-transform'

// Each case lists the controls by segment, so a closed outline has as many entries as points and
// an open one has one fewer. A line back to the start is not kept as a fourth point. In the `T`
// case the control (5, 5) mirrored about (10, 0) gives (15, -5), and an `S` after a line takes the
// current point as its first control.
test.each([
  {
    d: 'M0 0 L10 0 L10 10 Z M20 20 l10 0',
    points: [
      [
        [0, 0],
        [10, 0],
        [10, 10],
      ],
      [
        [20, 20],
        [30, 20],
      ],
    ],
    controls: [[[], [], []], [[]]],
  },
  {
    d: 'M0 0 L10 0 L10 10 L0 0 Z',
    points: [
      [
        [0, 0],
        [10, 0],
        [10, 10],
      ],
    ],
    controls: [[[], [], []]],
  },
  {
    d: 'M0 0 Q5 5 10 0 T20 0',
    points: [
      [
        [0, 0],
        [10, 0],
        [20, 0],
      ],
    ],
    controls: [[[[5, 5]], [[15, -5]]]],
  },
  {
    d: 'M0 0 L10 0 S20 10 30 0 45-5 50 0',
    points: [
      [
        [0, 0],
        [10, 0],
        [30, 0],
        [50, 0],
      ],
    ],
    controls: [
      [
        [],
        [
          [10, 0],
          [20, 10],
        ],
        [
          [40, -10],
          [45, -5],
        ],
      ],
    ],
  },
  // The flags of an arc may stand together; without a radius it is straight.
  {
    d: 'M0 0 a0 10 0 0150 0',
    points: [
      [
        [0, 0],
        [50, 0],
      ],
    ],
    controls: [[[]]],
  },
])('the path $d', ({ d, points, controls }) => {
  const outlines = parseImportPathData(d)
  expect(outlines.map(outline => outline.points)).toEqual(points)
  expect(outlines.map(outline => outline.bezierControls)).toEqual(controls)
})

test('a half circle has two pieces through its top, also with a radius too small', () => {
  // The ends are 20 apart, so a radius of 1 cannot reach and is scaled up by 10. Both radii must
  // therefore give the same arc.
  for (const radius of [10, 1]) {
    const [arc] = parseImportPathData(`M0 0 A${radius} ${radius} 0 0 1 20 0`)
    // Adding 0 turns a rounded -0 into 0, which `toEqual` would otherwise tell apart.
    expect(arc!.points.map(point => point.map(value => Math.round(value) + 0))).toEqual([
      [0, 0],
      [10, -10],
      [20, 0],
    ])
    // An arc is stored as cubic controls, yet it is flagged as an arc and not as a drawn curve.
    expect(arc).toMatchObject({ hasArcCurves: true, hasBezierCurves: false })
  }
})

test('the transform listed last is applied first', () => {
  // The point (1, 1) is doubled to (2, 2) and then moved to (12, 2). In the other order it would
  // end at (22, 2). The unknown function has to leave the matrix as it is.
  const matrix = parseSvgTransform('translate(10,0) scale(2) nonsense(3)')
  expect(transformed(matrix, [1, 1])).toEqual([12, 2])
  // The quarter turn about (5, 5) takes (5, 0) to (10, 5), up to the rounding of the cosine.
  expect(transformed(parseSvgTransform('rotate(90 5 5)'), [5, 0])[0]).toBeCloseTo(10)
})

test.each([
  ['white', 'out_of_bounds'],
  ['#000000', 'deep_rough'],
  ['#0088aa', 'lake'],
  ['#ff0', 'custom3'],
  ['#808080', 'rocks'],
  ['rgb(255, 0, 0)', undefined],
])('%s stands for %s', (colour, surface) => {
  // The colour is normalised before it is matched, so `#ff0` is looked up as `#ffff00`. The last
  // case is understood as `#ff0000` but belongs to no surface, which gives undefined.
  expect(matchSurfaceColour(normaliseSvgColour(colour))?.surface).toBe(surface)
})

const svg = (content: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`

test('a drawing comes to lie in the middle of the canvas, at its stated size', () => {
  const text = svg(
    '<rect width="200" height="100" fill="#8fffb0"/>',
    'width="100mm" height="50mm" viewBox="0 0 200 100"',
  )
  // The view box of 200 by 100 is drawn at 100 by 50 millimetres, so each unit is halved. On a
  // canvas of 1000 that leaves 450 on the left and right and 475 above and below.
  expect(importSvgShapes(text, 1000).features[0]!.points).toEqual([
    [450, 475],
    [550, 475],
    [550, 525],
    [450, 525],
  ])
  // A given scale replaces both the stated size and the centring: the corner (200, 100) just
  // doubles to (400, 200).
  expect(importSvgShapes(text, 1000, { scale: 2 }).features[0]!.points[2]).toEqual([400, 200])
})

test('layers of the drawing stay layers, and its names tell surfaces', () => {
  const path = (id: string, more = '') => `<path id="${id}" d="M0 0 L9 0 L9 9 Z" ${more}/>`
  const { features, layers } = importSvgShapes(
    svg(`
      <g inkscape:groupmode="layer" inkscape:label="Greens" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape">
        <g id="inner">${path('green_12')}</g>
      </g>
      ${path('Fence_2', 'data-surface="chainlink" fill="none" stroke="#123456"')}
      ${path('x', 'data-surface="creek"')}`),
    100,
  )
  // The plain group `inner` does not become a layer of its own, and the two paths outside any
  // group share the layer `Imported`.
  expect(layers.map(({ name }) => name)).toEqual(['Greens', 'Imported'])
  // The first surface comes from the id, the other two from `data-surface`. No fill together with
  // a stroke makes the fence a line.
  expect(features.map(({ surface, renderType }) => [surface, renderType])).toEqual([
    ['green', 'polygon'],
    ['fence', 'line'],
    ['river', 'polygon'],
  ])
})

test('text that is no drawing is refused', () => {
  expect(isValidSvgText('<svg')).toBe(false)
  expect(importSvgShapes(svg('<text>a</text>'), 100).warnings).toEqual(['No shapes found in SVG'])
  // One move and 15,000 pairs of lines make the 30,001 points that the message counts.
  const scribble = `<path id="way" d="M0 0${' L1 1 L0 0'.repeat(15_000)}" />`
  expect(() => importSvgShapes(svg(scribble), 100)).toThrow('"way" has 30,001 points')
})

test('a shore of more points than can be edited keeps its shape with fewer', () => {
  // The angles run from 0 to 5.9999 radians, and the one curve closes the gap that is left before
  // the full turn.
  const around = Array.from({ length: 60_000 }, (_, index) => index / 10_000)
  const at = (angle: number) => `${500 + 400 * Math.cos(angle)} ${500 + 300 * Math.sin(angle)}`
  const shore = `<path id="ocean_1" d="M${around.map(at).join('L')} C890 440 900 470 900 500 Z" />`
  const [sea] = importSvgShapes(svg(shore), 1000).features
  const { points, bezierControls } = sea!
  expect(points.length).toBeGreaterThan(5000)
  expect(points.length).toBeLessThanOrEqual(20_000)
  expect(bezierControls).toHaveLength(points.length)
  // Thinning may drop points on the straight segments, but the single real curve has to survive
  // it.
  expect(bezierControls!.filter(entry => entry.length > 0)).toHaveLength(1)
  // This is the distance from the ellipse as a share of its radius. The limit of 0.001 allows
  // about 0.4 units at the sides and 0.3 at the top and bottom.
  const offShore = points.map(([x, y]) => Math.hypot((x - 500) / 400, (y - 500) / 300) - 1)
  expect(Math.max(...offShore.map(Math.abs))).toBeLessThan(0.001)
})

test('a curve over an unreadable point keeps its ends', () => {
  const control = (at: number): [[number, number], [number, number]] => [
    [at, 1],
    [at, 2],
  ]
  const counts = { removedPoints: 0, straightenedSegments: 0, clearedFields: 0 }
  const cleaned = sanitiseImportedShape(
    shape('a', {
      points: [
        [0, 0],
        [1, 0],
        [Number.NaN, 0],
        [3, 0],
        [4, 0],
      ],
      bezierControls: [0, 1, 2, 3, 4].map(control),
      opacity: Number.NaN,
    }),
    counts,
  )
  expect(cleaned.points).toHaveLength(4)
  // The joined segment leaves point 1 with its own first control and reaches point 3 with the
  // second control of the segment that led there, so it is [[1, 1], [2, 2]].
  expect(cleaned.bezierControls![1]).toEqual([control(1)[0], control(2)[1]])
  // Joining two curves does not count as a straightened segment; the cleared field is the opacity.
  expect(counts).toEqual({ removedPoints: 1, straightenedSegments: 0, clearedFields: 1 })
})

test('a course comes back out of its own drawing', () => {
  const curve = square(100, [450, 450]).map((): [number, number][] => [
    [440, 460],
    [445, 470],
  ])
  // Each shape carries something that plain SVG cannot say by itself or could garble: curve
  // controls, tags with quotes and angle brackets, hidden stakes and a road type.
  const course: LayoutFeature[] = [
    shape('Fairway_1', {
      points: square(100, [450, 450]),
      curveEnabled: true,
      curveMode: 'bezier',
      bezierControls: curve,
      osmTags: { name: 'A "b" <c>' },
    }),
    shape('OutOfBounds_2', { surface: 'out_of_bounds', color: '#ffffff', showStakes: false }),
    shape('Road_3', { surface: 'road', roadType: 'track', renderType: 'line', strokeWidth: 3 }),
  ]
  // The corners keep the drawing in its place.
  const corners = shape('Rough_9', { surface: 'rough', color: '#115714', points: square(1000) })
  const all = [...course, corners]
  const layers = layoutSvgLayers([layer('golf', ...all.map(({ id }) => id))], all)
  const { features } = importSvgShapes(writeLayoutSvg(layers, 1000), 1000)
  expect(features).toMatchObject([
    {
      surface: 'fairway',
      points: course[0]!.points,
      bezierControls: curve,
      osmTags: course[0]!.osmTags,
    },
    { surface: 'out_of_bounds', renderType: 'polygon', showStakes: false },
    { surface: 'road', roadType: 'track', renderType: 'line', strokeWidth: 3 },
    { surface: 'rough' },
  ])
})

test('other programs get what shapes look like, and the palette', () => {
  const footprint = shape('Foot', { surface: 'house_footprint', digProfile: undefined })
  expect(layoutSvgProfileElement(footprint, new Map())).toContain('<path id="Foot" fill="#00c423"')
  const rows = gimpPalette().split('\n')
  // The decimals are the hexadecimal pairs of the same colour: C4 is 196 and 23 is 35.
  expect(rows).toContain('  0 196  35 #00C423   #fairway')
  expect(rows).toHaveLength(3 + 66 + 1)
})
