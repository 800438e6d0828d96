import { expect, test } from 'vitest'
import { resolveGroundSettings } from '../../catalogs/surfaces/ground-settings'
import type { Line, Point, Ring } from '../../geometry/point'
import { SegmentGrid } from '../../geometry/segment-grid'
import { snapRingAlong, snapRingToFences } from '../../geometry/snap-ring'
import { setRingPointListId, tracedRecordOf } from '../../sources/document/shape-provenance'
import type { InfrastructureLine, RoadLine } from '../../sources/map/map-context'
import { newBuildContext } from '../build-context'
import { sharedEdgeIndex } from '../shared-edges'
import { addInfrastructureLayer } from './infrastructure-layer'
import { powerLineSpans } from './power-lines'
import { addRoadLayers, isSidewalk, type RoadEntry, resolveCartPaths } from './road-layers'
import { roadWidthOf } from './road-width'
import { cutRoadsAtBridges } from './roads-at-bridges'

const line = (...points: Point[]): Line => points
const road = (more: Partial<RoadLine> = {}): RoadLine => ({
  surface: 'street',
  isBridge: false,
  points: line([0, 0], [50, 0], [100, 0]),
  ...more,
})
const build = () =>
  newBuildContext({
    canvasSize: 1000,
    settings: resolveGroundSettings([]),
    sharedEdges: sharedEdgeIndex(null, []),
  })

/** On a road that runs along the x axis. */
const bridgeOn = (sourceIndex: number, fromM: number, toM: number) => ({
  ...{ sourceIndex, fromM, toM },
  points: line([fromM, 0], [toM, 0]),
})

test('a bridge takes its stretch out of the road, which stays one source', () => {
  const crossed = road()
  const other = road()
  const bridges = [bridgeOn(0, 40, 60), bridgeOn(0, 0.3, 10), bridgeOn(0, 55, 58)]
  const pieces = cutRoadsAtBridges([crossed, other], bridges)
  expect(pieces.map(({ points }) => points)).toEqual([
    line([10, 0], [40, 0]),
    line([60, 0], [100, 0]),
    other.points,
  ])
  const drawn = build()
  addRoadLayers(drawn, pieces, [])
  expect(drawn.layers.map(({ name }) => name)).toEqual(['OSM Streets'])
  expect(drawn.features.map(({ name }) => name)).toEqual([
    'OSM Streets_1',
    'OSM Streets_2',
    'OSM Streets_3',
  ])
  expect(tracedRecordOf(drawn.features[1]!)).toMatchObject({ source: crossed.points, piece: true })
})

test('a bridge stays with its road when roads before it are removed, and cuts no other', () => {
  const other = road({ points: line([0, 30], [100, 30]) })
  const bridge = bridgeOn(1, 40, 60)
  expect(cutRoadsAtBridges([road(), other], [bridge])).toHaveLength(3)
  expect(cutRoadsAtBridges([other], [{ ...bridge, sourceIndex: 0 }])).toEqual([other])
})

test.each<{ moved: string; by: Point; open: [number, number] }>([
  { moved: 'beside its road', by: [0, 2], open: [40, 60] },
  { moved: 'along its road', by: [10, 2], open: [50, 70] },
  { moved: 'a little off its road', by: [0, 9], open: [40, 60] },
])('a bridge moved $moved still carries it', ({ by, open }) => {
  const bridge = bridgeOn(0, 40, 60)
  const points = bridge.points.map(([x, y]): Point => [x + by[0], y + by[1]])
  const crossing = road({ points: line([50, -50], [50, 50]) })
  const pieces = cutRoadsAtBridges([road(), crossing], [{ ...bridge, points }])
  expect(pieces.map(piece => [piece.points[0], piece.points.at(-1)])).toEqual([
    [
      [0, 0],
      [open[0], 0],
    ],
    [
      [open[1], 0],
      [100, 0],
    ],
    [
      [50, -50],
      [50, 50],
    ],
  ])
})

test.each<{ surface: string; tags?: Record<string, string>; width: number }>([
  { surface: 'street', width: 9 },
  { surface: 'street', tags: { oneway: 'Yes' }, width: 5.5 },
  { surface: 'motorway', tags: { oneway: 'yes' }, width: 10.9 },
  { surface: 'motorway', tags: { highway: 'motorway_link' }, width: 7.2 },
  { surface: 'street', tags: { width: '12 ft' }, width: 3.6576 },
  { surface: 'street', tags: { width: "30'" }, width: 9.144 },
  { surface: 'street', tags: { width: '45', lanes: '3' }, width: 12.5 },
  { surface: 'steps_wood', width: 1.5 },
  { surface: 'gravel', tags: { highway: 'constructor' }, width: 2 },
])('$surface with $tags is $width m wide', ({ surface, tags, width }) => {
  expect(roadWidthOf(surface, tags)).toBeCloseTo(width)
})

test('cart paths follow their own setting, then their tags, then the course', () => {
  const cartPath = (tags?: Record<string, string>): RoadEntry => ({
    surface: 'concrete',
    points: line([0, 0], [9, 9]),
    isCartPath: true,
    ...(tags && { tags }),
  })
  const tagged = ['gravel', 'asphalt', 'gravel', 'asphalt'].map(surface => cartPath({ surface }))
  const plain = cartPath()
  const own = cartPath()
  setRingPointListId(own.points, 'own')
  const settings = resolveGroundSettings([
    { key: 'paths.surface', value: 'dirt', shape: 'own' },
    { key: 'paths.widthM', value: 3 },
  ])
  const resolved = resolveCartPaths([...tagged, plain, own], settings)
  // Gravel and asphalt are equally common here.
  expect(resolved.map(({ surface }) => surface)).toEqual([
    'gravel',
    'asphalt',
    'gravel',
    'asphalt',
    'asphalt',
    'dirt',
  ])
  expect(resolved.every(({ widthM }) => widthM === 3)).toBe(true)
})

test('only paths can be sidewalks', () => {
  const tags = { footway: 'sidewalk' }
  expect(isSidewalk(road({ surface: 'concrete', tags }))).toBe(true)
  expect(isSidewalk(road({ tags }))).toBe(false)
})

//  ●────────●  (50,0)      the third tower stands 3.1 m beside the line,
//           │              the fourth at its end
//           ●  (50,50)
test('power lines hang from tower to tower, and towers turn with them', () => {
  const tower = (x: number, y: number) => ({ type: 'power_tower', point: [x, y] as Point })
  const power: InfrastructureLine = {
    surface: 'power_line',
    source: 'power=line',
    points: line([0, 0], [50, 0], [50, 50]),
  }
  const away: InfrastructureLine = { ...power, points: line([0, 200], [50, 200]) }
  const landmarks = [tower(50, 2.9), tower(0, 0), tower(25, 3.1), tower(50, 50)]
  const spans = powerLineSpans([power, away], landmarks)
  expect(spans.spans).toEqual([
    [
      [0, 0],
      [50, 2.9],
    ],
    [
      [50, 2.9],
      [50, 50],
    ],
  ])
  expect(spans.yawByLandmark.get(3)).toBeCloseTo(180)
  expect(spans.yawByLandmark.get(0)).toBeCloseTo(136.7, 0)
  expect(spans.yawByLandmark.has(2)).toBe(false)

  const drawn = build()
  addInfrastructureLayer(drawn, [power, away], spans)
  expect(drawn.features.map(({ name }) => name)).toEqual([
    'OsmPowerSpan_1',
    'OsmPowerSpan_2',
    'OsmPowerLine_3',
  ])
  expect(drawn.features[2]!.points).toEqual(away.points)
})

const boundary: Ring = [
  [0, 0],
  [40, 0],
  [40, 40],
  [0, 40],
]

test('a boundary moves onto the fence beside it, as far as the fence is in reach', () => {
  const fence = [line([-10, -2], [50, -2])]
  expect(snapRingAlong(boundary, new SegmentGrid(fence))).toEqual([
    [0, -2],
    [40, -2],
    [40, 0],
    [40, 40],
    [0, 40],
    [0, 0],
  ])
  expect(snapRingAlong(boundary, new SegmentGrid(fence, 0.05))).toBeUndefined()
  const slanted = new SegmentGrid([line([0, 0], [30, 30])])
  expect(snapRingAlong(boundary, slanted), 'a fence that crosses').toBeUndefined()
})

test('a boundary with a node misplaced by half the world still follows its fence', () => {
  const misplaced: Ring = [...boundary.slice(0, 3), [-1e7, 1e7]]
  const snapped = snapRingAlong(misplaced, new SegmentGrid([line([-10, -2], [50, -2])]))
  expect(snapped).toContainEqual([40, -2])
  expect(snapped).toContainEqual([-1e7, 1e7])
})

test('a fence with a node misplaced by half the world still holds the boundary beside it', () => {
  const fence = line([-1e7, 1e7], [-10, -2], [50, -2])
  const snapped = snapRingAlong(boundary, new SegmentGrid([fence]))
  expect(snapped).toEqual(snapRingAlong(boundary, new SegmentGrid([fence.slice(1)])))
  expect(snapped).toContainEqual([40, -2])
})

test('a boundary turns the corner with its fence', () => {
  const fence = [line([-2, 42], [-2, -2], [42, -2], [42, 42], [-2, 42])]
  const none = new SegmentGrid([])
  const snapped = snapRingToFences(boundary, new SegmentGrid(fence), none)!
  for (const corner of fence[0]!) expect(snapped).toContainEqual(corner)
  // Nothing is left of the old line inside the fence.
  const onFence = ([x, y]: Point) => [x, y].some(value => value === -2 || value === 42)
  expect(snapped.filter(point => !onFence(point))).toEqual([])
})
