import { expect, test } from 'vitest'
import type { Line, Point, Ring } from '../geometry/point'
import { setRingCurve, setRingWater, tracedRecordOf } from '../sources/document/shape-provenance'
import { emptyGolf } from '../sources/golf/golf-stage'
import type { OsmGolf } from '../sources/map/map-context'
import { buildCourseLayout, type CourseLayout } from './build-course-layout'
import { courseSharedEdges } from './curve-fitting'
import type { LayoutOptions } from './layout-options'

const canvasSize = 1000
const center: Point = [-1.5, 52]

function square(x: number, y: number, side: number): Ring {
  return [
    [x, y],
    [x + side, y],
    [x + side, y + side],
    [x, y + side],
  ]
}

const golf = (lists: Partial<OsmGolf> = {}): OsmGolf => ({ ...emptyGolf(), ...lists })

const asStored = [
  'groundBands.stored',
  'treeGroundBands.stored',
  'boundary.stored',
  'parkingTiers.stored',
].map(key => ({ key, value: true }))

const build = (options: LayoutOptions, vector = {}) =>
  buildCourseLayout({ vectorGPSObject: vector }, { center }, canvasSize, options)

const layerNames = ({ layers }: CourseLayout) => layers.map(({ name }) => name)

/** Names without their numbers, by layer and in order. */
function drawn(layout: CourseLayout): string[] {
  const byId = new Map(layout.features.map(feature => [feature.id, feature]))
  return layout.layers.flatMap(({ name, featureIds }) =>
    featureIds.map(id => `${name}: ${byId.get(id)!.name.replace(/_\d+/, '')}`),
  )
}

test('a course without vector data is empty, and one with nothing in it has only its settings', () => {
  const missing = buildCourseLayout({}, { center }, canvasSize)
  expect(missing).toEqual({ features: [], layers: [], holeLayouts: [] })
  const empty = { features: [], layers: [], holeLayouts: [], desertBaseCover: 0.01 }
  expect(build({})).toEqual(empty)
})

test('layers are made in paint order and features numbered through all of them', () => {
  const layout = build({
    osmGolf: golf({
      fairways: [square(100, 100, 80)],
      greens: [square(300, 100, 20)],
      bunkers: [square(330, 100, 10)],
      islands: { fairways: [square(110, 110, 10), square(305, 105, 5)] },
      semiRoughs: [{ points: square(95, 95, 90) }],
    }),
    groundSettings: asStored,
    groundBands: [
      { surface: 'pine_straw', points: square(500, 500, 100) },
      { surface: 'rough', points: square(510, 510, 20) },
      { surface: 'desert', points: square(0, 0, 400), ground: 'scrub' },
    ],
    treeGroundBands: [{ surface: 'pine_straw', points: square(700, 700, 20) }],
    landcoverRings: [
      { surface: 'grass', source: 'grass', points: square(600, 100, 20) },
      { surface: 'beach', source: 'beach', points: square(600, 200, 20) },
    ],
    waterRings: [square(800, 100, 50)],
    houseRings: [{ type: 'house', source: 'building=yes', points: square(400, 400, 10) }],
  })
  expect(drawn(layout)).toEqual([
    'Course Rough: CourseDesert',
    'OSM Beaches: OsmLand',
    'OSM Fairway Semi Rough: OsmFairwaySemiRough',
    'Pine Straw: CoursePineStraw',
    'Pine Straw Islands: CourseRough',
    'Tree Pine Straw: TreeGround',
    'OSM Fairways: OsmFairway',
    // The island under the green is the green's.
    'OSM Fairways Islands: OsmRoughIsland',
    'OSM Bunkers: OsmSand',
    'OSM Greens: OsmGreen',
    'OSM Water: OsmLake',
    'OSM Houses: House:house',
  ])
  const numbers = layout.features.map(({ name }) => Number(/_(\d+)/.exec(name)![1]))
  expect(numbers).toEqual(numbers.map((_, index) => index + 1))
  expect(new Set(layout.features.map(({ id }) => id)).size).toBe(numbers.length)
  expect(layout.courseGround).toBe(true)
  expect(layout.features[0]).toMatchObject({ desertGround: 'scrub', plantCover: 0.05 })
  expect(layout.features.find(({ surface }) => surface === 'sand')!.digProfile).toBeDefined()
})

test('ground that is not stored is worked out, with bands around fairways and greens', () => {
  const layout = build({
    osmGolf: golf({ fairways: [square(400, 400, 80)], greens: [square(520, 400, 20)] }),
  })
  expect(layerNames(layout)).toEqual(
    expect.arrayContaining(['Course Rough', 'OSM Fairway Semi Rough', 'OSM Green Collars']),
  )
  const collar = layout.features.find(({ name }) => name.startsWith('OsmGreenCollar'))!
  expect(Math.min(...collar.points.map(([x]) => x))).toBeCloseTo(520 - 0.6096, 3)
})

//  the lake      ┌──────────────┐
//  its island    │   ┌──────┐   │
//  a green       │   │  ▣   │   │      and one ashore  ▣
//                │   └──────┘   │
//                └──────────────┘
const islandGreen = square(140, 140, 10)
const lakeHazard = {
  hazardType: 'red' as const,
  ring: square(100, 100, 100),
  holes: [square(120, 120, 50)],
  mappedAsWater: true as const,
}

test('a green on an island is painted after the water, in a partial build too', () => {
  const whole = golf({ greens: [islandGreen, square(400, 100, 20)], hazards: [lakeHazard] })
  const greenLayers = (layout: CourseLayout) =>
    layout.layers
      .filter(({ name }) => name === 'OSM Greens')
      .map(({ featureIds }) => featureIds.length)
  const full = build({ osmGolf: whole, groundSettings: asStored })
  expect(greenLayers(full)).toEqual([1, 1])
  const order = layerNames(full)
  expect(order.lastIndexOf('OSM Greens')).toBeGreaterThan(order.indexOf('OSM Water Islands'))

  const sharedEdges = courseSharedEdges({ osmGolf: whole })
  const part = build({
    osmGolf: golf({ greens: [islandGreen] }),
    groundSettings: asStored,
    partOf: { sharedEdges, around: { osmGolf: whole } },
  })
  // Layers are known by name and count, so the empty one below the water has to be there.
  expect(greenLayers(part)).toEqual([0, 1])
})

test('a partial build draws stored ground and boundary lines as they are', () => {
  const boundary = square(50, 50, 800)
  const layout = build({
    osmGolf: golf({ courseBoundary: [boundary] }),
    groundBands: [{ surface: 'rough', points: square(100, 100, 50) }],
    treeGroundBands: [{ surface: 'rough', points: square(200, 100, 50) }],
    partOf: { sharedEdges: courseSharedEdges({}), around: {} },
  })
  expect(drawn(layout)).toEqual(['Course Rough: CourseRough', 'Out of Bounds: OutOfBounds'])
  expect(layout.features[1]!.points).toEqual(boundary)
})

test('a partial build keeps an island without its fairway, and cuts a stream at the lakes around', () => {
  const layout = build({
    osmGolf: golf({ islands: { fairways: [square(110, 110, 10)] } }),
    waterwayLines: [
      {
        surface: 'river',
        kind: 'stream',
        points: [
          [400, 450],
          [700, 450],
        ],
      },
    ],
    partOf: {
      sharedEdges: courseSharedEdges({}),
      around: { lakeRings: [square(500, 400, 100)] },
    },
  })
  expect(drawn(layout)).toEqual([
    'OSM Fairways Islands: OsmRoughIsland',
    'OSM Water: OsmWaterway:stream',
    'OSM Water: OsmWaterway:stream',
  ])
})

test('boundaries that are not played say why', () => {
  const holeLine: Line = [
    [150, 150],
    [300, 150],
  ]
  const layout = build({
    osmGolf: golf({
      holes: [{ number: 1, line: holeLine }],
      otherBoundaries: [square(100, 100, 100), square(600, 600, 100)],
    }),
    groundSettings: asStored,
    unplayedBoundaries: true,
  })
  expect(layout.features.map(({ notPlayed }) => notPlayed)).toEqual([
    'Not played here: another line is used for these holes',
    'Not played here: it holds no hole of this course',
  ])
})

test('an out-of-bounds line follows a fence nearby and keeps a saved curve', () => {
  const fence = (y: number): Line => [
    [0, y],
    [900, y],
  ]
  const curved = square(300, 300, 100)
  setRingCurve(curved, {
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: curved.map(([x, y]) => [
      [x, y],
      [x, y],
    ]),
  })
  const layout = build({
    osmGolf: golf({ otherBoundaries: [square(100, 100, 100), curved] }),
    infrastructureLines: [{ surface: 'fence', source: 'fence', points: fence(98) }],
    groundSettings: asStored,
    unplayedBoundaries: true,
  })
  const [snapped, saved] = layout.features.filter(({ surface }) => surface === 'out_of_bounds')
  expect(snapped!.points).toEqual(
    expect.arrayContaining([
      [100, 98],
      [200, 98],
    ]),
  )
  expect(saved).toMatchObject({ points: curved, curveEnabled: true })
})

test('water with a penalty area has its own islands cut out', () => {
  const water = { hazardType: 'yellow' as const, key: 'lake' }
  const lake = setRingWater(square(100, 100, 100), water)
  const island = setRingWater(square(140, 140, 20), water)
  const stranger = setRingWater(square(110, 110, 10), { ...water, key: 'pond' })
  const stream = setRingWater<Line>(
    [
      [500, 100],
      [500, 200],
      [500, 300],
    ],
    water,
  )
  const layout = build({
    waterRings: [lake],
    waterIslandRings: [island, stranger],
    waterwayLines: [{ surface: 'river', kind: 'stream', points: stream }],
  })
  const areas = layout.features.filter(({ surface }) => surface === 'hazard')
  expect(areas.map(({ hazardCutout }) => hazardCutout)).toEqual([undefined, undefined, true])
  const xs = areas[0]!.points.map(([x]) => x)
  expect([Math.min(...xs), Math.max(...xs)]).toEqual([498.5, 501.5])
  expect(areas[2]!.points).toEqual(island)
})

test('a stream is drawn up to the lake and from it on, in pieces that know their nodes', () => {
  const stream: Line = [
    [50, 150],
    [90, 150],
    [150, 150],
    [210, 150],
    [250, 150],
  ]
  const layout = build({
    waterRings: [square(100, 100, 100)],
    waterwayLines: [{ surface: 'river', kind: 'stream', points: stream }],
  })
  const pieces = layout.features.filter(({ renderType }) => renderType === 'line')
  expect(pieces.map(({ points }) => points)).toEqual([
    [
      [50, 150],
      [90, 150],
      [100, 150],
    ],
    [
      [200, 150],
      [210, 150],
      [250, 150],
    ],
  ])
  expect(pieces.map(piece => tracedRecordOf(piece)?.pieceNodes)).toEqual([
    [0, 1, null],
    [null, 3, 4],
  ])
})

test('a ramp worked out between stored tiers does not pass for the car park', () => {
  const carPark = square(100, 100, 60)
  const slope = (x: number) => (x < 128 ? 0 : x > 132 ? 0.4 : (x - 128) / 10)
  const layout = build({
    landcoverRings: [
      { surface: 'concrete', source: 'parking', tags: { amenity: 'parking' }, points: carPark },
    ],
    parkingTiers: [
      {
        points: [
          [100, 100],
          [127, 100],
          [127, 160],
          [100, 160],
        ],
      },
      {
        points: [
          [133, 100],
          [160, 100],
          [160, 160],
          [133, 160],
        ],
      },
    ],
    groundSettings: asStored,
    heightmap: {
      size: 1001,
      canvasSizeMeters: canvasSize,
      metersPerPixel: 1,
      minMeters: 0,
      maxMeters: 1,
      sample: slope,
      slopeDegrees: () => 0,
    },
  })
  const roles = layout.features.map(feature => [
    feature.surface,
    tracedRecordOf(feature)?.traceRole,
  ])
  expect(roles).toEqual([
    ['concrete', 'landcover-area'],
    ['parking_tier', 'stored-parking-tier'],
    ['parking_tier', 'stored-parking-tier'],
    ['parking_ramp', 'parking-tier'],
  ])
})
