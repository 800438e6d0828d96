import { describe, expect, test } from 'vitest'
import { drawTargetFor } from '../../../course/catalogs/surfaces/draw-targets'
import { layerKinds } from '../../../course/catalogs/surfaces/layer-kinds'
import type { DraftChange, SourceEdit } from '../../../course/draft/changes/draft-change'
import { shapeRowNamer } from '../../../course/draft/list/shape-rows'
import { hiddenOpenings } from '../../../course/draft/shapes/openings'
import { changesToPost, withRows } from '../../../course/draft/submit/changeset'
import type { Point } from '../../../course/geometry/point'
import { halfWidths } from '../../../course/layout/lines/half-widths'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import type {
  NewPointList,
  WaterRecord,
  WaterStretch,
} from '../../../course/sources/document/prepared-sources'
import { collectPointListRefs, pointsIdOf } from '../../../course/sources/document/source-refs'
import type { TracedBridge, WaterwayLine } from '../../../course/sources/map/map-context'
import { customAssetTags } from '../../../course/sources/map/placed-objects'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import type { CourseRows } from '../../../course/sources/trace/trace-input'
import type { HistoryPage } from '../../../server/types/course-history'
import { historyChangeWords, toldTogether } from '../../../ui/draft/history/history-change-words'
import { square } from '../../../ui/editor/shapes.fixture'
import { playerAtStandIn } from '../player.fixture'
import { pointListOf } from './map-rows'

const { call, submit, putBack } = await playerAtStandIn()

const courseId = '00000000-0000-4000-8000-000100000001'
const greatHeath = '00000000-0000-4000-8000-000600000001'

async function readCourse(id = courseId, cut = (rows: CourseRows) => rows) {
  const { input } = await call(`/api/directory/${id}/editor`)
  const traced = await sourcesFromRows(id, input, cut(await call(`/api/directory/${id}/shapes`)))
  const { units, pointLists } = traced.sources
  const outlines = (slot: string) =>
    units
      .filter(unit => unit.slot === slot)
      .map(({ value }) => pointLists.find(({ id }) => id === pointsIdOf(value))!.points)
  return { traced, units, pointLists, outlines }
}

test('edited shapes are read as they were sent, and as before once they are put back', async () => {
  const before = await readCourse()
  const [bunker, other] = before.units.filter(({ slot }) => slot === 'osmGolf.bunkers')
  const pointsId = pointsIdOf(bunker!.value)!
  const { points, curve } = before.pointLists.find(({ id }) => id === pointsId)!
  const moved = points.map(([x, y], node): Point => (node === 1 ? [x + 2, y] : [x, y]))
  const edits: SourceEdit[] = [
    { op: 'points', pointsId, points: moved, curve },
    { op: 'add', unitId: 'new', slot: 'osmGolf.greens', value: other!.value, pointLists: [] },
    { op: 'remove', unitId: other!.id },
  ]
  await submit(courseId, edits, before.traced)

  const after = await readCourse()
  const [now] = after.outlines('osmGolf.bunkers')
  expect(now![1]![0]).toBeCloseTo(moved[1]![0], 3)
  // Its neighbours share these nodes only while they are exactly the same.
  expect(now!.toSpliced(1, 1)).toEqual(points.toSpliced(1, 1))
  expect(after.outlines('osmGolf.greens')).toContainEqual(before.outlines('osmGolf.bunkers')[1])
  expect(await toldInHistory()).toEqual([
    expect.stringContaining('Bunkers | Bunker 1'),
    'Greens | Green 4 | Type: Bunker → Green',
  ])

  await putBack(courseId)
  const { traced } = await readCourse()
  expect(traced.sources).toEqual(before.traced.sources)
})

const near = (value: number) => expect.closeTo(value, 3)

type House = { points: unknown; roofFaces?: { points: unknown }[] }

test('what is reshaped after it became another kind, and lined up in the same draft, lies as drawn', async () => {
  const { traced, units, pointLists } = await readCourse()
  const { id: unitId, value } = units.find(({ slot }) => slot === 'osmGolf.fairways')!
  const { id: pointsId, points } = pointLists.find(({ id }) => id === pointsIdOf(value))!
  const moved = points.map(([x, y]): Point => [x + 30, y])
  const edits: SourceEdit[] = [
    { op: 'add', unitId: 'retyped', slot: 'osmGolf.greens', value, pointLists: [] },
    { op: 'remove', unitId },
    { op: 'points', pointsId, points: moved },
  ]
  const lines = edits.map(change => ({ change, origin: { part: 'map' } as const }))
  const posted = changesToPost(lines, new Map(), traced.sources).map(({ change }) => change)
  const aligned: DraftChange = { op: 'surveyOffset', offset: { x: 3, y: 2 }, from: null }
  await submit(courseId, [aligned, ...posted], traced)
  const after = await readCourse()
  expect(after.outlines('osmGolf.greens')).toContainEqual(moved.map(([x, y]) => [near(x), near(y)]))

  await putBack(courseId)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('a shape that became one kind and then another is there once that is submitted', async () => {
  const { traced, units, outlines } = await readCourse()
  const { id: unitId, value } = units.find(({ slot }) => slot === 'osmGolf.fairways')!
  const [outline] = outlines('osmGolf.fairways')
  const edits: SourceEdit[] = [
    { op: 'add', unitId: 'first', slot: 'osmGolf.greens', value, pointLists: [] },
    { op: 'remove', unitId },
    { op: 'add', unitId: 'second', slot: 'osmGolf.bunkers', value, pointLists: [] },
    { op: 'remove', unitId: 'first' },
  ]
  const lines = edits.map(change => ({ change, origin: { part: 'map' } as const }))
  const posted = changesToPost(lines, new Map(), traced.sources).map(({ change }) => change)
  await submit(courseId, posted, traced)
  expect((await readCourse()).outlines('osmGolf.bunkers')).toContainEqual(outline)

  await putBack(courseId)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('what players drew lies where they left it, however the map is lined up later', async () => {
  const { traced } = await readCourse()
  const drawn = ['osmGolf.greens', 'osmCtx.landcoverRings'] as const
  const edits = drawn.map((slot, index): SourceEdit => {
    const list = { id: `list-${slot}`, points: square(20, [300 + index * 50, 800]) }
    const points = { $pts: list.id }
    const value = slot === 'osmGolf.greens' ? points : { surface: 'beach', source: 'drawn', points }
    return { op: 'add', unitId: `drawn-${slot}`, slot, value, pointLists: [list] }
  })
  await submit(courseId, edits, traced)
  const before = await readCourse()
  const [cover] = before.units.filter(({ slot }) => slot === 'osmCtx.landcoverRings')
  const moved = square(20, [350, 900])
  const pointsId = pointsIdOf((cover!.value as { points: unknown }).points)!
  const aligned: DraftChange = { op: 'surveyOffset', offset: { x: 3, y: 2 }, from: null }
  await submit(courseId, [aligned, { op: 'points', pointsId, points: moved }], before.traced)

  const after = await readCourse()
  const [x, y] = before.outlines('osmGolf.greens').at(-1)![0]!
  expect(after.outlines('osmGolf.greens').at(-1)![0]).toEqual([near(x), near(y)])
  const now = after.pointLists.find(({ id }) => id === pointsId)!.points
  expect(now.slice(0, 4)).toEqual(moved.map(([x, y]) => [near(x), near(y)]))

  await putBack(courseId)
  await putBack(courseId, 2)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('a copied lake keeps the shore and the penalty area that it was sent with', async () => {
  const { traced, units, pointLists } = await readCourse()
  const { value } = units.find(({ slot }) => slot === 'osmCtx.waterRings')!
  const { points } = pointLists.find(({ id }) => id === pointsIdOf(value))!
  const stretches = points.map((at, node): WaterStretch => {
    return { at, banks: [node === 2 ? { edge: 'rocks', bank: 'fescue' } : null] }
  })
  const water: WaterRecord = { hazardType: 'yellow', edgeType: 'sand', stretches }
  const copy: SourceEdit = {
    op: 'add',
    unitId: 'copy',
    slot: 'osmCtx.waterRings',
    value: { $pts: 'outline' },
    pointLists: [{ id: 'outline', points, water }],
  }
  await submit(courseId, [copy], traced)
  const after = (await readCourse()).pointLists.findLast(one => one.water)!.water!
  expect(after).toMatchObject({ hazardType: 'yellow', edgeType: 'sand', id: expect.any(String) })
  expect(after.stretches![2]).toMatchObject({ banks: [{ edge: 'rocks', bank: 'fescue' }] })
  expect(after.stretches![3]).toMatchObject({ banks: [null] })
  await putBack(courseId)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('a new line says itself that it is out of bounds inside', async () => {
  const { traced } = await readCourse()
  const list = { id: 'line', points: square(20, [300, 800]) }
  const side = { key: 'boundary.mode', value: 'inner', shape: list.id }
  const edits: SourceEdit[] = [
    {
      op: 'add',
      unitId: 'drawn',
      slot: 'osmGolf.courseBoundary',
      value: { $pts: list.id },
      pointLists: [list],
    },
    { op: 'add', unitId: 'side', slot: 'groundSettings', value: side, pointLists: [] },
  ]
  await submit(courseId, edits, traced)
  expect((await readCourse()).pointLists.at(-1)!.boundary).toMatchObject({ inner: true })
  await putBack(courseId)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('the edge of a shore is set where the same draft has drawn it', async () => {
  const { traced, units, pointLists } = await readCourse()
  const { value } = units.find(({ slot }) => slot === 'osmCtx.waterRings')!
  const { id: pointsId, points, water } = pointLists.find(({ id }) => id === pointsIdOf(value))!
  const moved = points.map(([x, y]): Point => [x + 80, y])
  const edge = { op: 'waterStretch', waterId: water!.id!, at: moved[3]!, edge: 'reeds' } as const
  await submit(courseId, [edge, { op: 'points', pointsId, points: moved }], traced)
  const after = (await readCourse()).pointLists.find(({ id }) => id === pointsId)!
  const reeds = after.water!.stretches!.findIndex(({ banks }) => banks[0]?.edge === 'reeds')
  expect(reeds).toBe(3)
  await putBack(courseId)
  expect((await readCourse()).traced.sources).toEqual(traced.sources)
})

test('a width set at a node of a stream holds over the one that the map gives it', async () => {
  const { traced } = await readCourse()
  const points: Point[] = [
    [300, 700],
    [300, 800],
    [300, 900],
  ]
  const stream = { kind: 'stream', tags: { waterway: 'stream', width: '4' } }
  const value = { ...stream, points: { $pts: 'line' } }
  const slot = 'osmCtx.waterwayLines'
  const pointLists = [{ id: 'line', points }]
  await submit(courseId, [{ op: 'add', unitId: 'drawn', slot, value, pointLists }], traced)

  const mapped = await readCourse()
  const { id: unitId, value: read } = mapped.units.findLast(unit => unit.slot === slot)!
  const widened = { ...(read as object), widthsM: [null, 9, null] }
  await submit(courseId, [{ op: 'unit', unitId, value: widened }], mapped.traced)

  const after = (await readCourse()).units.find(({ id }) => id === unitId)!
  const { tags, widthSamples } = after.value as WaterwayLine
  const built = halfWidths(points, { osmTags: tags, widthSamples })
  expect(built).toEqual([near(2), near(4.5), near(2)])
})

// A square with one rounded corner, in a place of its own.
function drawn(index: number, pointsId: string): NewPointList {
  const [x, y] = [150 + (index % 8) * 60, 200 + Math.floor(index / 8) * 60]
  const points: Point[] = [
    [x, y],
    [x + 20, y],
    [x + 20, y + 20],
    [x, y + 20],
  ]
  const handles: Point[] = [
    [x + 8, y - 4],
    [x + 14, y - 4],
  ]
  const curve = { curveEnabled: true, bezierControls: [handles, [], [], []] }
  return { id: pointsId, points, curve }
}

const readInto = new Map<string, string>([
  // Around none of the holes, it is another course's.
  ['osmGolf.courseBoundary', 'osmGolf.otherBoundaries'],
  // Only the map's own rough is a surface of the golf.
  ['osmGolf.roughs', 'groundBands'],
])

const everyDrawing = layerKinds
  .flatMap(({ draw }) => draw)
  .filter(({ slot }) => slot !== 'osmCtx.landmarks')

test('whatever can be drawn comes back as it was drawn, and goes with its version', async () => {
  const before = await readCourse()
  const sent = everyDrawing.map(({ label, slot, geometry, value }, index) => {
    const list = drawn(index, `points-${index}`)
    if (geometry === 'line') list.curve!.bezierControls!.pop()
    const made = value(list.id, list.points[0]!)
    const edit: SourceEdit = {
      op: 'add',
      unitId: `unit-${index}`,
      slot,
      value: made,
      pointLists: [list],
    }
    return { label, slot, list, edit, value: made }
  })
  const settings: SourceEdit[] = sent.map(({ list }, index) => ({
    op: 'add',
    unitId: `name-${index}`,
    slot: 'groundSettings',
    value: { key: 'shape.name', value: `Shape ${index}`, shape: list.id },
    pointLists: [],
  }))
  const edits = [...sent.map(({ edit }) => edit), ...settings]
  await submit(courseId, edits, before.traced)

  const after = await readCourse()
  const { referenceImages } = await call(`/api/directory/${courseId}/editor`)
  const isNear = (a: Point | undefined, b: Point) =>
    a !== undefined && Math.hypot(a[0] - b[0], a[1] - b[1]) < 0.01
  for (const [index, { label, slot, list, value }] of sent.entries()) {
    const found = after.pointLists.find(({ points }) => isNear(points[0], list.points[0]!))
    expect(found, label).toBeDefined()
    expect(
      list.points.every((point, node) => isNear(found!.points[node], point)),
      label,
    ).toBe(true)
    expect(found!.curve?.bezierControls?.[0]?.[0]?.[0], label).toBeCloseTo(
      list.curve!.bezierControls![0]![0]![0],
      2,
    )
    const users = after.units.filter(unit => collectPointListRefs(unit.value).has(found!.id))
    expect(
      users.map(unit => unit.slot),
      label,
    ).toContain(readInto.get(slot) ?? slot)
    const { surface, type } = value as { surface?: string; type?: string }
    expect(users[0]!.value, label).toMatchObject({
      ...(surface && { surface }),
      ...(type && { type }),
    })
    const name = { key: 'shape.name', value: `Shape ${index}`, shape: found!.id }
    expect(referenceImages).toContainEqual(expect.objectContaining({ value: name }))
  }

  await putBack(courseId)
  const last = await readCourse()
  expect(last.traced.sources).toEqual(before.traced.sources)
})

describe('a mapped bridge', () => {
  const readRoads = () =>
    readCourse(greatHeath, ({ map, ...rows }) => ({
      ...rows,
      map: { roads: map!.roads! },
      golf: [],
      treeTiles: [],
    }))

  test.each([
    ['that is a road of its own', 'tagged'],
    ['that is marked on its road', 'synth'],
  ])('%s is kept as it was edited, until that is put back', async (_, origin) => {
    const before = await readRoads()
    const bridgesOf = ({ units, pointLists }: typeof before) =>
      units
        .filter(({ slot }) => slot === 'osmCtx.bridges')
        .map(({ id, value }) => ({ id, ...(value as TracedBridge) }))
        .filter(bridge => bridge.origin === origin)
        .map(bridge => ({
          ...bridge,
          outline: pointLists.find(({ id }) => id === pointsIdOf(bridge.points))!,
        }))
    const [moved, retyped, deleted, ...others] = bridgesOf(before)
    const { id: pointsId, points } = moved!.outline
    const to = points.map(([x, y]): Point => [x + 6, y - 2])
    const { id: unitId, outline, ...value } = retyped!
    const kind = value.kind === 'path_bridge' ? 'road_bridge' : 'path_bridge'
    const { id: movedId, outline: __, ...movedValue } = moved!
    const tags = { ...movedValue.tags, 'bridge:name': 'Swilcan; 5 %, old' }
    const roads = before.units.filter(({ slot }) => slot === 'osmCtx.roadLines')
    const repaved = [moved!, deleted!].map(({ sourceIndex }): SourceEdit => {
      const road = roads[sourceIndex]!
      return { op: 'unit', unitId: road.id, value: { ...(road.value as object), surface: 'dirt' } }
    })
    const edits: SourceEdit[] = [
      { op: 'points', pointsId, points: to },
      { op: 'unit', unitId: movedId, value: { ...movedValue, tags } },
      // The road is sent as the page has it, with its bridges as they were.
      ...repaved,
      { op: 'unit', unitId, value: { ...value, kind } },
      // Whoever moves a bridge may delete it all the same.
      { op: 'points', pointsId: deleted!.outline.id, points: deleted!.outline.points.slice(0, 2) },
      { op: 'remove', unitId: deleted!.id },
    ]
    await submit(greatHeath, edits, before.traced)

    const after = await readRoads()
    const [first, second, ...rest] = bridgesOf(after)
    expect(first!.outline.points).toEqual(to.map(([x, y]) => [near(x), near(y)]))
    expect(first!.tags?.['bridge:name']).toBe(tags['bridge:name'])
    expect(second).toMatchObject({ kind, outline })
    expect(rest.map(({ id }) => id)).toEqual(others.map(({ id }) => id))

    await putBack(greatHeath)
    expect((await readRoads()).traced.sources).toEqual(before.traced.sources)
  })
})

test('a measured roof moves with its house', async () => {
  const read = async () => {
    const { traced, units, pointLists } = await readCourse(greatHeath, rows => ({
      ...rows,
      map: { buildings: rows.map!.buildings! },
      golf: [],
      treeTiles: [],
    }))
    const house = units.map(({ value }) => value as House).find(({ roofFaces }) => roofFaces)!
    const listOf = (ref: unknown) => pointLists.find(({ id }) => id === pointsIdOf(ref))!
    return { traced, outline: listOf(house.points), roof: listOf(house.roofFaces![0]!.points) }
  }
  const { traced, outline, roof } = await read()
  const move = ([x, y]: Point): Point => [x + 30, y - 12]
  const points = outline.points.map(move)
  await submit(greatHeath, [{ op: 'points', pointsId: outline.id, points }], traced)
  expect((await read()).roof.points).toEqual(roof.points.map(point => move(point).map(near)))
  await putBack(greatHeath)
  expect((await read()).traced.sources).toEqual(traced.sources)
})

test('ground cover that was moved goes back to where it was', async () => {
  const read = () =>
    readCourse(greatHeath, ({ map, ...rows }) => ({
      ...rows,
      map: { landcover: map!.landcover! },
      golf: [],
      treeTiles: [],
    }))
  const { traced, units, pointLists } = await read()
  const [pointsId] = collectPointListRefs(
    units.find(({ slot }) => slot === 'osmCtx.landcoverRings')!.value,
  )
  const { points } = pointLists.find(({ id }) => id === pointsId)!
  const moved = points.map(([x, y]): Point => [x + 9, y])
  await submit(greatHeath, [{ op: 'points', pointsId: pointsId!, points: moved }], traced)
  expect((await read()).traced.sources).not.toEqual(traced.sources)
  await putBack(greatHeath)
  expect((await read()).traced.sources).toEqual(traced.sources)
})

test('an island stays when the fairway around it goes or becomes something else', async () => {
  const read = () => readCourse(greatHeath, rows => ({ ...rows, map: {}, treeTiles: [] }))
  const before = await read()
  const { traced, units, pointLists } = before
  const shapeOf = ({ value }: (typeof units)[number]) =>
    pointLists.find(({ id }) => id === pointsIdOf(value))!.shape!.shapeId
  const [gone, changed] = units
    .filter(({ slot }) => slot === 'osmGolf.islands.fairways')
    .map(
      island =>
        units.find(unit => unit.slot === 'osmGolf.fairways' && shapeOf(unit) === shapeOf(island))!,
    )
  const { id: unitId, value } = changed!
  const edits: SourceEdit[] = [
    { op: 'remove', unitId: gone!.id },
    { op: 'add', unitId: 'new', slot: 'osmGolf.greens', value, pointLists: [] },
    { op: 'remove', unitId },
  ]
  await submit(greatHeath, edits, traced)
  const after = await read()
  expect(after.outlines('osmGolf.islands.greens')).toEqual([])
  expect(after.outlines('osmGolf.islands.fairways')).toEqual(
    expect.arrayContaining(before.outlines('osmGolf.islands.fairways')),
  )
  // What is set for them goes by these names.
  expect(after.units).toEqual(
    expect.arrayContaining(units.filter(({ slot }) => slot === 'osmGolf.islands.fairways')),
  )

  await putBack(greatHeath)
  expect((await read()).traced.sources).toEqual(traced.sources)
})

test('history tells a tee that was deleted in its fairway as one change, as the draft does', async () => {
  const read = () => readCourse(greatHeath, rows => ({ ...rows, map: {}, treeTiles: [] }))
  const { traced, units } = await read()
  const [opening, tee] = [...hiddenOpenings(traced.sources)].find(
    ([, { slot }]) => slot === 'osmGolf.tees',
  )!
  const sameOutline = units.filter(({ value }) => pointListOf(value) === pointListOf(tee.value))
  const gone = [...sameOutline.map(({ id }) => id), opening]
  await submit(
    greatHeath,
    gone.map(unitId => ({ op: 'remove', unitId })),
    traced,
  )
  const { items }: HistoryPage = await call(`/api/course-history/${greatHeath}`)
  expect(items[0]!.changes).toMatchObject([{ field: 'deleted', subject: { kind: 'Tee' } }])

  await putBack(greatHeath)
  expect((await read()).traced.sources).toEqual(traced.sources)
})

test('the islands in a lake stay when it goes, as it may have been cut in two', async () => {
  const read = () =>
    readCourse(greatHeath, ({ map, ...rows }) => ({
      ...rows,
      map: { water: map!.water! },
      golf: [],
      treeTiles: [],
    }))
  const { traced, units, pointLists, outlines } = await read()
  const elementOf = ({ value }: (typeof units)[number]) => {
    const ids = collectPointListRefs(value)
    return pointLists.find(({ id }) => ids.has(id))!.osmSource!.elementRef
  }
  const island = units.find(({ slot }) => slot === 'osmCtx.waterIslandRings')!
  const lake = units.find(
    unit => unit.slot === 'osmCtx.waterRings' && elementOf(unit) === elementOf(island),
  )!
  await submit(greatHeath, [{ op: 'remove', unitId: lake.id }], traced)
  const after = await read()
  expect(after.units.map(({ id }) => id)).not.toContain(lake.id)
  expect(after.outlines('osmCtx.waterIslandRings')).toEqual(outlines('osmCtx.waterIslandRings'))

  await putBack(greatHeath)
  expect((await read()).traced.sources).toEqual(traced.sources)
})

/** The latest version as a page shows it. */
async function toldInHistory(version = 0) {
  const { traced } = await readCourse()
  const { input, layouts, referenceImages } = await call(`/api/directory/${courseId}/editor`)
  const sources = { ...traced.sources, units: [...traced.sources.units, ...referenceImages] }
  const stored = projectSourcesToLayout(sources, { input, layouts })
  const namer = shapeRowNamer({ drafted: stored, sources })
  const rowLabels = { holeNumbers: new Map(), teeNames: new Map(), yardageRows: new Map() }
  const { items }: HistoryPage = await call(`/api/course-history/${courseId}`)
  return toldTogether(items[version]!.changes).map(changes => {
    const context = { namer, rowLabels, sources }
    const { group, row, text } = historyChangeWords(changes[0]!, context, changes)
    return [group.label, row.title, text].join(' | ')
  })
}

test('history calls a shape what the draft called it, also once it is deleted', async () => {
  const { traced, units, pointLists } = await readCourse()
  const unitOf = (slot: string) => units.find(unit => unit.slot === slot)!
  const outlineOf = (slot: string) => [...collectPointListRefs(unitOf(slot).value)][0]!
  const moved = (slot: string): SourceEdit => {
    const { id, points } = pointLists.find(list => list.id === outlineOf(slot))!
    return { op: 'points', pointsId: id, points: points.map(([x, y]) => [x + 3, y]) }
  }
  const { id: house, value } = unitOf('osmCtx.houseRings')
  const name = { key: 'shape.name', value: 'The Coffin', shape: outlineOf('osmGolf.fairways') }
  const edits: SourceEdit[] = [
    moved('osmGolf.greens'),
    moved('osmCtx.waterRings'),
    { op: 'unit', unitId: house, value: { ...(value as object), type: 'barn' } },
    { op: 'add', unitId: 'name', slot: 'groundSettings', value: name, pointLists: [] },
    { op: 'remove', unitId: unitOf('osmGolf.bunkers').id },
    { op: 'remove', unitId: unitOf('osmCtx.roadLines').id },
  ]
  await submit(courseId, edits, traced)
  expect(await toldInHistory()).toEqual([
    'Greens | Green 1 | Moved 3 m east',
    'Water | Lake 1 | Reshaped',
    'Buildings | Clubhouse | Building type: Clubhouse → Barn',
    'Fairways | The Coffin | Name: (none) → The Coffin',
    'Bunker | Bunker 1 | Deleted',
    'Road | Road 1 | Deleted',
  ])

  // Somebody else names it, and knew of no name.
  const other = { ...name, value: 'The Spire' }
  const naming = { op: 'add', unitId: 'other', slot: 'groundSettings', value: other } as const
  await submit(courseId, [{ ...naming, pointLists: [] }], traced)
  expect(await toldInHistory()).toEqual(['Fairways | The Spire | Name: The Coffin → The Spire'])
})

test('what a version added keeps its name once it is gone', async () => {
  const { traced, units, pointLists } = await readCourse()
  const drawn = (surface: string): SourceEdit => {
    const { slot, value } = drawTargetFor(surface)!
    const pointLists = [{ id: `outline ${surface}`, points: square(40, [600, 200]) }]
    return { op: 'add', unitId: surface, slot, value: value(pointLists[0]!.id, [0, 0]), pointLists }
  }
  const osmTags = customAssetTags({
    ...{ key: 'bench', yawDeg: 0, scale: 1, contentHash: 'h' },
    assetId: 'a55e7000-0000-4000-8000-000000000001',
  })
  const model = { type: 'customAsset', point: [500, 500], tags: osmTags }
  const { water } = pointLists.find(list => list.water)!
  const ground = { row: 1, terrainId: 't', deltasCm: [30], from: null }
  const scan = { key: 'pictures/scan.png', label: 'Scan', widthM: 900 }
  const changes: DraftChange[] = [
    drawn('beach'),
    drawn('lake'),
    { op: 'add', unitId: 'model', slot: 'osmCtx.landmarks', value: model, pointLists: [] },
    { op: 'add', unitId: 'scan', slot: 'referenceImages', value: scan, pointLists: [] },
    { op: 'water', waterId: water!.id!, field: 'kind', value: 'lake', from: 'pond' },
    { op: 'groundBlock', col: 2, ...ground },
    { op: 'groundBlock', col: 3, ...ground },
  ]
  await submit(courseId, changes, traced)
  expect(await toldInHistory()).toEqual([
    'Land cover | Beach 1 | Added',
    'Water | Lake 2 | Added',
    'Custom assets | Fairway bench | Placed',
    'Picture | Picture scan | Added',
    'Water | Lake 1 | Kind: Pond → Lake',
    'Made in the game | Ground reshaped in the game | Ground reshaped in the game: about 32 m²',
  ])

  const now = await readCourse()
  const gone = now.units.filter(
    ({ id, slot }) => slot === 'osmCtx.waterRings' || !units.some(unit => unit.id === id),
  )
  const removals = gone.map(({ id }) => ({ op: 'remove' as const, unitId: id }))
  await submit(courseId, removals, now.traced)
  expect(await toldInHistory()).toContain('Custom assets | Fairway bench | Taken off')
  const titles = (await toldInHistory(1)).map(line => line.split(' | ')[1])
  expect(titles.slice(0, 4)).toEqual(['Beach 1', 'Lake 2', 'Fairway bench', 'Picture scan'])
})

test('a new type of a shape that somebody has deleted meanwhile is asked about, and not lost', async () => {
  const { traced, units, outlines } = await readCourse()
  const { id: unitId, value } = units.find(({ slot }) => slot === 'osmGolf.fairways')!
  const [outline] = outlines('osmGolf.fairways')
  const { revision: baseRevision } = await call(`/api/directory/${courseId}/editor/draft`)
  await submit(courseId, [{ op: 'remove', unitId }], traced)
  const retype = (seen: object) => {
    const added = { op: 'add', unitId: 'late', slot: 'osmGolf.bunkers', value, pointLists: [] }
    const changes = [added, { op: 'remove', unitId, ...seen }] as DraftChange[]
    const changeset = { baseRevision, ...withRows(changes, traced) }
    return call(`/api/directory/${courseId}/changesets`, changeset)
  }
  await expect(retype({})).rejects.toThrow('"current":true')
  await retype({ from: true })
  expect((await readCourse()).outlines('osmGolf.bunkers')).toContainEqual(outline)
})
