/*
 * Checks how the canvas shapes become paint: outlines and path text, stroke widths, styles, hit
 * tests and the tables of surfaces. Shapes come from the shared fixture, and each test passes them
 * straight to the functions without a canvas, so results are plain text, numbers and lists. The
 * expected values depend on constants inside those functions, such as the sampling steps and the
 * least line width, so a change there shows up here.
 */
import { expect, test } from 'vitest'
import type { Line } from '../../../course/geometry/point'
import { shape, square } from '../shapes.fixture'
import { nearPolyline, nearRing } from './hit-tests'
import { lineHalfExtent } from './line-half-extent'
import {
  featurePathData,
  lineBandPolygon,
  riverBandPathData,
  sampledOutline,
} from './shape-outline'
import { featureStyle, lineStrokeLayers } from './shape-style'
import {
  drawingPaletteSurfaces,
  editorSurfaceColours,
  exactColourSurfaces,
  surfaceOfTracedColour,
  tracedColourSurfaces,
} from './surface-colours'
import { defaultRenderType, renderTypeAllowed } from './surface-kinds'
import { visibilityGroups, visibilityGroupsPresent } from './visibility-groups'

const line = (points: Line, more = {}) => shape('a', { renderType: 'line', points, ...more })

test('a Bezier outline is straight where it has no controls', () => {
  const mixed = shape('a', {
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: [[], [[15, 5]]],
  })
  expect(featurePathData(mixed)).toBe(
    'M 0.00 0.00 L 10.00 0.00 Q 15.00 5.00 10.00 10.00 L 0.00 10.00 Z',
  )
  // The start gives 1 point, the three straight edges 1 each and the curved edge 12. That makes
  // 16, less the repeated start, which is dropped from a closed ring.
  expect(sampledOutline(mixed)).toHaveLength(15)
})

test('a smooth line does not turn back to its start', () => {
  const bent = line(
    [
      [0, 0],
      [10, 0],
      [20, 10],
    ],
    { curveEnabled: true },
  )
  expect(sampledOutline(bent).at(-1)).toEqual([20, 10])
  expect(featurePathData(bent)).not.toContain('Z')
})

test('a river is as wide as its water, which counts when it is picked', () => {
  const river = line(
    [
      [0, 0],
      [40, 0],
    ],
    { surface: 'river', strokeWidth: 6 },
  )
  expect(riverBandPathData(river)).toMatch(/^M .* Z$/)
  expect(lineHalfExtent(river)).toBeCloseTo(3)
  // A fence of 1 counts as 2 wide, the least that lineStrokeWidth gives it, so half of it is 1.
  expect(
    lineHalfExtent(
      line(
        [
          [0, 0],
          [9, 0],
        ],
        { surface: 'fence', strokeWidth: 1 },
      ),
    ),
  ).toBe(1)
  // One side runs forwards and the other backwards, so the corners already go round the band.
  expect(
    lineBandPolygon(
      [
        [0, 0],
        [10, 0],
      ],
      4,
    ),
  ).toEqual([
    [0, 2],
    [10, 2],
    [10, -2],
    [0, -2],
  ])
})

test('styles tell hazards, boundaries that are not played and bridges', () => {
  const yellow = shape('a', { surface: 'hazard', hazardType: 'yellow' })
  expect(featureStyle(yellow, 1)).toMatchObject({ fill: null, stroke: '#ffff00' })
  const notPlayed = shape('a', { surface: 'out_of_bounds', notPlayed: 'why' })
  expect(featureStyle(notPlayed, 1)).toMatchObject({ dashed: true, strokeOpacity: 0.55 })
  // Being selected wins over not being played: the edge is white, full and without dashes.
  expect(featureStyle(notPlayed, 1, true)).toMatchObject({ stroke: '#ffffff', strokeOpacity: 1 })
  const bridge = line(square(3), { surface: 'bridge', strokeWidth: 4, color: 'd4b896' })
  expect(lineStrokeLayers(bridge, featureStyle(bridge, 1))).toEqual([
    { colour: '#4a3b26', width: 4 },
    { colour: '#d4b896', width: 2.4 },
  ])
})

test('a ring has one edge more than a line', () => {
  // The point lies on the edge that closes the square, which only the ring has.
  expect(nearPolyline([0, 5], square(10), 1)).toBe(false)
  expect(nearRing([0, 5], square(10), 1)).toBe(true)
  // A single point has no edge, so even a hit right on it does not count.
  expect(nearRing([0, 0], [[0, 0]], 1)).toBe(false)
})

test('the tables of surfaces are whole', () => {
  expect(editorSurfaceColours.size).toBe(68)
  expect(tracedColourSurfaces.size).toBe(75)
  expect(drawingPaletteSurfaces).toHaveLength(66)
  expect(exactColourSurfaces.size).toBe(55)
  // The same digits mean a lake in tracedColourSurfaces, so the two tables cannot stand in for
  // each other.
  expect(exactColourSurfaces.get('0000c0')).toBe('ocean')
  expect(surfaceOfTracedColour('#0088AA')).toBe('lake')
  expect(new Set(visibilityGroups.flatMap(({ surfaces }) => surfaces)).size).toBe(68)
  // The groups come in their own order, not in that of the surfaces passed in.
  expect(visibilityGroupsPresent(['parking_ramp', 'lake', 'green'])).toEqual([
    'golf',
    'water',
    'other',
  ])
})

test.each([
  ['houses', 'point', ['line', 'point']],
  ['trees', 'polygon', ['polygon', 'point']],
  ['hazard', 'polygon', ['polygon']],
  ['bridge', 'line', ['line']],
  ['river', 'line', ['polygon', 'line']],
] as const)('%s is drawn as a %s and may be %j', (surface, usual, allowed) => {
  expect(defaultRenderType(surface)).toBe(usual)
  const types = ['polygon', 'line', 'point'] as const
  // The result keeps the order of the types above, so the expected lists must follow it too.
  expect(types.filter(type => renderTypeAllowed(surface, type))).toEqual(allowed)
})
