/*
 * Feeds made-up map elements or stored shapes through the golf builder and checks which list each
 * one lands in, where its points lie and what provenance its rings still carry. Elements pass
 * through readGolfElements before buildOsmGolf, while stored shapes go to the builder directly.
 * The projectors only shift or copy coordinates, so expected points can be worked out by hand. The
 * later tests also encode the result, and the last one feeds in random elements to show that
 * encoding and decoding do not throw.
 */
import fc from 'fast-check'
import { expect, test, vi } from 'vitest'
import type { OsmElement, OsmTags } from '../../catalogs/osm-element'
import type { Point, Projector, Ring } from '../../geometry/point'
import { decodePreparedSources } from '../document/decode-sources'
import { encodePreparedSources } from '../document/encode-sources'
import {
  osmRingSourceOf,
  ringBoundaryOf,
  ringCurveOf,
  ringOsmRef,
  ringShapeOf,
} from '../document/shape-provenance'
import { groundBandsFromShapes } from '../map/ground-bands'
import { mergeOsmElements } from '../map/merge-osm-elements'
import { type GolfShape, type GolfShapeKind, holeShapesFromRoutings } from './golf-shape'
import { buildOsmGolf } from './golf-stage'
import { slotSurfaceKind } from './golf-surface-kinds'
import { readGolfElements } from './read-golf-elements'

// "Degrees" that are metres already; map data lies 1000 m east of the ground.
const project: Projector = (lon, lat) => [lon + 1000, lat]
/**
 * A point's x tells which projector placed it: longitude 0 becomes 1000 through project and stays
 * 0 through this one.
 */
const projectGround: Projector = (lon, lat) => [lon, lat]

/**
 * Closed ring of five points, the last repeating the first, because a ring with the role "whole"
 * counts as a surface only when it is closed.
 */
const square = (size: number, x = 0, y = 0): Ring => [
  [x, y],
  [x + size, y],
  [x + size, y + size],
  [x, y + size],
  [x, y],
]
const geometry = (points: Ring) => points.map(([lon, lat]) => ({ lon, lat }))
const way = (id: number, tags: OsmTags, points = square(20)): OsmElement => ({
  type: 'way',
  id,
  tags,
  geometry: geometry(points),
})
/**
 * Member refs count up from the relation's id, so relation 10 with three members uses 11, 12 and
 * 13. Ids ten apart keep the refs of different relations distinct.
 */
const relation = (id: number, tags: OsmTags, members: [string, Ring][]): OsmElement => ({
  type: 'relation',
  id,
  tags,
  members: members.map(([role, points], index) => ({
    type: 'way',
    ref: id + index + 1,
    role,
    geometry: geometry(points),
  })),
})
/**
 * Passes no ground projector, so buildOsmGolf falls back to project and the points end up 1000
 * further east.
 */
const golfOf = (...elements: OsmElement[]) => buildOsmGolf(readGolfElements(elements), project)
/**
 * The first ring becomes "whole" and later ones "inner". The rest is spread last, so a test that
 * needs other roles, curves or canvas points passes an empty list here and its own rings there.
 */
const stored = (kind: GolfShapeKind, rings: Ring[], rest: Partial<GolfShape> = {}): GolfShape => ({
  id: 's',
  kind,
  rings: rings.map((points, index) => ({ role: index === 0 ? 'whole' : 'inner', points })),
  ...rest,
})

test('each golf tag ends among its own surfaces', () => {
  const line: Ring = [
    [0, 0],
    [9, 9],
  ]
  // Three ways say golf=path, yet the counts below allow one line and one area. Way 9 uses a name
  // that plain objects inherit, which must not be taken for a known kind, and way 10 is an open
  // line that encloses no bunker.
  const golf = golfOf(
    way(1, { golf: 'tee', ref: 'Hole 4', colour: 'blue' }),
    way(2, { golf: 'driving_range' }),
    way(3, { golf: 'apron' }),
    way(4, { golf: 'path' }, line),
    way(5, { golf: 'path', area: 'yes' }),
    way(6, { golf: 'path', highway: 'footway' }),
    way(7, { golf: 'lateral_water_hazard', penalty_area: 'yellow', natural: 'water' }),
    way(8, { golf: 'green', leisure: 'golf_course' }),
    way(9, { golf: 'constructor' }),
    way(10, { golf: 'bunker' }, line),
    { type: 'node', id: 11, tags: { golf: 'pin' }, lon: 3, lat: 4 },
  )
  // Comparing the whole set of keys also catches a list that should not exist: islands or
  // semiRoughs would show up as an extra key.
  const counts = Object.entries(golf).map(([key, list]) => [key, Object.keys(list).length])
  expect(Object.fromEntries(counts)).toEqual({
    tees: 1,
    teePads: 1,
    fairways: 1,
    fringes: 1,
    pathLines: 1,
    paths: 1,
    hazards: 1,
    courseBoundary: 1,
    pins: 1,
    greens: 0,
    bunkers: 0,
    roughs: 0,
    holes: 0,
  })
  // The number comes out of the free text "Hole 4", and the colour serves as the name of a tee
  // that has none.
  expect(golf.teePads).toEqual([{ ring: golf.tees[0], ref: 4, name: 'blue' }])
  expect(golf.pins).toEqual([[1003, 4]])
  expect(golf.hazards[0]).toMatchObject({
    hazardType: 'yellow',
    key: 'hazard:way/7',
    mappedAsWater: true,
  })
  // The square went in with five points; the closing point is gone from the finished surface.
  expect(golf.tees[0]).toHaveLength(4)
  expect(osmRingSourceOf(golf.tees[0]!)?.memberRef).toBe('way/1')
  expect(ringBoundaryOf(golf.courseBoundary![0]!)).toEqual({ inner: false, origin: 'osm' })
})

test('holes inside surfaces become islands, hazard holes and cut-outs', () => {
  // The outer ring spans 0 to 50 and the inner one 20 to 30. The member without a role also lies
  // within the outer ring, but must not turn up as a hole.
  const members: [string, Ring][] = [
    ['outer', square(50)],
    ['inner', square(10, 20, 20)],
    ['', square(10)],
  ]
  const golf = golfOf(
    relation(10, { golf: 'fairway' }, members),
    relation(20, { golf: 'rough' }, members),
    relation(30, { golf: 'water_hazard' }, members),
    relation(40, { golf: 'path' }, members),
    relation(50, { leisure: 'golf_course' }, members.slice(1)),
  )
  // The rough has the same inner ring, but addSurface keeps no islands for roughs, so fairways is
  // the sole key.
  expect(golf.islands).toEqual({ fairways: [square(10, 1020, 20)] })
  expect(golf.hazards[0]!.holes).toEqual([square(10, 1020, 20)])
  // A path ring cannot carry a hole, so the outer ring is cut into several pieces, and each piece
  // must still name its relation.
  expect(golf.paths.length).toBeGreaterThan(1)
  expect(golf.paths.map(ringOsmRef)).toEqual(golf.paths.map(() => 'relation/40'))
  expect(golf.courseBoundary).toBeUndefined()
})

test('holes come by number, the unnumbered last', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // The 400 nines overflow to Infinity as a number, so that handicap must come out undefined. Ways
  // 1 and 5 share number 3 and keep their input order.
  const golf = golfOf(
    way(1, { golf: 'hole', ref: '3', par: '4 (m)', handicap: '9'.repeat(400) }),
    way(2, { golf: 'hole', ref: 'Red 3 / 4' }),
    way(3, { golf: 'hole', ref: ' ' }),
    way(4, { golf: 'hole', ref: 'Hole 1 North' }),
    way(5, { golf: 'hole', ref: '3' }),
  )
  expect(golf.holes.map(({ id, number }) => [id, number])).toEqual([
    ['4', 1],
    ['1', 3],
    ['5', 3],
    ['2', 0],
    ['3', 0],
  ])
  expect(golf.holes[0]!.course).toBe('North')
  expect(golf.holes[1]).toMatchObject({ par: 4, handicap: undefined })
  // A blank ref gives number 0 without a word; a ref with text that yields no number is reported.
  expect(warn.mock.calls).toEqual([['[osm-golf] hole way 2: ref "Red 3 / 4" names no hole number']])
  warn.mockRestore()
})

test('directory holes need a line', () => {
  const line: Ring = [
    [0, 0],
    [9, 9],
  ]
  // The empty id and the handicap of 0 are falsy and leave no key behind, while the second routing
  // is dropped because one point makes no line.
  const shapes = holeShapesFromRoutings([
    { id: '', number: 2, par: 4, handicap: 0, line },
    { number: 1, line: [[0, 0]] },
  ])
  expect(shapes.map(({ hole }) => hole)).toEqual([{ number: 2, par: 4 }])
})

test('shapes from the ground survey stand without the map offset', () => {
  const points = square(20)
  const canvasPoints = points.map(([x, y]): Point => [x + 0.5, y])
  // One list of controls for each segment: four for the five points of the closed square.
  const bezierControls = points.slice(1).map((): Ring => [[1, 1]])
  const green = (at: string, measured?: string) =>
    stored('green', [], {
      measured,
      rings: [
        {
          role: 'whole',
          points,
          curve: { curveEnabled: true, bezierControls },
          canvas: { at, points: canvasPoints },
        },
      ],
    })
  const { greens } = buildOsmGolf(
    [green('here', 'lidar'), green('elsewhere', 'lidar'), green('here')],
    project,
    projectGround,
    'here',
  )
  // The first green takes its stored canvas points, as it is surveyed and the key matches. The
  // second has another key and is projected without the offset. The third has the right key but is
  // not surveyed, so its stored points are ignored and it moves by 1000.
  expect(greens.map(([first]) => first)).toEqual([
    [0.5, 0],
    [0, 0],
    [1000, 0],
  ])
  expect(ringCurveOf(greens[2]!)?.bezierControls?.[0]).toEqual([[1001, 1]])
  expect(ringShapeOf(greens[0]!)).toEqual({ shapeId: 's', ring: 0, surveyed: true })
})

test('a saved curve is kept only while each of its segments is', () => {
  const closed = square(20)
  // Four points without the closing one. The role "outer" lets this ring through, since it needs
  // three points and not closure.
  const open = closed.slice(0, -1)
  const curveOf = (points: Ring) => {
    const curve = { curveEnabled: true, bezierControls: points.map((): Ring => []) }
    const shape = stored('green', [], { rings: [{ role: 'outer', points, curve }] })
    return ringCurveOf(buildOsmGolf([shape], project).greens[0]!)
  }
  expect(curveOf(closed)).toBeDefined()
  expect(curveOf(open)).toBeDefined()
  // Doubling the first point also gives five points, but this ring is not closed, so addSurface
  // does not hand the curve on to the changed outline.
  expect(curveOf([open[0]!, ...open])).toBeUndefined()
})

test('ground lies in the order it is painted', () => {
  const bands = groundBandsFromShapes(
    [
      stored('desert', [square(10)], { origin: 'player' }),
      stored('rough', [square(20)], { origin: 'player', look: { paintRank: -1 } }),
      stored('pineStraw', [square(5)], { origin: 'generated' }),
      stored('deepRough', [square(40), square(10, 10, 10)], { ground: { list: [1] } }),
      stored('rough', [square(30)], { sourceRef: 'way/1' }),
    ],
    project,
    projectGround,
  )
  const surfaces = bands.map(({ surface }) => surface)
  // The set folds the pieces of one surface together and keeps first appearances. The generated
  // pine straw comes out first although it was given third, and the rough with paint rank -1 lies
  // below the desert that was given before it.
  expect([...new Set(surfaces)]).toEqual(['pine_straw', 'rough', 'deep_rough', 'desert'])
  const pieces = bands.filter(({ surface }) => surface === 'deep_rough')
  expect(pieces.length).toBeGreaterThan(1)
  // The hole splits the deep rough, and its pieces are numbered from 0 without gaps.
  expect(pieces.map(({ points }) => ringShapeOf(points)?.piece).sort()).toEqual([...pieces.keys()])
  expect(() => encodePreparedSources({ groundBands: bands })).not.toThrow()
  expect(slotSurfaceKind('groundBands', bands[0])).toBe('pineStraw')
  // An array is not a plain object, so no surface is read from it even though it holds a band.
  expect(slotSurfaceKind('groundBands', [bands[0]])).toBeNull()
})

test('one broken shape leaves the others, and nothing that cannot be stored', () => {
  // The NaN empties the whole ring when it is placed, so this green disappears instead of passing
  // the bad point on.
  const broken = stored('green', [
    [
      [0, 0],
      [Number.NaN, 1],
      [1, 1],
      [0, 0],
    ],
  ])
  const source = { elementRef: 'way/x', memberRef: 'way/x', memberRole: 'whole' as const }
  // The source is refused but the square is sound, so the green stays and is stored without an
  // osmSource.
  const badSource = stored('green', [], { rings: [{ role: 'whole', points: square(9), source }] })
  const hole = stored('hole', [], { hole: null })
  const golf = buildOsmGolf(
    [broken, badSource, hole, stored('pin', []), stored('path', [[]], { area: true })],
    project,
  )
  expect(golf.greens).toHaveLength(1)
  const document = encodePreparedSources({ osmGolf: golf })
  expect(document.pointLists.map(({ osmSource }) => osmSource)).toEqual([undefined])
})

/**
 * The small range makes points coincide often, which yields rings that touch or cross themselves.
 */
const coordinate = fc.oneof(fc.integer({ min: 0, max: 12 }), fc.constantFrom(Number.NaN, 1e-7, 1e9))
const anyGeometry = fc.array(
  fc.oneof(
    { weight: 20, arbitrary: fc.record({ lon: coordinate, lat: coordinate }) },
    { weight: 1, arbitrary: fc.constant(null) },
  ),
  { maxLength: 12 },
)
/**
 * Repeats the first point at the end; an empty list stays empty.
 */
const closedGeometry = anyGeometry.map(points => [...points, ...points.slice(0, 1)])
const someGeometry = fc.option(fc.oneof(anyGeometry, closedGeometry))
const golfValue = fc.constantFrom(
  ...['tee', 'green', 'fairway', 'rough', 'path', 'hole', 'pin', 'penalty_area', '__proto__'],
)
/**
 * Apart from type, each key may be missing. Ids from 0 to 5 repeat often, so merging meets
 * duplicates too.
 */
const anyElement = fc.record(
  {
    type: fc.constantFrom('node', 'way', 'relation'),
    id: fc.oneof(fc.nat(5), fc.string()),
    lon: coordinate,
    lat: coordinate,
    tags: fc.record(
      { golf: golfValue, ref: fc.string(), area: fc.constant('yes'), name: fc.string() },
      { requiredKeys: [] },
    ),
    geometry: someGeometry,
    members: fc.array(
      fc.record({
        type: fc.constant('way'),
        ref: fc.nat(5),
        role: fc.constantFrom('outer', 'inner', ''),
        geometry: someGeometry,
      }),
      { maxLength: 4 },
    ),
  },
  { requiredKeys: ['type'] },
)

test('whatever the map holds, its golf can be stored and read again', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  fc.assert(
    fc.property(fc.array(anyElement, { maxLength: 8 }), rows => {
      const { elements } = mergeOsmElements([{ elements: rows as OsmElement[] }])
      const document = encodePreparedSources({ osmGolf: golfOf(...elements) })
      // Nothing is compared here: the property fails when a step throws. Going through JSON text
      // matters because NaN turns into null there.
      decodePreparedSources(JSON.parse(JSON.stringify(document)))
    }),
    { numRuns: 500 },
  )
  warn.mockRestore()
})
