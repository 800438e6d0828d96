import { expect, test } from 'vitest'
import type { GroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { Point, Ring } from '../../geometry/point'
import type { LayoutFeature } from '../../layout/layout-document'
import { projectSourcesToLayout } from '../../layout/project-sources'
import { applySourceEdits } from '../../sources/document/apply-source-edits'
import { encodePreparedSources } from '../../sources/document/encode-sources'
import type {
  PointList,
  PreparedSources,
  SourceEdit,
  WaterStretch,
} from '../../sources/document/prepared-sources'
import { setRingBoundary, setRingWater } from '../../sources/document/shape-provenance'
import { emptyGolf } from '../../sources/golf/golf-stage'
import type { OsmCtx, OsmGolf } from '../../sources/map/map-context'
import type { TraceInput } from '../../sources/trace/trace-input'
import { grownShapeMessage } from './derived-shapes'
import { editsToDraftChanges } from './edited-shapes'
import { streamEndMessage } from './stream-pieces'

const input: TraceInput = {
  center: [8.9, 49.1],
  canvasSize: 1000,
  outerCanvasSize: 1000,
  osmShiftMeters: null,
}

const square = (x: number, y: number, side = 20): Ring => [
  [x, y],
  [x + side, y],
  [x + side, y + side],
  [x, y + side],
]

function course(golf: Partial<OsmGolf> = {}, osmCtx: Partial<OsmCtx> = {}, more = {}) {
  const sources = encodePreparedSources({ osmCtx, osmGolf: { ...emptyGolf(), ...golf }, ...more })
  const pointLists = sources.pointLists.map(list => ({ osmRef: 'way/1', ...list }))
  return { ...sources, pointLists }
}

const withEdits = (sources: PreparedSources, edits: SourceEdit[]) =>
  edits.length > 0 ? applySourceEdits(sources, edits) : sources

/** A course on the map, to be edited as a player does. */
function testMap(stored: PreparedSources) {
  let sources = stored
  const refused: string[] = []
  let ids = 0
  const base = { sources: stored, doc: projectSourcesToLayout(stored, { input }) }
  const shapes = () => projectSourcesToLayout(sources, { input })
  const edit = (change: (features: LayoutFeature[]) => LayoutFeature[]) => {
    const layout = shapes()
    const { changes, refusal } = editsToDraftChanges(
      { sources, layout, newId: () => `new-${++ids}`, base },
      change(layout.features),
    )
    if (refusal) refused.push(refusal)
    sources = withEdits(sources, changes)
    return changes
  }
  const find = (surface: string, at = 0) =>
    shapes().features.filter(feature => feature.surface === surface)[at]!
  return {
    refused,
    edit,
    find,
    surfaces: () => shapes().features.map(({ surface }) => surface),
    set: (surface: string, updates: Partial<LayoutFeature>, at?: number) => {
      const { id } = find(surface, at)
      return edit(features =>
        features.map(feature => (feature.id === id ? { ...feature, ...updates } : feature)),
      )
    },
    remove: (surface: string, at?: number) => {
      const { id } = find(surface, at)
      return edit(features => features.filter(feature => feature.id !== id))
    },
    draw: (shape: Partial<LayoutFeature>) =>
      edit(features => [
        ...features,
        { ...features[0]!, id: 'drawn', osmTags: undefined, ...shape },
      ]),
  }
}

test('a shape that is moved back is stored as it was', () => {
  const map = testMap(course({ bunkers: [square(100, 100)] }))
  const { points } = map.find('sand')
  const moved = points.map(([x, y]): Point => [x + 5, y])
  expect(map.set('sand', { points: moved })).toMatchObject([{ op: 'points', points: moved }])
  const [back] = map.set('sand', { points, curveEnabled: false })
  expect(back).toEqual({ op: 'points', pointsId: expect.any(String), points: square(100, 100) })
})

test('a part of a bent shape stays bent, whatever else the editor copies of the whole', () => {
  const map = testMap(course({ greens: [square(100, 100)] }))
  const bezierControls: Ring[] = square(100, 100)
    .slice(1)
    .map(([x, y]) => [
      [x - 2, y],
      [x + 2, y],
    ])
  const bent = { curveEnabled: true, curveMode: 'bezier', bezierControls } as const
  const nodeTypes = Array(4).fill('smooth')
  map.draw({ ...bent, surface: 'fairway', points: square(100, 100).slice(1), nodeTypes })
  expect(map.find('fairway').bezierControls).toEqual(bezierControls)
})

test('a new surface moves a shape to its slot, without what was set for the old one', () => {
  const stored = course({ bunkers: [square(100, 100)], fairways: [square(300, 300)] })
  const bunker = stored.pointLists.find(({ points }) => points[0]![0] === 100)!.id
  const map = testMap(
    withEdits(
      stored,
      ['bunkers.lipCm', 'shape.name'].map(key => ({
        op: 'add',
        unitId: key,
        slot: 'groundSettings',
        value: { key, value: 30, shape: bunker },
        pointLists: [],
      })),
    ),
  )
  expect(map.set('sand', { surface: 'deep_rough' })).toEqual([
    expect.objectContaining({
      op: 'add',
      slot: 'groundBands',
      value: { surface: 'deep_rough', points: { $pts: bunker } },
      pointLists: [],
    }),
    { op: 'remove', unitId: 'osmGolf.bunkers#0' },
    { op: 'remove', unitId: 'bunkers.lipCm' },
  ])
  map.set('fairway', { surface: 'green' })
  expect(map.surfaces()).toEqual(['deep_rough', 'green'])
})

test('a tee takes its pad along when it becomes something else, and has it back as a tee', () => {
  const tee = square(100, 100)
  const map = testMap(course({ tees: [tee], teePads: [{ ring: tee, name: 'White' }] }))
  map.set('tee', { surface: 'green' })
  expect(map.surfaces()).toEqual(['green'])
  expect(map.set('green', { surface: 'tee' })).toMatchObject([
    { op: 'add', unitId: 'osmGolf.tees#0' },
    { op: 'add', unitId: 'osmGolf.teePads#0', value: { name: 'White' } },
    { op: 'remove' },
  ])
})

test('a cart path is built of what the player says, and then of what the map says again', () => {
  const points = square(100, 100)
  const tags = { golf: 'cartpath', surface: 'asphalt' }
  const map = testMap(
    course({}, { roadLines: [{ surface: 'asphalt', isBridge: false, points, tags }] }),
  )
  map.set('path', { pathType: 'gravel' })
  expect(map.find('path').pathType).toBe('gravel')
  expect(map.set('path', { pathType: 'asphalt' })).toMatchObject([{ op: 'remove' }])
  expect(map.find('path').pathType).toBe('asphalt')
})

//  ┌─fairway────┐
//  │  [tee]     │   The fairway is mapped with an opening under the tee.
//  └────────────┘
test('the opening under a tee is no patch of rough once the tee is gone or lies elsewhere', () => {
  const fairways = [square(50, 50, 150)]
  const islands = { fairways: [square(101, 101, 18)] }
  const stored = course({ tees: [square(100, 100)], fairways, islands })
  const filled = { op: 'remove', unitId: 'osmGolf.islands.fairways#0' }
  const moved = { points: square(105, 100), curveEnabled: false }
  const map = testMap(stored)
  const tee = map.find('tee')
  expect(map.set('tee', moved)).toMatchObject([{ op: 'points' }, filled])
  expect(map.set('tee', tee)).toMatchObject([{ op: 'points' }])
  expect(testMap(stored).remove('tee').at(-1)).toEqual(filled)
  expect(testMap(stored).set('tee', { surface: 'fairway' }).at(-1)).toEqual(filled)
})

//  stream ○───○──[ lake ]──○───○   drawn as two pieces
test('a stream cut by a lake is edited as a whole', () => {
  const line = [100, 150, 300, 350].map((x): Point => [x, 110])
  const stream = { surface: 'river' as const, kind: 'stream', points: line, widthsM: [1, 2, 3, 4] }
  setRingWater(line, { id: 'w', key: 'w', hazardType: 'red' })
  const map = testMap(course({}, { waterRings: [square(200, 80, 60)], waterwayLines: [stream] }))
  map.remove('river', 1)
  expect(map.refused).toHaveLength(1)
  expect(map.surfaces()).toContain('hazard')
  const [first, ...others] = map.find('river').points
  const atLake = others.at(-1)!
  const longer = [first!, ...others.slice(0, -1), [atLake[0] + 9, atLake[1]] as Point]
  expect(map.set('river', { points: longer })).toEqual([])
  expect(map.refused[1]).toBe(streamEndMessage)
  const [edit, widths] = map.set('river', { points: [[first![0], 90], ...others] })
  expect(edit).toMatchObject({
    op: 'points',
    points: [[100, 90], ...line.slice(1)],
  })
  expect(widths).toMatchObject({ op: 'unit', value: { widthsM: [1, 2, 3, 4] } })
  // Its penalty areas are no stretches.
  map.edit(features => features.filter(({ surface }) => surface !== 'river'))
  expect(map.surfaces()).toEqual(['lake'])
})

test('an island, which shows the ground under a lake, says why it takes no other type', () => {
  const lake = { waterRings: [square(0, 0, 90)], waterIslandRings: [square(30, 30)] }
  const map = testMap(course({}, lake))
  expect(map.set('rough', { surface: 'green' })).toEqual([])
  expect(map.refused).toHaveLength(1)
})

test('a shape that the map has no name for stays as it is, unlike one that was just drawn', () => {
  const stored = course({}, { waterRings: [square(0, 0)] })
  const pointLists = stored.pointLists.map(({ osmRef, ...list }) => list)
  const map = testMap({ ...stored, pointLists })
  expect([map.set('lake', { points: square(5, 0) }), map.remove('lake')]).toEqual([[], []])
  expect(map.refused).toHaveLength(2)
  map.draw({ surface: 'lake', points: square(500, 500) })
  expect(map.set('lake', { points: square(505, 500) }, 1)).toHaveLength(1)
})

test('an out-of-bounds line turns inner and out again, whatever the map says', () => {
  const mapped = (inner: boolean) => setRingBoundary(square(10, 10, 900), { inner, origin: 'osm' })
  for (const isInner of [false, true]) {
    const map = testMap(course({ greens: [square(100, 100)], courseBoundary: [mapped(isInner)] }))
    const modes = [true, false].map(inner => {
      map.set('out_of_bounds', { outOfBoundsMode: inner ? 'inner' : undefined })
      return map.find('out_of_bounds').outOfBoundsMode
    })
    expect(modes).toEqual(['inner', undefined])
  }
})

test("a building's own fields are kept, and defaults are not stored", () => {
  const house = { points: square(0, 0), type: 'house' as const, source: 'yes', spacingCm: 900 }
  const map = testMap(course({}, { houseRings: [house] }))
  const [edit] = map.set('houses', { houseSpacingCm: 500, houseMesh: 'SM_House_A' })
  expect(edit).toMatchObject({ op: 'unit', value: { type: 'house', mesh: 'SM_House_A' } })
  expect(edit).not.toHaveProperty('value.spacingCm')
})

test('a copy is of the same kind, and the name stays with the first one', () => {
  const points = square(100, 100)
  const tags = { building: 'apartments', 'building:levels': '5', height: '16 m', name: 'The Lodge' }
  const house = { points, type: 'apartments' as const, source: 'map', tags }
  const road = { surface: 'track', isBridge: false, points, tags: { highway: 'track' } }
  const path = { surface: 'gravel', isBridge: false, points, tags: { surface: 'gravel' } }
  const fence = { surface: 'wood', source: 'map', points }
  const stream = {
    surface: 'river' as const,
    kind: 'stream',
    points: [...points],
    widthsM: [1, 2, 3, 4],
  }
  const map = testMap(
    course(
      {},
      {
        houseRings: [house],
        roadLines: [road, path],
        infrastructureLines: [fence],
        waterwayLines: [stream],
      },
    ),
  )
  const copied = (surface: string) => {
    const { osmTags, ...original } = map.find(surface)
    map.draw({ ...original, id: 'copy', madeOf: [original.id], osmTags })
    return map.find(surface, 1)
  }
  const { name: _, ...others } = tags
  const osmTags = { ...others, building: 'yes' }
  expect(copied('houses')).toMatchObject({ houseType: 'apartments', osmTags })
  expect(map.find('houses', 1).osmTags).not.toHaveProperty('name')
  const [clubhouse] = map.draw({ ...map.find('houses'), id: 'other', houseType: 'clubhouse' })
  expect(clubhouse).toMatchObject({ value: { type: 'house' } })
  expect(copied('road')).toMatchObject({ roadType: 'track' })
  expect(copied('fence')).toMatchObject({ fenceType: 'wood' })
  expect(copied('path')).toMatchObject({ pathType: 'gravel' })
  const { widthSetSamples } = map.find('river')
  expect(copied('river')).toMatchObject({ widthSetSamples })
})

test('a copied lake brings its shore and its penalty area along, but not its row', () => {
  const look = { hazardType: 'yellow', edgeType: 'sand' } as const
  const stretches = square(100, 100).map((at, node): WaterStretch => {
    return { at, banks: [node === 2 ? { edge: 'reeds' } : null] }
  })
  const lake = setRingWater(square(100, 100), { id: 'row', key: 'water:row', ...look, stretches })
  const map = testMap(course({}, { waterRings: [lake] }))
  const { id, ...original } = map.find('lake')
  const points = original.points.map(([x, y]): Point => [x + 50, y])
  const [copy] = map.draw({ ...original, id: 'copy', madeOf: [id], points, bezierControls: [] })
  const [{ water }] = (copy as Extract<SourceEdit, { op: 'add' }>).pointLists as [PointList]
  expect(water).toMatchObject(look)
  expect(water).not.toHaveProperty('id')
  expect(water!.stretches!.find(({ banks }) => banks[0])?.at).toEqual([170, 120])
})

test('merged lakes keep what was set along the shore of each', () => {
  const stretches = square(120, 100).map((at, node): WaterStretch => {
    return { at, banks: [node === 2 ? { edge: 'wall' } : null] }
  })
  const lakes = [
    setRingWater(square(100, 100), { id: 'one', key: 'water:one', edgeType: 'reeds' }),
    setRingWater(square(120, 100), { id: 'other', key: 'water:other', stretches }),
  ]
  const map = testMap(course({}, { waterRings: lakes }))
  const [one, other] = [map.find('lake'), map.find('lake', 1)]
  const points: Point[] = [...one.points.slice(0, 1), ...other.points.slice(1, 3), one.points[3]!]
  const merged = { ...one, id: 'merged', madeOf: [one.id, other.id], points, bezierControls: [] }
  const [{ water }] = (map.draw(merged)[0] as Extract<SourceEdit, { op: 'add' }>).pointLists as [
    PointList,
  ]
  expect(water!.edgeType).toBe('reeds')
  expect(water!.stretches!.map(({ banks }) => banks[0]?.edge)).toEqual([
    undefined,
    undefined,
    'wall',
    undefined,
  ])
})

test('the first part of a split clubhouse is the clubhouse', () => {
  const points = square(100, 100)
  const house = { points, type: 'clubhouse' as const, source: 'map' }
  const map = testMap(course({}, { houseRings: [house] }))
  const { id, ...clubhouse } = map.find('houses')
  map.edit(() => ['one', 'other'].map(part => ({ ...clubhouse, id: part, madeOf: [id] })))
  expect([0, 1].map(at => map.find('houses', at).houseType)).toEqual(['clubhouse', 'house'])
})

test('what is set for a bunker alone also holds for those made of it, and its name once it is gone', () => {
  const stored = course({ bunkers: [square(100, 100), square(300, 300)] })
  const [{ id: bunker }, ...others] = stored.pointLists as [PointList, PointList]
  const pointLists = [{ ...stored.pointLists[0]!, look: { bunkerExtraDepthM: 0.5 } }, ...others]
  const settings = { 'bunkers.style': 'links', 'shape.name': 'Hell' }
  const map = testMap(
    withEdits(
      { ...stored, pointLists },
      Object.entries(settings).map(([key, value]) => ({
        op: 'add',
        unitId: key,
        slot: 'groundSettings',
        value: { key, value, shape: bunker },
        pointLists: [],
      })),
    ),
  )
  const made = (changes: SourceEdit[]) =>
    changes.flatMap(edit =>
      edit.op === 'add' && edit.slot === 'groundSettings' ? [edit.value as GroundSetting] : [],
    )
  const first = map.find('sand')
  const part = (id: string) => ({ ...first, id, madeOf: [first.id], points: square(500, 500) })
  const own = [
    { key: 'bunkers.extraDepthM', value: 0.5, shape: expect.any(String) },
    { key: 'bunkers.style', value: 'links', shape: expect.any(String) },
  ]
  const name = { key: 'shape.name', value: 'Hell', shape: expect.any(String) }
  expect(made(map.edit(shapes => [...shapes, part('copy')]))).toEqual(own)
  expect(made(map.edit(shapes => [...shapes, { ...part('band'), surface: 'green' }]))).toEqual([])
  const split = map.edit(shapes => [
    ...shapes.filter(({ id }) => id !== first.id),
    part('one'),
    part('other'),
  ])
  expect(made(split)).toEqual([...own, name, ...own])

  const merged = [map.find('sand'), map.find('sand', 2)]
  const madeOf = merged.map(({ id }) => id)
  const union = map.edit(shapes => [
    ...shapes.filter(({ id }) => !madeOf.includes(id)),
    { ...merged[0]!, id: 'union', madeOf },
  ])
  expect(made(union), 'the first has nothing of its own').toEqual([...own, name])
})

test('drawn shapes go where their surface belongs, and ground last', () => {
  const map = testMap(course({ greens: [square(0, 0)] }))
  const drawn = (shape: Partial<LayoutFeature>) =>
    map.draw({ points: square(500, 500), ...shape }).map(edit => 'slot' in edit && edit.slot)
  expect(drawn({ surface: 'sand' })).toEqual(['osmGolf.bunkers'])
  expect(drawn({ surface: 'path', renderType: 'line' })).toEqual(['osmGolf.pathLines'])
  expect(drawn({ surface: 'pine_straw', points: square(0, 0).slice(2) })).toEqual([])
  expect(drawn({ surface: 'pine_straw' })).toEqual(['groundBands'])
  expect(drawn({ surface: 'library_object_row', renderType: 'line' })).toEqual([])
  const osmTags = { 'teskgolf:library_object': 'bench', key: 'k', yaw: '0', scale: '1' }
  expect(map.draw({ surface: 'houses', renderType: 'point', points: [[7, 8]], osmTags })).toEqual([
    {
      op: 'add',
      unitId: expect.any(String),
      slot: 'osmCtx.landmarks',
      value: { type: 'bench', point: [7, 8], tags: osmTags },
      pointLists: [],
    },
  ])
  // The game lays hydrants along its roads by itself, and those are not shown.
  const hydrant = { ...osmTags, 'teskgolf:library_object': 'hydrant' }
  map.draw({ surface: 'houses', renderType: 'point', points: [[9, 9]], osmTags: hydrant })
  expect(map.find('houses', 1).osmTags).toEqual(hydrant)
})

test('what is grown from others is refused, and the rest of the edit goes in', () => {
  const sources = course({ greens: [square(100, 100)], bunkers: [square(300, 300)] })
  const layout = projectSourcesToLayout(sources, { input })
  const [bunker, green] = layout.features
  const derived = { kind: 'collars', of: 'p' } as const
  layout.sources.set(green!.id, { ...layout.sources.get(green!.id)!, derived })
  const { changes, refusal } = editsToDraftChanges({ sources, layout, newId: () => 'new' }, [
    { ...bunker!, points: square(310, 300) },
  ])
  expect(changes).toMatchObject([{ op: 'points', points: square(310, 300) }])
  expect(refusal).toBe(grownShapeMessage)
})

test('a car park ramp keeps its four corners, as it would not be drawn with others', () => {
  const parkingTiers = [{ points: square(100, 100), ramp: true }]
  const map = testMap(course({}, {}, { parkingTiers }))
  expect(map.set('parking_ramp', { points: square(100, 100).slice(1) })).toEqual([])
  expect(map.refused).toEqual([expect.stringContaining('four corners')])
  expect(map.set('parking_ramp', { points: square(105, 100) })).toHaveLength(1)
})
