/*
 * Checks the data behind the course map without rendering anything: hole routes, golf shapes taken
 * from map features, and boxes that cross the 180° meridian. The route cases use a plane where one
 * degree counts as one metre, so expected points can be read off the sketch below. The shape test
 * sends one list through conversion, bounds, green outlines and layout features in turn, so its
 * later checks depend on the paint order found by its first.
 */
import { expect, test } from 'vitest'
import { boxUnion, canvasPlanFor } from '../../course/catalogs/canvas-plan'
import { surfacePalette } from '../../course/catalogs/surfaces/surface-palette'
import { geometryBounds } from '../../course/geometry/geometry-bounds'
import type { Point, Ring } from '../../course/geometry/point'
import { localMetreProjection } from '../../course/layout/holes/hole-measures'
import type { HoleElement } from '../../server/types/directory-course'
import { greenOutlines, holeRoute } from './hole-routes'
import { type MapFeature, mappedFeatures, mappedGolfShapes, shapesBounds } from './mapped-shapes'

/**
 * Turns latitude over so that y grows southwards. `at` turns it over as well, so an element made
 * at (x, y) comes back from here as [x, y].
 */
const toMetres = ({ lon, lat }: { lon: number; lat: number }): Point => [lon, -lat]
const at = (kind: HoleElement['kind'], x: number, y: number): HoleElement => ({
  key: `${kind}${x}`,
  kind,
  lon: x,
  lat: -y,
})

//  back tee ── front tee ────── aim ────── (front) green
//     0           20            200         300…320
const green: Ring = [
  [300, 0],
  [310, -10],
  [320, 0],
  [310, 10],
]
/**
 * The front tee comes first on purpose: a route that starts at 0 shows the back tee was picked by
 * its distance (312 from the pin against 292), not by its place in the list.
 */
const tees = [at('teeBox', 20, 0), at('teeBox', 0, 0)]
/**
 * The pin stands inside the green, 12 past its front edge, so an end at 300 and one at 312 tell
 * the two endings apart.
 */
const [aim, pin] = [at('aimPoint', 200, 0), at('pin', 312, 0)]

// In the last two cases at most one point is left, and one point makes no line, hence null.
test.each([
  [
    'goes by the aim point to the front of the green',
    4,
    [...tees, aim, pin],
    [green],
    [
      [0, 0],
      [200, 0],
      [300, 0],
    ],
  ],
  [
    'of a par 3 goes straight',
    3,
    [...tees, aim, pin],
    [green],
    [
      [0, 0],
      [300, 0],
    ],
  ],
  [
    'ends at the pin where no green is known',
    3,
    [...tees, pin],
    [],
    [
      [0, 0],
      [312, 0],
    ],
  ],
  [
    'ends at the aim point without a pin',
    5,
    [...tees, aim],
    [green],
    [
      [0, 0],
      [200, 0],
    ],
  ],
  ['needs a tee', 4, [aim, pin], [green], null],
  ['needs somewhere to go', 4, tees, [green], null],
] as const)('a route %s', (_, par, elements, greens, route) => {
  expect(holeRoute({ holeNumber: 1, par, elements: [...elements] }, greens, toMetres)).toEqual(
    route,
  )
})

const feature = (golf: string, geometry: object, kind = 'feature'): MapFeature => ({
  type: 'Feature',
  geometry,
  properties: { kind, golf },
})
const ring = [
  [1, 2],
  [3, 2],
  [3, 5],
]

test('golf comes off the map in the order it is painted', () => {
  // Three of the seven features drop out: the `hole` line, the Point, and the one whose kind is
  // `course`. The MultiPolygon gives two shapes, so five remain.
  const shapes = mappedGolfShapes([
    feature('green', { type: 'Polygon', coordinates: [ring] }),
    feature('fairway', { type: 'MultiPolygon', coordinates: [[ring], [ring]] }),
    feature('cartpath', { type: 'LineString', coordinates: ring }),
    feature('driving_range', { type: 'Polygon', coordinates: [ring] }),
    feature('hole', { type: 'LineString', coordinates: ring }),
    feature('green', { type: 'Point', coordinates: [1, 2] }),
    feature('green', { type: 'Polygon', coordinates: [ring] }, 'course'),
  ])
  expect(shapes.map(({ golf, closed }) => `${golf} ${closed}`)).toEqual([
    'driving_range true',
    'fairway true',
    'fairway true',
    'green true',
    'cartpath false',
  ])
  expect(shapesBounds(shapes)).toEqual({ minLon: 1, minLat: 2, maxLon: 3, maxLat: 5 })
  expect(shapesBounds([])).toBeNull()
  // With neither built features nor a canvas, the outlines come from the mapped shapes.
  expect(greenOutlines(null, null, shapes, toMetres)).toEqual([ring.map(([x, y]) => [x, -y!])])

  // Index 3 is the green, after the driving range and two fairways. Ids count from the list that
  // is passed in, so it becomes `osm-0-0`; a px of 2 gives the width 1.2 × 2 = 2.4.
  const [first] = mappedFeatures(shapes.slice(3), ({ lon, lat }) => [lon, lat], 2)
  expect(first).toMatchObject({
    id: 'osm-0-0',
    color: surfacePalette.get('green'),
    points: ring,
    strokeWidth: 2.4,
  })
})

test('a course on the date line is one small place', () => {
  const across: Ring = [
    [179.999, -16.8],
    [-179.999, -16.8],
    [-179.999, -16.81],
  ]
  const bounds = shapesBounds([{ golf: 'green', rings: [across], closed: true }])!
  // The eastern edge is told past 180 (-179.999 + 360 = 180.001), which keeps minLon below maxLon
  // and the box 0.002° wide rather than nearly 360°.
  expect([bounds.minLon, bounds.maxLon]).toEqual([179.999, expect.closeTo(180.001, 9)])
  // This neighbour is written in plain negative degrees, the same as 180.01 to 180.02. The union
  // then runs from 179.999 to 180.02, and its middle, 180.0095, is -179.9905.
  const east = { ...bounds, minLon: -179.99, maxLon: -179.98 }
  const plan = canvasPlanFor(boxUnion([bounds, east])!)
  expect(plan.center.lon).toBeCloseTo(-179.9905, 6)
  expect(plan.innerMeters).toBeLessThan(3000)
  // The whole world is not a place on the line.
  const world: Ring = [
    [-180, -90],
    [180, -90],
    [180, 90],
  ]
  expect(geometryBounds({ type: 'Polygon', coordinates: [world] })).toMatchObject({
    minLon: -180,
    maxLon: 180,
  })
  // The two points are 0.002° apart across the line: 0.002 × 111,320 m = 222.64 m on the equator.
  const { toMetres } = localMetreProjection({ lon: 179.999, lat: 0 })
  expect(toMetres({ lon: -179.999, lat: 0 })[0]).toBeCloseTo(222.64)
})
