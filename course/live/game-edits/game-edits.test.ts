import { expect, test } from 'vitest'
import { buildingMeshes } from '../../catalogs/buildings/building-meshes'
import { lookChoicesFor } from '../../catalogs/look/course-look'
import type { DraftChange, LayoutAdd, LayoutMove } from '../../draft/changes/draft-change'
import { emptyMapHistory, pushMapBatch } from '../../draft/changes/map-history'
import { gameEditsTakenRecords, takeBackMessages } from '../../draft/content/game-edits-taken'
import type { Point } from '../../geometry/point'
import { applySourceEdits } from '../../sources/document/apply-source-edits'
import type {
  PreparedSources,
  SourceEdit,
  SourceUnit,
} from '../../sources/document/prepared-sources'
import { canvasProjectorOf } from '../../sources/trace/canvas-datum'
import { type CanvasBlock, canvasBlockKey, type GridBlock } from '../ground-grid'
import { convertGameEdits } from './convert-game-edits'
import { groundKeeper, layoutContextFor } from './draft-context'
import type { GameEditContext, GameRock } from './edit-context'
import { canvasToGame, type GameEdit, packageFrameOf } from './game-edit'
import { leadingEditRun } from './leading-run'
import { mergeLayoutMoves } from './merge-layout-moves'
import { houseModelChanges } from './placed-things'
import { takeBackGameEdits } from './take-back-game-edits'

// The studio's canvas lies 10 m east of the package's, and the map 3 m beside the ground.
const shift = { x: 3, y: -1 }
const projection = {
  center: [8.9, 49.1] as Point,
  canvasSizeMeters: 1000,
  osmShiftMeters: shift,
}
const frame = { ...packageFrameOf(projection), canvasSize: 1020, outerCanvasSize: 1020 }
const toStudio = ([x, y]: Point) => [expect.closeTo(x + 10, 4), expect.closeTo(y + 10, 4)]
const inGame = (x: number, y: number) => [...canvasToGame([x, y], 1000), 55]

const key = '0a1b2c3d-0000-4000-8000-0123456789ab'
const house = buildingMeshes.find(({ type }) => type === 'house')!
const barn = buildingMeshes.find(({ type }) => type !== 'house')!

const sources = (...units: SourceUnit[]): PreparedSources => ({
  version: 1,
  context: {},
  units,
  pointLists: [
    {
      id: 'outline',
      osmRef: 'way/7',
      points: [
        [100, 100],
        [110, 100],
        [110, 120],
      ],
    },
    { id: 'sand', points: [[0, 0]], look: { bunkerLipCm: 20 } },
  ],
})

const building: SourceUnit = {
  id: 'house-unit',
  slot: 'osmCtx.houseRings',
  value: { points: { $pts: 'outline' }, type: 'house', building: { id: 'ROW' }, note: null },
}

const contextOf = (fields: Partial<GameEditContext> = {}): GameEditContext => {
  let ids = 0
  return {
    projection,
    elementOf: () => null,
    lookOf: () => null,
    sources: sources(building),
    frame,
    newId: () => `new-${++ids}`,
    rowOfShape: id => (id === 'Green_1' ? { table: 'golf_shapes', id: 'g' } : null),
    listOfShape: id => (id === 'Bunker_1' ? 'sand' : null),
    treeAt: () => null,
    areaOf: () => null,
    areaRefFor: name => name,
    assignedSpeciesOf: () => null,
    rockOf: () => null,
    rockAt: () => null,
    ground: null,
    ...fields,
  }
}

const edit = (kind: string, fields: object, seq = 1): GameEdit => ({ seq, kind, ...fields })
const convert = (edits: GameEdit | GameEdit[], fields?: Partial<GameEditContext>) =>
  convertGameEdits([edits].flat(), contextOf(fields))

test('a look that changes twice in a run: the second change knows the first', () => {
  const [first = '', second = ''] = lookChoicesFor('teeMarker')
  const looks = [first, second].map((value, index) =>
    edit('courseLook', { field: 'teeMarker', value }, 5 + index),
  )
  expect(convert(looks, { lookOf: () => 'before' })).toEqual({
    changes: [
      { op: 'look', field: 'teeMarker', value: first, from: 'before' },
      { op: 'look', field: 'teeMarker', value: second, from: first },
    ],
    madeBy: [[5], [6]],
    dropped: [],
  })
})

test('a building turns about the place where it stood with its roof, and changes its model', () => {
  const move = edit('building', {
    op: 'move',
    buildingRow: 'row',
    fromWorldLocation: inGame(90, 90),
    worldLocation: inGame(200, 200),
    fromYawDeg: 10,
    yawDeg: 100,
  })
  expect(convert(move).changes).toEqual([
    {
      op: 'points',
      pointsId: 'outline',
      points: [
        [210, 210],
        [210, 220],
        [190, 220],
      ].map(point => point.map(value => expect.closeTo(value, 3))),
    },
  ])
  const tags = { 'roof:shape': 'gabled', 'roof:direction': 'E' }
  const gabled = { ...building, value: { ...(building.value as object), tags } }
  expect(convert(move, { sources: sources(gabled) }).changes[1]).toMatchObject({
    value: { tags: { 'roof:direction': '180' } },
  })

  const model = (fields: object) => convert(edit('houseModel', { osmRef: 'way/7', ...fields }))
  expect(model({ mesh: house.mesh, scheme: null }).changes).toEqual([
    {
      op: 'unit',
      unitId: 'house-unit',
      value: {
        points: { $pts: 'outline' },
        type: 'house',
        building: { id: 'ROW' },
        mesh: house.mesh,
      },
    },
  ])
  expect(model({ mesh: null, scheme: null })).toEqual({ changes: [], dropped: [], madeBy: [] })
  const wrong = `${barn.mesh} is a ${barn.type}, and this building is a house`
  expect(model({ mesh: barn.mesh }).dropped).toEqual([{ seq: 1, reason: wrong }])
})

test('what is placed in the game stands in the sources where the game shows it', () => {
  const place = { key, worldLocation: inGame(50, 60), yawDeg: 30, scale: 2 }
  const footprint = [inGame(0, 0), inGame(9, 0), inGame(9, 9)]
  const { changes } = convert([
    edit('placement', { ...place, op: 'add', objectType: 'bench', aboveGroundM: 1.234 }),
    edit('building', { op: 'add', key: key.toUpperCase(), mesh: house.mesh, footprint }, 2),
  ])
  const outline = '0a1b2c3d-0000-4000-8000-fedcba987654'
  expect(changes).toMatchObject([
    {
      op: 'add',
      unitId: key,
      slot: 'osmCtx.landmarks',
      value: {
        type: 'bench',
        point: toStudio([50, 60]),
        tags: { key, yaw: '30', scale: '2', aboveGround: '1.23' },
      },
    },
    {
      op: 'add',
      value: { points: { $pts: outline }, type: 'house', mesh: house.mesh },
      pointLists: [{ id: outline, points: [toStudio([0, 0]), toStudio([9, 0]), toStudio([9, 9])] }],
    },
  ])

  const placed = applySourceEdits(sources(building), [changes[0] as SourceEdit])
  // The game has it a little beside.
  const turn = { ...place, op: 'move', worldLocation: inGame(50.004, 60), yawDeg: 40 }
  const turned = edit('placement', { ...turn, key: key.toUpperCase() })
  expect(convert(turned, { sources: placed }).changes).toMatchObject([
    {
      op: 'unit',
      unitId: key,
      value: { point: toStudio([50, 60]), tags: { key, yaw: '40', scale: '2' } },
    },
  ])
  const removed = edit('placement', { op: 'remove', key })
  expect(convert(removed, { sources: placed }).changes).toEqual([{ op: 'remove', unitId: key }])
})

const laid: GameRock = { lon: 1, lat: 2, diameterM: 3, heightM: 1, yawDeg: 5 }
const at = { worldLocation: inGame(5, 5), fromWorldLocation: inGame(4, 4) }

test('trees and rocks', () => {
  const rocks = (rock: GameRock, kind: string) =>
    convert(edit(kind, { ...at, category: 'Rocks' }), { rockAt: () => rock }).changes.map(
      change => change.op === 'rock' && change.edit,
    )
  expect(rocks(laid, 'move')).toMatchObject([
    { op: 'removeLaid', lon: 1, sourceRef: '' },
    {
      op: 'add',
      ref: expect.stringMatching(/^new:rock:game-1-\d+$/),
      diameterM: 3,
      kind: 'boulder',
    },
  ])
  expect(rocks({ ...laid, id: 'r' }, 'remove')).toEqual([{ op: 'remove', id: 'r' }])

  const trees = (kind: string, fields: object, context: Partial<GameEditContext> = {}) =>
    convert(edit(kind, { ...at, category: 'Trees', ...fields }), context).changes.map(
      change => change.op === 'tree' && change.edit,
    )
  const planted = { lon: expect.any(Number), lat: expect.any(Number) }
  expect(trees('add', { heightM: 80, species: 'Palm of Atlantis' })).toEqual([
    { op: 'add', ref: expect.stringMatching(/^new:tree:game-1-\d+$/), tree: planted },
  ])
  const found = { treeAt: () => 't', hasTree: () => false, assignedSpeciesOf: () => 'Oak' }
  expect(trees('move', { sourceId: 'unknown' }, found)).toEqual([
    { op: 'species', id: 't', species: 'Oak', fromMix: true },
    { op: 'move', id: 't', ...planted },
  ])
  expect(trees('move', { restyle: true, heightM: 7.77 }, found)).toEqual([
    { op: 'size', id: 't', heightM: 7.8, crownM: null },
  ])
})

test("bunkers take the game's settings, and a new style brings its own lip", () => {
  const ownLip: SourceUnit = {
    id: 'own-lip',
    slot: 'groundSettings',
    value: { key: 'bunkers.lipCm', value: 50, shape: 'sand' },
  }
  const shapeIds = ['Bunker_1', 'Bunker_1']
  const set = (fields: object) =>
    convert(edit('groundSetting', fields), { sources: sources(ownLip) }).changes
  expect(set({ key: 'bunkers.style', value: 'links', shapeIds })).toMatchObject([
    { op: 'add', value: { key: 'bunkers.style', value: 'links', shape: 'sand' } },
    { op: 'unit', unitId: 'own-lip', value: { key: 'bunkers.lipCm', value: null } },
  ])
  // The bunker's own look has a lip, against which the cleared setting must stand.
  expect(set({ key: 'bunkers.lipCm', value: null, shapeIds })).toMatchObject([
    { op: 'unit', unitId: 'own-lip', value: { value: null } },
  ])
  expect(set({ key: 'bunkers.style', value: 'links' })).toMatchObject([
    { op: 'add', value: { key: 'bunkers.style', value: 'links' } },
    { op: 'add', value: { key: 'bunkers.lipCm', value: null } },
  ])
})

test.each([
  ['unknown_house_mesh', { mesh: 'Hut' }],
  ['unknown_house_scheme', { scheme: 'Pink' }],
  ['house_mesh_wrong_type', { osmRef: 'way/7', mesh: barn.mesh }],
  ['house_not_found', { buildingRow: 'b' }],
])('a building that cannot be changed fails with %s', (code, fields) => {
  expect(() => houseModelChanges(sources(building), edit('houseModel', fields))).toThrow(
    expect.objectContaining({ code }),
  )
})

test.each<[kind: string, fields: object, reason: string, context?: Partial<GameEditContext>]>([
  ['moveElement', { elementKey: 'x' }, 'That tee, aim point or pin is no longer on the course'],
  ['courseLook', { field: 'x', value: 'y' }, 'x does not take y'],
  ['houseModel', { mesh: 'Hut' }, 'No building model is called Hut'],
  ['houseModel', { scheme: 'Pink' }, 'No building colour is called Pink'],
  ['houseModel', { buildingRow: 'b' }, 'The course draws no building from building b'],
  ['houseModel', { key: 'k' }, 'The course draws no building from the building placed as k'],
  ['houseModel', {}, "The course's map isn't open yet", { sources: null }],
  [
    'groundBlock',
    { bx: 1, by: 1, deltasCm: [], terrainId: 't' },
    "The course's ground isn't open yet",
  ],
  ['shapeSetting', { attribute: 'fill' }, 'fill is not a shape setting'],
  ['shapeSetting', { attribute: 'data-smooth', value: '[1]' }, 'data-smooth must be a JSON object'],
  [
    'shapeSetting',
    { attribute: 'data-smooth', value: '{}', shapeIds: ['Tree'] },
    "That shape is not one of the map's, so it takes no setting",
  ],
  ['groundSetting', { key: 'bunkers.style', value: null }, 'null is not a bunker style'],
  ['groundSetting', { key: 'bunkers.lipCm' }, "A bunker's lip must be 0 to 150 cm"],
  [
    'groundSetting',
    { key: 'bunkers.extraDepthM', value: 3 },
    "A bunker's extra depth must be -1 to 2 m",
  ],
  [
    'groundSetting',
    { key: 'paths.widthM', value: 3 },
    'paths.widthM is not a setting the game can file',
  ],
  ['placement', { key: 'k' }, 'That placement has no key'],
  ['placement', { key, worldLocation: [0, Number.NaN] }, 'That placement is nowhere on the course'],
  ['placement', { key, worldLocation: [0, 1e12] }, 'That placement is nowhere on the course'],
  [
    'moveElement',
    { elementKey: 'pin', canvasX: 1e9, canvasY: 0 },
    "Greenloft couldn't read that edit",
    { elementOf: () => ({ key: 'pin', kind: 'pin', label: null, holeNumber: 1, at: laid }) },
  ],
  [
    'placement',
    { key, op: 'add', worldLocation: [0, 0] },
    'That placement names no asset of yours',
  ],
  [
    'placement',
    { key, worldLocation: [0, 0], yawDeg: 3601 },
    "A turn of 3601 degrees can't be kept",
  ],
  [
    'placement',
    { key, worldLocation: [0, 0], yawDeg: 0, scale: 0 },
    'An asset is 0.01-100 times its size',
  ],
  ['building', { op: 'add', mesh: 'Hut' }, "Hut isn't one of the game's buildings"],
  ['building', { op: 'add', mesh: house.mesh }, 'That building has no footprint to draw'],
  ['building', { op: 'move' }, "That building isn't one of the map's any more"],
  ['landmark', { worldLocation: [0, 0] }, 'That landmark is nowhere on the course'],
  [
    'landmark',
    { worldLocation: [0, 0], yawDeg: 1 },
    "That landmark isn't one of the map's any more",
  ],
  ['add', { category: 'Ponds', ...at }, "Ponds placed in the game can't go into the draft yet"],
  ['add', { category: 'Rocks', ...at }, "A rock placed in the game can't go into the draft yet"],
  ['move', { category: 'Rocks', ...at }, "That rock isn't one of the map's any more"],
  [
    'move',
    { category: 'Rocks', ...at },
    "Wood laid on the course can't be moved yet",
    { rockAt: () => ({ ...laid, kind: 'log' }) },
  ],
  ['remove', { category: 'Trees', ...at }, "That tree isn't one of the map's any more"],
  ['treeArea', { spacingM: 5, polygons: [7] }, "Greenloft couldn't read that edit"],
  ['overlong', {}, "Greenloft couldn't read that edit"],
  [
    'treeArea',
    {
      spacingM: 0,
      polygons: [
        [
          [
            [0, 0],
            [1e5, 0],
            [0, 1e5],
          ],
        ],
      ],
    },
    'An area of 20,000,000,000 trees: at most 3,000 at once, so draw a smaller one or space them wider.',
  ],
])('%s %j is refused, and the next edit is taken', (kind, fields, reason, context = {}) => {
  const next = edit('shapeSetting', {
    attribute: 'data-smooth',
    value: '{}',
    shapeIds: ['Green_1', 'Green_1'],
  })
  const { changes, dropped } = convert([edit(kind, fields, 8), { ...next, seq: 9 }], context)
  expect(dropped).toEqual([{ seq: 8, reason }])
  expect(changes).toHaveLength(1)
})

test('runs end before a thing that was touched already, an undo, or ground that is not known', () => {
  const ground = edit('groundBlock', {})
  const look = edit('courseLook', {})
  const setting = edit('groundSetting', {})
  const undo = edit('undo', { undoSeq: 1 })
  const build = (fields: object) => edit('building', fields)
  const tree = (kind: string, x: number, fromX = x) =>
    edit(kind, { worldLocation: [x, 0, 0], fromWorldLocation: [fromX, 0, 0] })
  const lengths = (edits: GameEdit[], hasGround = true) =>
    leadingEditRun(edits, ({ kind }) => hasGround || kind !== 'groundBlock').length
  expect(lengths([])).toBe(0)
  expect(lengths([undo, undo, look])).toBe(2)
  expect(lengths([look, undo])).toBe(1)
  expect(lengths([look, ground, look], false)).toBe(1)
  expect(lengths([look, ground, ground])).toBe(3)
  expect(lengths([setting, look, setting])).toBe(2)
  expect(
    lengths([build({ key: 'A' }), build({ key: 'b' }), edit('houseModel', { key: 'a' })]),
  ).toBe(2)
  const areas = ['7', '8'].map(ref => edit('treeArea', { ref }))
  expect(lengths([...areas, edit('treeAreaRemove', { areaId: '7' })])).toBe(2)
  expect(lengths([build({ buildingRow: 'r', osmRef: 'w' }), build({ osmRef: 'w' })])).toBe(1)
  expect(lengths([tree('add', 0), tree('add', 100), tree('move', 900, 100)])).toBe(2)
  expect(lengths([tree('move', 900, 0), tree('remove', 500), tree('remove', 900)])).toBe(2)
})

test('an element that the game moves twice keeps one change, from where it first stood', () => {
  const hole = {
    holeNumber: 1,
    par: 4,
    handicapIndex: 1,
    teeBoxes: [{ id: '', type: 'teeBox' as const, x: 100, y: 100, label: 'Blue' }],
    aimPoint: null,
    pins: [],
  }
  const add: LayoutAdd = {
    op: 'layoutAdd',
    kind: 'pin',
    holeNumber: 1,
    at: { lon: 8.9, lat: 49.1 },
  }
  let layout: DraftChange[] = [add]
  const move = (elementKey: string, x: number) => {
    const { elementOf } = layoutContextFor(projection, [hole], layout)
    const moved = edit('moveElement', { elementKey, canvasX: x, canvasY: 100 })
    const { changes } = convert(moved, { elementOf })
    const merged = mergeLayoutMoves(layout, changes as LayoutMove[])
    layout = merged.layout
    return gameEditsTakenRecords([moved], changes, [[1]], merged.pairs)
  }
  move('tee-1-Blue', 150)
  const records = move('tee-1-Blue', 200)
  move('draft-added-0', 300)
  const toCanvas = canvasProjectorOf(projection, false)
  const placesX = layout.map(change => {
    const { at, to, from } = change as Partial<
      Pick<LayoutAdd, 'at'> & Pick<LayoutMove, 'to' | 'from'>
    >
    return [at, to, from].flatMap(place =>
      place ? Math.round(toCanvas(place.lon, place.lat)[0]) : [],
    )
  })
  expect(placesX).toEqual([[300], [200, 100]])

  const log = new Map(records.map(record => [record.seq, record]))
  const draft = { layout, look: new Map(), map: null }
  const undone = takeBackGameEdits([edit('undo', { undoSeq: 1 }, 2)], log, draft)
  expect(undone).toMatchObject({ dropped: [], layoutChanged: true })
  const to = (undone.draft.layout[1] as LayoutMove).to
  expect(toCanvas(to.lon, to.lat)[0]).toBeCloseTo(150, 3)
  expect(undone.log.get(1)?.state).toBe('undone')
})

test('an undo says why it can do nothing, once', () => {
  const change: DraftChange = { op: 'tree', edit: { op: 'remove', id: 't' } }
  const mapOps = ['{"edit":{"id":"t","op":"remove"},"op":"tree"}']
  const log = new Map([
    [1, { seq: 1, state: 'filed' as const, mapOps }],
    [2, { seq: 2, state: 'draft' as const, mapOps }],
    [3, { seq: 3, state: 'draft' as const, mapOps }],
    [4, { seq: 4, state: 'filed' as const, ground: true as const }],
  ])
  const map = pushMapBatch(emptyMapHistory, [change])
  const undos = [1, 1, 2, 3, 4, 5].map((undoSeq, index) => edit('undo', { undoSeq }, 10 + index))
  const { dropped, draft } = takeBackGameEdits(undos, log, { layout: [], look: new Map(), map })
  const { filed, takenBack, unknown } = takeBackMessages
  expect(dropped).toEqual([
    { seq: 10, reason: filed },
    { seq: 13, reason: takenBack },
    { seq: 15, reason: unknown },
  ])
  expect(draft.map?.batches).toEqual([])
})

test('ground that was taken back in the studio stays away when the game edits beside it', () => {
  const keeper = groundKeeper()
  const stored = { terrainId: 't', blocks: [] as GridBlock[] }
  const raise = (bx: number, changes: DraftChange[]) => {
    const ground = keeper.groundContextFor(stored, changes, projection)
    const block = { bx, by: 100, terrainId: 't', deltasCm: Array(256).fill(50) }
    const result = convert(edit('groundBlock', block), { ground })
    return { ...result, field: ground.field }
  }
  const first = raise(100, [])
  expect(first.changes.length).toBeGreaterThan(0)
  keeper.filed(stored, first.changes)
  // Kept as the game has it, not as the world's grid blurs it.
  const second = raise(103, first.changes)
  expect(second.field.get(canvasBlockKey({ bx: 100, by: 100 }))?.deltasCm).toEqual(
    Array(256).fill(50),
  )
  keeper.filed(stored, [...first.changes, ...second.changes])

  const third = raise(101, [])
  expect([...third.field.values()].map(({ bx }: CanvasBlock) => bx)).toEqual([101])
})
