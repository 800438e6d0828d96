import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { OsmElement } from '../../catalogs/osm-element'
import { makeCanvasProjector } from '../../geometry/canvas-projection'
import type { Line } from '../../geometry/point'
import { encodePreparedSources } from '../document/encode-sources'
import {
  osmRingSourceOf,
  ringLookOf,
  ringOsmRef,
  ringTitleOf,
  ringWaterOf,
} from '../document/shape-provenance'
import { readGolfElements } from '../golf/read-golf-elements'
import { contextOf, node, plain, relation, square, way } from './map-rows.fixture'
import { readMapContext } from './read-map-context'

const surfacesOf = (entries: { surface: string }[]) => entries.map(({ surface }) => surface)

//   ┌─────────┐
//   │  ┌──────┼──┐
//  ─┼──┘      │  │   a road that leaves the canvas and comes back
//   │  ┌──────┼──┘
//   └──┴──────┘
test('a road outside in between becomes two, each with the deck heights of its own part', async () => {
  const deck = Array.from({ length: 81 }, (_, i) => i).join(';')
  const there = way({ highway: 'track', 'teskgolf:deck': deck }, [
    [900, 100],
    [1100, 100],
    [1100, 200],
    [1000, 200],
  ])
  const { roadLines } = await contextOf({ roads: [there] })
  expect(roadLines.map(({ points }) => points)).toEqual([
    [
      [900, 100],
      [1002, 100],
    ],
    [
      [1002, 200],
      [1000, 200],
    ],
  ])
  const [first, second] = roadLines.map(({ tags }) => tags!['teskgolf:deck']!.split(';'))
  expect(first!.slice(0, 3)).toEqual(['0', '1', '2'])
  expect(first!.at(-1)).toBe('20.4')
  expect(second).toEqual(['79.6', '80'])
  expect(roadLines.map(({ points }) => osmRingSourceOf(points))).toEqual([undefined, undefined])

  const inside = way({ highway: 'track' }, [
    [10, 10],
    [50, 10],
  ])
  const [whole] = (await contextOf({ roads: [inside] })).roadLines
  expect(osmRingSourceOf(whole!.points)?.elementRef).toBe(`way/${inside.id}`)
})

test('what is shared by the pieces of one element can still be stored', async () => {
  const id = 'B2AF1D5C-0000-4000-8000-000000000001'
  const context = await contextOf({
    water: [
      way({ waterway: 'river', 'teskgolf:widths': '4;5;6;7', $odd: 'x' }, [
        [900, 100],
        [1100, 100],
        [1100, 200],
        [900, 200],
      ]),
    ],
    buildings: [
      relation(
        {
          building: 'yes',
          'teskgolf:building': JSON.stringify({ id, measured: ['height'] }),
          'teskgolf:roof_faces': '[[[1,1,3],[2,1,3],[2,2,4]]]',
        },
        [square(10, 10, 20), square(50, 50, 20)],
      ),
    ],
  })
  expect(context.waterwayLines).toHaveLength(2)
  expect(context.houseRings.map(({ building }) => building)).toEqual([
    { id: id.toLowerCase(), measured: ['height'] },
    { id: id.toLowerCase(), measured: ['height'] },
  ])
  expect(() => encodePreparedSources({ osmCtx: context })).not.toThrow()
})

test('areas with holes leave them open, and all keep their title and look', async () => {
  const hole = square(40, 40, 20)
  const look = { 'tesk:title': 'Dell', 'tesk:plantCover': '12', 'tesk:rockCover': 'lots' }
  const { landcoverRings, osmForestRings, waterRings, waterIslandRings } = await contextOf({
    landcover: [
      relation({ natural: 'heath', ...look }, [square(0, 0, 100)], [hole]),
      way({ natural: 'scrub', ...look }, square(200, 200, 20)),
    ],
    trees: [relation({ natural: 'wood' }, [square(0, 0, 100)], [hole])],
    water: [relation({ natural: 'water' }, [square(0, 0, 100)], [hole])],
  })
  const scrub = landcoverRings.pop()!
  expect(ringLookOf(scrub.points)).toEqual({ plantCoverPct: 12 })
  for (const pieces of [landcoverRings, osmForestRings]) {
    const rings = pieces.map(({ points }) => points)
    expect(rings.length).toBeGreaterThan(1)
    expect(rings.reduce((sum, ring) => sum + area(ring), 0)).toBeCloseTo(100 * 100 - 20 * 20)
  }
  for (const { points, tags } of landcoverRings) {
    expect([ringTitleOf(points), ringLookOf(points)]).toEqual(['Dell', { plantCoverPct: 12 }])
    expect(tags).toEqual({ natural: 'heath' })
  }
  expect([waterRings, waterIslandRings]).toEqual([[square(0, 0, 100)], [hole]])
})

//   ┌──1──┐
//   │ ┌─┐ │   Mappers drew the shore in three ways and the island's in two.
//   2 └─┘ 3   No two of them have the same direction.
//   └─────┘
test('an area whose outline is drawn in several ways is one', async () => {
  const shore: Line[] = [
    [
      [0, 0],
      [100, 0],
    ],
    [
      [0, 100],
      [0, 50],
      [0, 0],
    ],
    [
      [0, 100],
      [100, 100],
      [100, 0],
    ],
  ]
  const island: Line[] = [
    [
      [40, 40],
      [60, 40],
      [60, 60],
    ],
    [
      [40, 40],
      [40, 60],
      [60, 60],
    ],
  ]
  const scrub = relation({ natural: 'scrub' }, shore)
  const lake = { natural: 'water', 'teskgolf:hazard': 'red', 'teskgolf:edges': ';;;wall;;;;;;;;;;' }
  const water = relation(lake, shore, island)
  const { waterRings, waterIslandRings, landcoverRings, osmForestRings, houseRings } =
    await contextOf({
      water: [water],
      landcover: [relation({ natural: 'heath' }, shore, island), scrub],
      trees: [relation({ natural: 'wood' }, shore, island)],
      buildings: [relation({ building: 'yes' }, [...shore, square(300, 300, 10)])],
    })
  expect(waterRings.map(area)).toEqual([100 * 100])
  expect(waterIslandRings.map(area)).toEqual([20 * 20])
  const walls = ringWaterOf(waterRings[0]!)?.stretches?.filter(({ banks }) => banks[0])
  expect(walls).toEqual([{ at: [0, 50], banks: [{ edge: 'wall' }] }])
  // By their elements, changes of them find their rows.
  expect(ringOsmRef(landcoverRings.pop()!.points)).toBe(`relation/${scrub.id}`)
  for (const ring of [...waterRings, ...waterIslandRings]) {
    expect(ringOsmRef(ring)).toBe(`relation/${water.id}`)
  }
  for (const pieces of [landcoverRings, osmForestRings]) {
    const covered = pieces.reduce((sum, { points }) => sum + area(points), 0)
    expect(covered).toBeCloseTo(100 * 100 - 20 * 20)
  }
  expect(houseRings.map(({ points }) => area(points))).toEqual([100 * 100, 10 * 10])
  // The next outline begins where two ways meet, and the map ends in the middle of it.
  const cutOff: Line = [
    [100, 0],
    [200, 0],
  ]
  const boundary = relation({ leisure: 'golf_course' }, [cutOff, ...shore])
  const [course] = readGolfElements([boundary])
  expect(course?.rings.map(({ points }) => area(points))).toEqual([0, 100 * 100])
})

//   ○───○
//       │   The fourth side is on another sheet of the map.
//   ○───○
test('a lake whose outline lacks a way is known by its element', async () => {
  const lake = relation({ natural: 'water' }, [square(0, 0, 100).slice(0, 4)])
  const { waterRings } = await contextOf({ water: [lake] })
  expect(waterRings.map(area)).toEqual([100 * 100])
  expect(ringOsmRef(waterRings[0]!)).toBe(`relation/${lake.id}`)
})

function area(ring: [number, number][]): number {
  return Math.abs(
    ring.reduce((sum, [x, y], index) => {
      const [px, py] = ring.at(index - 1)!
      return sum + px * y - x * py
    }, 0) / 2,
  )
}

test('each kind of ground gets its surface', async () => {
  const ground = async (tags: Record<string, string>) =>
    surfacesOf((await contextOf({ landcover: [way(tags, square(0, 0, 50))] })).landcoverRings)
  expect(await ground({ landuse: 'military' })).toEqual([])
  expect(await ground({ landuse: 'military', natural: 'fell' })).toEqual(['landcover'])
  expect(await ground({ landuse: 'allotments' })).toEqual(['garden'])
  expect(await ground({ amenity: 'parking', surface: 'sand' })).toEqual(['beach'])
  expect(await ground({ amenity: 'parking', surface: 'asphalt' })).toEqual(['concrete'])
  expect(await ground({ leisure: 'pitch', sport: 'tennis' })).toEqual(['concrete'])
  expect(await ground({ leisure: 'pitch', sport: 'soccer' })).toEqual(['pitch'])
  expect(await ground({ leisure: 'park', golf: 'fairway' })).toEqual([])
  expect(await ground({ natural: 'coastline' })).toEqual([])
})

test('a cliff becomes a band of rocks ten metres wide, a line of anything else nothing', async () => {
  const line: [number, number][] = [
    [100, 100],
    [100, 100.001],
    [200, 100],
    [200, 200],
  ]
  const { landcoverRings } = await contextOf({
    landcover: [way({ natural: 'cliff' }, line), way({ natural: 'scrub' }, line)],
  })
  expect(surfacesOf(landcoverRings)).toEqual(['rocks'])
  const corners = landcoverRings[0]!.points.map(point => point.map(Math.round))
  expect(corners).toEqual([
    [100, 100],
    [200, 100],
    [200, 200],
    [210, 200],
    [210, 90],
    [100, 90],
    [100, 100],
  ])
})

test('a tree row is planted every eight metres across its corners', async () => {
  const { osmTreePoints } = await contextOf({
    trees: [
      way({ natural: 'tree_row' }, [
        [0, 0],
        [10, 0],
        [10, 10],
      ]),
      way({ natural: 'tree_row' }, [
        [0, 0],
        [1e9, 0],
      ]),
      node({ natural: 'tree' }, 5000, 0),
    ],
  })
  expect(osmTreePoints.map(({ point }) => point)).toEqual([
    [0, 0],
    [8, 0],
    [10, 6],
  ])
})

test('landmarks stand where they were mapped, placed objects where they were put', async () => {
  const placed = {
    'teskgolf:custom_asset': 'yes',
    key: 'k',
    assetId: 'a',
    contentHash: 'h',
    height: '.',
  }
  const { landmarks } = await contextOf(
    {
      landmarks: [
        node({ man_made: 'mast', height: ' 35 m' }, 100, 100),
        { ...node(placed, 100, 100), id: 'B2AF1D5C-0000-4000-8000-000000000001' },
        node({ man_made: 'tower', 'tower:type': 'minaret', height: 'tall' }, 10, 10),
      ],
    },
    { projector: (x, y) => [x + 5, y], groundProjector: plain },
  )
  expect(landmarks.map(({ type, point, heightM, id }) => [type, point, heightM, id])).toEqual([
    ['mast', [105, 100], 35, undefined],
    ['customAsset', [100, 100], undefined, 'b2af1d5c-0000-4000-8000-000000000001'],
    ['bell_tower', [15, 10], undefined, undefined],
  ])
})

test('water keeps its kind, its islands and the shore of its own nodes', async () => {
  const shore = (first: string) => [first, 'sand/bare', '', '', ''].join(';')
  const { waterRings, oceanRings, waterwayLines, waterIslandRings } = await contextOf({
    water: [
      relation(
        { natural: 'water', 'teskgolf:hazard': 'yellow', 'teskgolf:edges': `;;;;;${shore('')}` },
        [square(0, 0, 50), square(100, 0, 50)],
      ),
      relation({ water: 'ocean' }, [square(300, 0, 90)], [square(310, 10, 20)]),
      way({ natural: 'water', leisure: 'swimming_pool' }, square(200, 0, 20)),
      way({ natural: 'water', 'teskgolf:edge': 'rocks' }, square(200, 100, 20)),
      way({ waterway: 'ditch', 'teskgolf:kind': 'lake' }, [
        [0, 500],
        [100, 500],
      ]),
    ],
  })
  const [first, second, plainPond, sea] = waterRings.map(ringWaterOf)
  expect(waterRings).toHaveLength(4)
  expect(first).toMatchObject({ hazardType: 'yellow', kind: 'lake' })
  expect(first?.stretches).toBeUndefined()
  expect(second?.stretches?.[1]).toEqual({ at: [150, 0], banks: [{ edge: 'sand', bank: 'bare' }] })
  expect([plainPond, sea]).toEqual([undefined, undefined])
  expect(waterRings[3]).toBe(oceanRings[0])
  expect(waterIslandRings).toEqual([])
  expect(waterwayLines.map(({ kind }) => kind)).toEqual(['ditch'])
})

test('a stage that fails leaves its layer empty and the others whole', async () => {
  const calls: unknown[] = []
  const context = await readMapContext({
    canvasSize: 1000,
    projector: plain,
    source: async layer => {
      if (layer === 'roads') throw new Error('no roads today')
      return { elements: layer === 'houses' ? [way({ building: 'yes' }, square(0, 0, 9))] : [] }
    },
    isOff: stage => stage === 'water',
    onStageFailed: (...failure) => calls.push(failure),
    onStageDone: (...done) => calls.push(done),
  })
  expect(calls).toEqual([
    ['houses', 1],
    ['roads', 'no roads today'],
    ['roads', 0],
    ['trees', 0],
    ['landcover', 0],
    ['infrastructure', 0],
    ['landmarks', 0],
  ])
  expect(context.houseRings).toHaveLength(1)
})

test('no row of the map keeps the others from loading', async () => {
  const keys = [
    ...['building', 'highway', 'natural', 'landuse', 'waterway', 'barrier', 'man_made', 'power'],
    ...['teskgolf:widths', 'teskgolf:deck', 'teskgolf:bridges', 'teskgolf:hazard', 'height'],
    ...['teskgolf:edges', 'teskgolf:building', 'teskgolf:roof_faces', 'tesk:plantCover'],
    ...['teskgolf:curve', 'tesk:shaping', '__proto__', '$pts'],
  ]
  const values = [
    ...['yes', 'water', 'wood', 'tree', 'tree_row', 'river', 'track', 'tower', 'cliff', 'heath'],
    ...['.', '1;;-2', '1;2;3;4', '0,0,9,9,wood', '[[[1,2,3],[2,2,3],[3,3,3]]]', '{"a":[1]}'],
  ]
  const anything = fc.anything({ withNullPrototype: true, maxDepth: 2 })
  const number = fc.oneof(fc.double(), fc.double({ min: -200, max: 1200, noNaN: true }))
  const position = fc.oneof(
    { weight: 9, arbitrary: fc.record({ lon: number, lat: number }) },
    anything,
  )
  const line = fc.oneof({ weight: 9, arbitrary: fc.array(position, { maxLength: 8 }) }, anything)
  const member = fc.record({
    type: fc.constant('way'),
    ref: fc.oneof(fc.nat(), anything),
    role: fc.constantFrom('outer', 'inner', ''),
    geometry: line,
  })
  const tags = fc.dictionary(fc.constantFrom(...keys), fc.constantFrom(...values))
  const element = fc.record(
    {
      type: fc.constantFrom('node', 'way', 'relation'),
      id: fc.oneof(fc.nat(), anything),
      lon: number,
      lat: number,
      geometry: line,
      members: fc.oneof({ weight: 9, arbitrary: fc.array(member, { maxLength: 4 }) }, anything),
      tags: fc.oneof({ weight: 9, arbitrary: tags }, anything),
    },
    { requiredKeys: ['type'] },
  )
  const rows = fc.array(fc.oneof({ weight: 9, arbitrary: element }, anything), { maxLength: 6 })
  const projectors = [plain, makeCanvasProjector({ center: [3, 3] }, 1000)]
  await fc.assert(
    fc.asyncProperty(rows, fc.constantFrom(...projectors), async (drawn, projector) => {
      const good = way({ highway: 'track', building: 'yes', waterway: 'ditch' }, square(9, 9, 9))
      const elements = [...drawn, good] as OsmElement[]
      const tables = ['buildings', 'roads', 'trees', 'water', 'landcover', 'infrastructure']
      const failures: string[] = []
      const context = await contextOf(
        Object.fromEntries([...tables, 'landmarks'].map(table => [table, elements])),
        {
          projector,
          outerCanvasSize: 5e6,
          onStageFailed: (stage, message) => failures.push(`${stage}: ${message}`),
        },
      )
      expect(failures).toEqual([])
      expect(context.roadLines.length).toBeGreaterThan(0)
      encodePreparedSources({ osmCtx: context })
    }),
    { numRuns: 400 },
  )
})
