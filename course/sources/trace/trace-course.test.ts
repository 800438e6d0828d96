import fc from 'fast-check'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OsmElement } from '../../catalogs/osm-element'
import type { Point, Ring } from '../../geometry/point'
import { decodePreparedSources } from '../document/decode-sources'
import { ringOsmRef } from '../document/shape-provenance'
import type { GolfShape } from '../golf/golf-shape'
import { unknownTree } from '../map/osm-tree'
import { packTree } from '../trees/placed-tree'
import { encodeTreeTile } from '../trees/tree-tile-codec'
import { rowSourceProvider } from './row-source-provider'
import { sourcesFromRows } from './sources-from-rows'
import { type TraceMemory, type TraceResult, traceCourse } from './trace-course'
import type { CourseRows, TraceInput } from './trace-input'

const center: Point = [9, 49]
const perLon = 111_320 * Math.cos((49 * Math.PI) / 180)
/** Metres east and south of the canvas's centre. */
const at = (x: number, y: number): Point => [center[0] + x / perLon, center[1] - y / 111_320]
const square = (x: number, y: number, side: number): Ring =>
  [
    [0, 0],
    [side, 0],
    [side, side],
    [0, side],
    [0, 0],
  ].map(([dx, dy]) => at(x + dx!, y + dy!))

const way = (id: number, points: Ring, tags: Record<string, string>): OsmElement => ({
  type: 'way',
  id,
  geometry: points.map(([lon, lat]) => ({ lon, lat })),
  tags,
})
const boundary = (id: string, points: Ring, origin?: string): GolfShape => ({
  id,
  kind: 'outOfBounds',
  ...(origin && { origin }),
  rings: [{ role: 'whole', points }],
})
const holeShape = (line: Ring): GolfShape => ({
  kind: 'hole',
  rings: [{ role: 'whole', points: line }],
  hole: { number: 7 },
})

const input: TraceInput = {
  center,
  canvasSize: 1000,
  outerCanvasSize: 2000,
  osmShiftMeters: null,
}
const noRows: CourseRows = { parkingTiers: [], rocks: [], treeTiles: [], treeStores: [] }

let lines: string[]
beforeEach(() => {
  lines = []
  vi.spyOn(console, 'log').mockImplementation(line => lines.push(line))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

const trace = (rows: Partial<CourseRows>, changes: Partial<TraceInput> = {}) =>
  traceCourse({ ...input, ...changes }, rowSourceProvider({ ...noRows, ...rows }))

const house = way(1, square(50, 50, 10), { building: 'house' })
const map = { buildings: { elements: [house] } }

test('map rows count only once they were read, and a failure to read them is kept', async () => {
  expect((await trace({ revision: 3, map })).osmCtx.houseRings).toHaveLength(1)
  expect((await trace({ map })).osmCtx.houseRings).toEqual([])

  const failing = {
    getOsmContext: async () => {
      throw new Error('no connection')
    },
  }
  expect(await traceCourse(input, failing)).toMatchObject({ mapUnread: 'no connection', rocks: [] })
  expect(lines.join('\n')).toMatch(/^\[trace \d\.\d s\] map rows FAILED: no connection$/m)
})

test('the next trace takes over the map while its rows are the same', async () => {
  const memory: TraceMemory = {}
  const housesOf = async (rows: Partial<CourseRows>) => {
    const provider = rowSourceProvider({ ...noRows, revision: 1, ...rows })
    const { osmCtx } = await traceCourse(input, provider, memory)
    return osmCtx.houseRings
  }
  const first = await housesOf({ map })
  expect(first).toHaveLength(1)
  expect(await housesOf({ map: structuredClone(map), golf: [] })).toBe(first)
  expect(await housesOf({ map: {} })).toEqual([])
})

test('switched-off layers stay empty and say nothing, except golf', async () => {
  const result = await trace({ revision: 1, map }, { partSources: { houses: [], golf: [] } })
  expect(result.osmCtx.houseRings).toEqual([])
  expect(result).not.toHaveProperty('osmGolf')
  expect(lines.join('\n')).not.toContain('stage houses')
  expect(lines.join('\n')).toContain('golf surfaces switched off')
})

test('holes come from the directory, else from the stored shapes, else from the map', async () => {
  const mapHole = way(2, [at(0, 0), at(0, 300)], { golf: 'hole', ref: '3' })
  const rows = { revision: 1, map: { golf: { elements: [mapHole] } } }
  const golf = [holeShape([at(0, 0), at(0, 200)])]
  const holesOf = async (result: Promise<TraceResult>) =>
    (await result).osmGolf?.holes.map(({ number }) => number)

  const routing = { number: 5, line: [at(0, 0), at(9, 9)] }
  const listed = { directoryId: 'd', holeRoutings: [routing] }
  expect(await holesOf(trace({ ...rows, golf }, listed))).toEqual([5])
  expect(await holesOf(trace({ ...rows, golf }, { ...listed, holeRoutings: [] }))).toEqual([])
  expect(await holesOf(trace({ ...rows, golf }))).toEqual([7])
  expect(await holesOf(trace({ ...rows, golf: [] }))).toEqual([3])
  expect(await holesOf(trace({ ...rows, golf: null }))).toEqual([3])
})

test('an empty list of golf shapes is a course without surfaces; none leaves them to the map', async () => {
  const green = way(3, square(0, 0, 20), { golf: 'green' })
  const rows = { revision: 1, map: { golf: { elements: [green] } } }
  expect((await trace({ ...rows, golf: [] })).osmGolf?.greens).toEqual([])
  expect((await trace(rows)).osmGolf?.greens).toHaveLength(1)
})

test("the player's boundary goes before the map's, and one around no hole is not played", async () => {
  const own = boundary('own', square(-100, -100, 200), 'player')
  const mapped = boundary('mapped', square(-200, -200, 400))
  const other = boundary('other', square(300, 300, 100))
  const inner = { ...boundary('inner', square(20, 20, 10), 'player'), side: 'inner' }
  const shapes = [mapped, other, own, inner]
  const { osmGolf } = await trace({ golf: [...shapes, holeShape([at(0, 0), at(0, 90)])] })
  expect(osmGolf?.courseBoundary).toHaveLength(2)
  expect(osmGolf?.otherBoundaries).toHaveLength(2)
  expect(osmGolf?.courseBoundary?.[0]?.[0]?.[0]).toBeCloseTo(400, 0)

  // A hole outside the player's boundary still needs the map's around it.
  const farHole = holeShape([at(0, 0), at(0, 150)])
  const both = await trace({ golf: [...shapes, farHole] })
  expect(both.osmGolf?.courseBoundary).toHaveLength(3)

  // Without holes the middle of the canvas counts.
  expect((await trace({ golf: [other, mapped] })).osmGolf).toMatchObject({
    courseBoundary: [expect.anything()],
    otherBoundaries: [expect.anything()],
  })
})

test('trees are cropped to the outer canvas, and a parking tier ends before its first point', async () => {
  const tileOf = ([lon, lat]: Point) => {
    const { tile, packed } = packTree({
      ...unknownTree,
      lon,
      lat,
      heightM: 9,
      crownM: 4,
      source: 'lidar',
    })
    const trees = Buffer.from(encodeTreeTile([packed]).bytes).toString('base64')
    return { tileY: tile.y, tileX: tile.x, trees, osmIds: [], taxa: [] }
  }
  const treeTiles = [
    tileOf(at(10, 10)),
    tileOf(at(5000, 10)),
    { ...tileOf(at(200, 10)), trees: '!' },
  ]
  const ring = square(0, 0, 30)
  const result = await trace({ treeTiles, parkingTiers: [{ id: '12', ring, ramp: false }] })
  expect(result.treeTiles).toHaveLength(1)
  expect(result.parkingTiers).toHaveLength(1)
  const [tier] = result.parkingTiers!
  expect(tier).toEqual({ points: expect.any(Array) })
  expect(tier!.points).toHaveLength(4)
  expect(ringOsmRef(tier!.points)).toBe('way/12')
})

/**
 * Values as they turn up in rows that anyone can write. The numbers reach past every range, and
 * the texts include what has a meaning in JavaScript, in the document or in the map.
 */
const oddNumber = fc.oneof(
  fc.double(),
  fc.constantFrom(0, -0, 49, 9, 90, -90, 180, 1e300, Number.POSITIVE_INFINITY, Number.NaN),
)
const oddText = fc.oneof(
  fc.string({ maxLength: 6 }),
  fc.constantFrom('__proto__', 'constructor', '$pts', '$unit', 'yes', 'no', '.', '-1', '1;2', '{}'),
)
const oddValue = fc.oneof(
  { weight: 3, arbitrary: oddNumber },
  { weight: 3, arbitrary: oddText },
  fc.constantFrom(null, undefined, true, [], {}),
  fc.jsonValue({ maxDepth: 2 }),
)
const tagKeys = [
  ...['building', 'natural', 'landuse', 'highway', 'waterway', 'golf', 'leisure', 'barrier'],
  ...['bridge', 'power', 'man_made', 'amenity', 'height', 'width', 'surface', 'ref', 'layer'],
  ...['teskgolf:widths', 'teskgolf:deck', 'teskgolf:bridges', 'teskgolf:curve', 'teskgolf:water'],
  ...['teskgolf:roof_faces', 'teskgolf:building', 'teskgolf:edge', 'teskgolf:hazard'],
  ...['tesk:plantCover', 'tesk:rockCover', 'tesk:shaping', 'tesk:title', '$pts', '__proto__'],
]
const tagValues = [
  ...['yes', 'water', 'wood', 'tree', 'tree_row', 'river', 'stream', 'residential', 'hole', 'pin'],
  ...['green', 'fence', 'coastline', 'grass', 'tower', 'line', 'footway', 'golf_course', 'path'],
  ...[
    '3,4,5',
    '0:1;9:2',
    '[[0,1]]',
    '{"stretches":[{"at":[1,2]}]}',
    '{"n":4,"at":[9,49]}',
    '1e999',
  ],
]
const oddTags = fc.oneof(
  fc.dictionary(
    fc.constantFrom(...tagKeys),
    fc.oneof({ weight: 5, arbitrary: fc.constantFrom(...tagValues) }, oddValue),
    { maxKeys: 6 },
  ),
  oddValue,
)
const nearby = fc
  .tuple(fc.integer({ min: -1500, max: 1500 }), fc.integer({ min: -1500, max: 1500 }))
  .map(([x, y]) => at(x, y))
const oddPlace = fc.oneof(
  { weight: 12, arbitrary: nearby },
  fc.tuple(oddNumber, oddNumber) as fc.Arbitrary<Point>,
)
const oddRing = fc
  .array(oddPlace, { maxLength: 7 })
  .chain(points =>
    fc.boolean().map(closed => (closed ? [...points, ...points.slice(0, 1)] : points)),
  )
const oddGeometry = fc.oneof(
  { weight: 8, arbitrary: oddRing.map(ring => ring.map(([lon, lat]) => ({ lon, lat }))) },
  fc.array(oddValue, { maxLength: 3 }),
  oddValue,
)
const oddElement = fc.oneof(
  {
    weight: 10,
    arbitrary: fc.record(
      {
        type: fc.constantFrom('node', 'way', 'relation'),
        id: fc.oneof(fc.integer(), oddValue),
        lat: fc.oneof(fc.constant(49), oddNumber),
        lon: fc.oneof(fc.constant(9), oddNumber),
        geometry: oddGeometry,
        members: fc.oneof(
          fc.array(
            fc.record({
              type: fc.constant('way'),
              ref: fc.nat(),
              role: fc.constantFrom('outer', 'inner', ''),
              geometry: oddGeometry,
            }),
            { maxLength: 4 },
          ),
          oddValue,
        ),
        tags: oddTags,
      },
      { requiredKeys: ['type'] },
    ),
  },
  oddValue,
)
const oddShape = fc.oneof(
  {
    weight: 10,
    arbitrary: fc.record(
      {
        id: fc.oneof(fc.uuid(), oddValue),
        kind: fc.constantFrom(
          ...['tee', 'green', 'rough', 'desert', 'waterHazard', 'path', 'hole', 'pin'],
          ...['outOfBounds', 'semiRough', 'bunker', 'constructor'],
        ),
        measured: fc.constantFrom('lidar', null),
        origin: oddValue,
        sourceRef: oddValue,
        title: oddValue,
        look: oddValue,
        hole: oddValue,
        ground: oddValue,
        name: oddValue,
        ref: oddValue,
        area: fc.boolean(),
        hazardType: oddValue,
        rings: fc.oneof(
          fc.array(
            fc.record(
              {
                role: fc.constantFrom('whole', 'outer', 'inner'),
                points: fc.oneof({ weight: 8, arbitrary: oddRing }, oddValue),
                curve: fc.oneof(oddValue, fc.record({ bezierControls: fc.array(oddRing) })),
                canvas: oddValue,
                source: oddValue,
              },
              { requiredKeys: ['role'] },
            ),
            { maxLength: 4 },
          ),
          oddValue,
        ),
      },
      { requiredKeys: ['kind'] },
    ),
  },
  oddValue,
)
const tables = ['buildings', 'roads', 'water', 'landcover', 'trees', 'infrastructure', 'landmarks']
const oddRow = fc.oneof(
  fc.dictionary(
    fc.constantFrom('id', 'ring', 'lon', 'lat', 'diameterM', 'trees', 'tileY'),
    oddValue,
  ),
  oddValue,
)
const oddRows = fc.array(oddRow, { maxLength: 3 })

test('no row, tag or geometry costs a course its other rows', async () => {
  const green = {
    id: '0b0e1f9e-6f3c-4b7a-8f5d-111111111111',
    kind: 'green',
    rings: [{ role: 'whole', points: square(0, 0, 20) }],
  }
  const rock = { lon: 9, lat: 49, diameterM: 1, heightM: 1, yawDeg: 0, source: 'lidar' }
  const tier = { id: 1, ring: square(0, 60, 30) }
  const soundTags: Record<string, Record<string, string>> = {
    roads: { highway: 'residential' },
    water: { natural: 'water' },
    landcover: { natural: 'sand' },
    trees: { natural: 'wood' },
    infrastructure: { barrier: 'fence' },
  }

  await fc.assert(
    fc.asyncProperty(
      fc.record({
        elements: fc.array(fc.tuple(fc.constantFrom(...tables, 'golf'), oddElement), {
          maxLength: 12,
        }),
        shapes: fc.array(oddShape, { maxLength: 5 }),
        rocks: oddRows,
        parkingTiers: oddRows,
        treeTiles: oddRows,
        holeRoutings: oddRows,
      }),
      async ({ elements, shapes, rocks, parkingTiers, treeTiles, holeRoutings }) => {
        lines = []
        const sound = [...tables, 'golf'].map((table, index) => [
          table,
          {
            elements: [
              ...elements.filter(([name]) => name === table).map(([, element]) => element),
              ...(soundTags[table]
                ? [way(9_000_000_000 + index, square(-1 + index, 980, 9), soundTags[table])]
                : []),
            ],
          },
        ])
        const rows = {
          revision: 1,
          map: Object.fromEntries(sound),
          golf: [...shapes, green],
          rocks: [...rocks, rock],
          parkingTiers: [...parkingTiers, tier],
          treeTiles,
          treeStores: [],
        } as unknown as CourseRows
        const listed = { ...input, directoryId: 'd', holeRoutings } as TraceInput

        const { sources } = await sourcesFromRows('course', listed, rows)
        expect(lines.filter(line => line.includes('FAILED'))).toEqual([])
        const stored = JSON.parse(JSON.stringify(sources))
        expect(sources).toStrictEqual(stored)
        const { osmCtx, osmGolf, ...others } = decodePreparedSources(stored)
          .prepared as unknown as TraceResult
        expect(osmCtx.roadLines.length).toBeGreaterThan(0)
        expect(osmCtx.waterRings.length).toBeGreaterThan(0)
        expect(osmCtx.landcoverRings.length).toBeGreaterThan(0)
        expect(osmCtx.osmForestRings.length).toBeGreaterThan(0)
        expect(osmCtx.infrastructureLines.length).toBeGreaterThan(0)
        expect(osmGolf!.greens.length).toBeGreaterThan(0)
        expect(others.rocks.length).toBeGreaterThan(0)
        expect(others.parkingTiers!.length).toBeGreaterThan(0)
      },
    ),
    { numRuns: 300 },
  )
})
