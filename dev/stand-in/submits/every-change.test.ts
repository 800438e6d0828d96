import { expect, test } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { Frame } from '../../../course/geometry/frame'
import type { Point, Ring } from '../../../course/geometry/point'
import type { SourceUnit } from '../../../course/sources/document/prepared-sources'
import { pointsIdOf } from '../../../course/sources/document/source-refs'
import { isUuidText } from '../../../course/sources/document/uuid-text'
import type { GolfShape } from '../../../course/sources/golf/golf-shape'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import type { EditableCard, LayoutHole } from '../../../server/types/directory-course'
import type { TreeArea } from '../../../server/types/map-layers'
import { playerAtStandIn } from '../player.fixture'

const { call, submit, putBack } = await playerAtStandIn()

const courseId = '00000000-0000-4000-8000-000100000001'

const everywhere = 'minLon=-180&maxLon=180&minLat=-90&maxLat=90'

/** What pages read of the course. */
async function readCourse() {
  const course = `/api/directory/${courseId}`
  const editor = await call(`${course}/editor`)
  const shapes = await call(`${course}/shapes`)
  const { sources } = await sourcesFromRows(courseId, editor.input, shapes)
  const { holes } = await call(`${course}/hole-layout`)
  const card: EditableCard = await call(`${course}/editable-card`)
  const layers = `/api/map-layers/courses/${courseId}`
  return {
    traced: { sources, frame: editor.frame as Frame },
    editor,
    holes: holes as LayoutHole[],
    card,
    golf: shapes.golf as GolfShape[],
    canvas: await call(`${course}/canvas`),
    view: await call(`/api/terrain/courses/${courseId}/view`),
    canopy: await call(`${course}/editor/canopy-offset`),
    ground: await call(`${course}/ground-blocks`),
    areas: (await call(`${layers}/tree-areas?${everywhere}`)).areas as TreeArea[],
    rocks: (await call(`${layers}/rocks?${everywhere}`)).rocks,
    trees: shapes.treeTiles.length,
    units: (slot: string) => sources.units.filter(unit => unit.slot === slot),
    /** Its first outline in the slot. */
    outline(slot: string) {
      const value = sources.units.find(unit => unit.slot === slot)?.value as { points?: unknown }
      const id = pointsIdOf(value) ?? pointsIdOf(value?.points)
      return sources.pointLists.find(list => list.id === id)!
    },
  }
}

type Read = Awaited<ReturnType<typeof readCourse>>
type Op = DraftChange['op']
type Change<Kind extends Op> = Omit<Extract<DraftChange, { op: Kind }>, 'op'>

/** What is sent, where it shows, and what shows there then. */
type Case<Kind extends Op> = [
  change: (course: Read) => Change<Kind>,
  read: (course: Read) => unknown,
  expected: unknown,
]

const at = { lon: 8.95, lat: 49.17 }
const ring: Ring = [
  [8.95, 49.17],
  [8.951, 49.17],
  [8.951, 49.171],
  [8.95, 49.17],
]
const offset = { x: 3, y: -2 }
const near = (value: number) => expect.closeTo(value, 5)
const whole = { centerLat: 49.171, centerLon: 9, innerMeters: 1500, outerMeters: 3000 }
const noWomen = { parWomen: null, handicapWomen: null }
const waterId = ({ outline }: Read) => outline('osmCtx.waterRings').water!.id!
const elementsOf = (course: Read) => course.holes[0]!.elements
const white = { kind: 'teeBox', label: 'White', holeNumber: 1 } as const
const has = (part: object) => expect.arrayContaining([expect.objectContaining(part)])

// No page and no server makes these two any more.
type Unmade = 'slots' | 'labelShapes'

const cases: { [Kind in Exclude<Op, Unmade | 'mergeListings'>]: Case<Kind> } = {
  field: [
    ({ card }) => {
      const { id: rowId, par } = card.holes[0]!
      return { table: 'holes', rowId, field: 'par', value: 5, from: par }
    },
    ({ card }) => card.holes[0]!.par,
    5,
  ],
  addClub: [
    () => ({ name: 'Dune Club', address: '2 Sand Lane', cityId: null }),
    ({ card }) => card.club,
    // What is left blank stays that of the old club.
    expect.objectContaining({ name: 'Dune Club', address: '2 Sand Lane', city: 'Teskmouth' }),
  ],
  addHoles: [
    () => ({ holes: [{ number: 4, par: 3, handicap: null, ...noWomen }] }),
    ({ card }) => card.holes[3],
    expect.objectContaining({ number: 4, par: 3, handicap: null, ...noWomen }),
  ],
  addTee: [
    () => ({
      name: 'Gold',
      isCombo: false,
      yardages: { 1: 321 },
      ratings: { menCourseRating: 70 },
    }),
    ({ card }) => card.tees,
    has({ name: 'Gold', menCourseRating: 70, totalYards: 321 }),
  ],
  addYardages: [
    ({ card }) => ({ teeId: card.tees[0]!.id, yardages: { 2: 432 }, pars: { 2: 5 } }),
    ({ card }) => card.yardages,
    has({ yardage: 432, par: 5 }),
  ],
  removeTee: [
    () => ({ name: 'Blue' }),
    ({ card }) => card.tees.map(({ name }) => name).sort(),
    expect.not.arrayContaining(['Blue']),
  ],
  surveyOffset: [
    () => ({ offset, from: null }),
    ({ editor }) => editor.frame.osmShiftMeters,
    offset,
  ],
  canopyOffset: [() => ({ offset, from: null }), ({ canopy }) => canopy.player, offset],
  overlayOffset: [
    () => ({ overlay: 'google', buildId: 'build', offset, from: null }),
    ({ editor }) => editor.canvas.overlayOffsets.google,
    offset,
  ],
  surroundings: [
    () => ({ mode: 'manual', outerMeters: 4000, horizonMeters: null }),
    ({ view }) => view.surroundings,
    expect.objectContaining({ mode: 'manual', outerMeters: 4000, horizonMeters: null }),
  ],
  layoutAdd: [
    () => ({ ...white, label: 'Gold', at }),
    elementsOf,
    has({ label: 'Gold', lon: near(at.lon), lat: near(at.lat) }),
  ],
  layoutMove: [
    course => {
      const { lon, lat } = elementsOf(course).find(({ key }) => key === 'tee-1-White')!
      return { ...white, key: 'tee-1-White', to: at, from: { lon, lat } }
    },
    elementsOf,
    has({ key: 'tee-1-White', lon: near(at.lon), lat: near(at.lat) }),
  ],
  layoutRemove: [
    () => ({ key: 'tee-1-Red' }),
    course =>
      elementsOf(course)
        .map(({ key }) => key)
        .sort(),
    expect.not.arrayContaining(['tee-1-Red']),
  ],
  layoutRetag: [
    course => {
      const { key, pinPosition } = elementsOf(course).find(({ kind }) => kind === 'pin')!
      return { key, pinPosition: 'back-left', from: { pinPosition } }
    },
    elementsOf,
    has({ pinPosition: 'back-left' }),
  ],
  look: [
    () => ({ field: 'rockStyle', value: 'slate', from: null }),
    ({ editor }) => editor.look.shown.rockStyle,
    'slate',
  ],
  points: [
    ({ outline }) => {
      const { id: pointsId, points } = outline('osmCtx.houseRings')
      return { pointsId, points: points.map(([x, y]): Point => [x + 5, y]) }
    },
    ({ outline }) => outline('osmCtx.houseRings').points[0]![0],
    near(96),
  ],
  unit: [
    ({ units }) => {
      const [{ id: unitId, value }] = units('osmCtx.roadLines') as [SourceUnit]
      return { unitId, value: { ...(value as object), surface: 'track' } }
    },
    ({ units }) => units('osmCtx.roadLines')[0]!.value,
    expect.objectContaining({ surface: 'track' }),
  ],
  add: [
    () => {
      const value = { key: 'paths.widthM', value: 3 }
      return { unitId: 'width', slot: 'groundSettings', value, pointLists: [] }
    },
    ({ editor }) => editor.referenceImages,
    has({ value: { key: 'paths.widthM', value: 3 } }),
  ],
  remove: [
    ({ units }) => ({ unitId: units('osmCtx.houseRings')[0]!.id }),
    ({ units }) => units('osmCtx.houseRings'),
    [],
  ],
  tree: [
    () => {
      const edit = { op: 'area', areaId: null, ref: 'new:area:1', spacingM: 20, mix: null } as const
      return { edit: { ...edit, polygons: [[ring]] } }
    },
    ({ areas, trees }) => [areas, trees > 0],
    [has({ polygons: [[ring]], spacingM: 20 }), true],
  ],
  rock: [
    () => ({ edit: { op: 'add', ref: 'new:rock:1', ...at, diameterM: 2, heightM: 1 } }),
    ({ rocks }) => rocks,
    has({ ...at, diameterM: 2 }),
  ],
  water: [
    course => ({ waterId: waterId(course), field: 'kind', value: 'lake', from: 'pond' }),
    ({ outline }) => outline('osmCtx.waterRings').waterKind,
    'lake',
  ],
  waterStretch: [
    course => {
      const { points } = course.outline('osmCtx.waterRings')
      return { waterId: waterId(course), at: points[3]!, edge: 'reeds' }
    },
    ({ outline }) => outline('osmCtx.waterRings').water!.stretches?.[3]?.banks,
    [{ edge: 'reeds' }],
  ],
  groundBlock: [
    () => ({ row: 1, col: 2, terrainId: 'survey', deltasCm: [4], from: null }),
    ({ ground }) => ground.blocks,
    has({ row: 1, col: 2, deltasCm: [4] }),
  ],
  shapeSetting: [
    course => {
      const { shapeId: id } = course.outline('osmGolf.bunkers').shape!
      return { row: { table: 'golf_shapes', id }, attribute: 'data-smooth', value: '3' }
    },
    ({ outline }) => outline('osmGolf.bunkers').look,
    { shaping: { 'data-smooth': '3' } },
  ],
  ue5Shapes: [
    () => ({ shapes: [{ kind: 'green', rings: [ring] }] }),
    ({ golf }) => golf.filter(({ removed }) => !removed),
    has({ kind: 'green', rings: [{ role: 'whole', points: ring }] }),
  ],
  customAssets: [
    () => {
      const placed = { instance: 'bench', assetId: 'a', contentHash: 'b', yawDeg: 90, scale: 1 }
      return { placements: [{ ...placed, canvasX: 400, canvasY: 300 }] }
    },
    ({ units }) => units('osmCtx.landmarks').map(({ value }) => value),
    has({ type: 'customAsset', point: [near(400), near(300)] }),
  ],
  holeOrder: [
    () => ({ order: [2, 1, 3] }),
    // They were drawn from west to east.
    ({ holes }) => holes[0]!.playLine![0]![0] > holes[1]!.playLine![0]![0],
    true,
  ],
  canvas: [
    ({ canvas: { center, ...sides } }) => ({
      ...whole,
      from: { ...sides, centerLat: center.lat, centerLon: center.lon },
    }),
    ({ canvas, editor }) => [canvas.innerMeters, editor.frame.canvasSize, editor.frame.center],
    [1500, 1500, [9, 49.171]],
  ],
}

/** Trees have grown over one another. */
const staysAnyway: Op[] = ['tree']

test.each(Object.entries(cases) as [Op, Case<Op>][])(
  'a submitted "%s" is kept until it is put back',
  async (op, [changeOf, read, expected]) => {
    const before = await readCourse()
    const change = { op, ...changeOf(before) } as DraftChange
    await submit(courseId, [change], before.traced)
    const after = read(await readCourse())
    expect(after).toEqual(expected)
    if (staysAnyway.includes(op)) return
    await putBack(courseId)
    expect(read(await readCourse())).toEqual(read(before))
  },
)

test('tee boxes go with their tee: under its new name, away with it, and back', async () => {
  const { card, holes } = await readCourse()
  const { id: rowId } = card.tees.find(({ name }) => name === 'Blue')!
  const rename = { op: 'field', table: 'tees', rowId, field: 'name' } as const
  const read = async () => {
    const now = await readCourse()
    const boxes = now.holes.flatMap(({ elements }) => elements.map(({ label }) => label))
    const count = (label: string) => boxes.filter(one => one === label).length
    return [now.card.tees.some(({ id }) => id === rowId), count('Blue'), count('Navy')]
  }
  await submit(courseId, [{ ...rename, value: 'Navy', from: 'Blue' }])
  expect(await read()).toEqual([true, 0, holes.length])
  // A draft may also rename what it removes.
  await submit(courseId, [
    { ...rename, value: 'Ink', from: 'Navy' },
    { op: 'removeTee', name: 'Navy' },
  ])
  expect(await read()).toEqual([false, 0, 0])
  await putBack(courseId)
  expect(await read()).toEqual([true, 0, holes.length])
  await putBack(courseId, 2)
  expect(await read()).toEqual([true, holes.length, 0])
  // A tee that is corrected is sent as a new one.
  const yardages = { 1: 99 }
  await submit(courseId, [
    { op: 'addTee', name: 'Blue', isCombo: false, yardages },
    { op: 'removeTee', name: 'Blue' },
  ])
  expect(await read()).toEqual([false, holes.length, 0])
  expect((await readCourse()).card.tees).toEqual(has({ name: 'Blue', totalYards: 99 }))
  // Holes that change their numbers may not all have one.
  await submit(courseId, [{ op: 'layoutRemove', key: 'tee-1-Blue' }])
  const [first, second, ...others] = holes.map(({ holeNumber }) => holeNumber)
  await submit(courseId, [
    { op: 'removeTee', name: 'Blue' },
    { op: 'holeOrder', order: [second!, first!, ...others] },
  ])
  expect(await read()).toEqual([false, 0, 0])
})

test('of a hole that is there when it is added, empty cells change nothing', async () => {
  const [first] = (await readCourse()).card.holes
  const again = { number: 1, par: 5, handicap: null, ...noWomen }
  await submit(courseId, [{ op: 'addHoles', holes: [again] }])
  expect((await readCourse()).card.holes[0]).toEqual({ ...first, par: 5 })
})

test('a new pin without a day is played to from its hitting spot, and can be removed and put back', async () => {
  const course = '00000000-0000-4000-8000-001700000001'
  const read = async () => {
    const { holes } = await call(`/api/directory/${course}/hole-layout`)
    const { elements } = (holes as LayoutHole[])[0]!
    const { target } = elements.find(({ label }) => label === 'Practice Tee 9') ?? {}
    return { target, pin: elements.find(({ key }) => key === target) }
  }
  const ref = 'new:pin:1::1'
  const added = { op: 'layoutAdd', holeNumber: 1, at } as const
  await submit(course, [
    { ...added, kind: 'pin', ref },
    { ...added, kind: 'teeBox', label: 'Practice Tee 9', target: ref },
  ])
  const { target, pin } = await read()
  expect(pin).toMatchObject({ lon: near(at.lon), lat: near(at.lat) })
  await submit(course, [{ op: 'layoutRemove', key: target! }])
  expect((await read()).pin).toBeUndefined()
  await putBack(course)
  expect((await read()).pin).toEqual(pin)
})

test('a new course keeps its card, and a listing merged into it is gone', async () => {
  const hole = { number: 1, par: 3, handicap: null, ...noWomen }
  const ratings = { menCourseRating: 71.5, menSlopeRating: 128 }
  const gold = { name: 'Gold', isCombo: false, yardages: { 1: 180 }, ratings }
  const proposal = { course: { name: 'Dunes' }, fields: [], holes: [hole], tees: [gold] }
  const { courseId: added } = await call('/api/edits/directory/courses', proposal)
  const card: EditableCard = await call(`/api/directory/${added}/editable-card`)
  expect(card.holes).toEqual([expect.objectContaining(hole)])
  expect(card.tees).toEqual([
    expect.objectContaining({ name: 'Gold', totalYards: 180, ...ratings }),
  ])
  // Rows of other ids are taken for new ones, and what is changed of them is not saved.
  expect(isUuidText(card.club!.id)).toBe(true)

  const picks = { survivorId: courseId, nameFrom: courseId, cardFrom: courseId }
  const courseIds = [courseId, added]
  const merge: DraftChange = { op: 'mergeListings', courseIds, ...picks }
  await submit(courseId, [merge])
  await expect(call(`/api/directory/${added}/editable-card`)).rejects.toThrow('Course')

  // Somebody else had it in a draft as well, with other changes.
  const { editor } = await readCourse()
  const look = { op: 'look', field: 'rockStyle', value: 'granite', from: null } as const
  await expect(submit(courseId, [look, merge])).rejects.toThrow('changeset_refused')
  expect((await readCourse()).editor.look).toEqual(editor.look)
})

test('a moved footprint needs imagery of its own, and leaves the holes where they are', async () => {
  const greatHeath = '00000000-0000-4000-8000-000600000001'
  const course = `/api/directory/${greatHeath}`
  const readTee = async () => (await call(`${course}/hole-layout`)).holes[0].elements[0]
  const { lon, lat } = await readTee()
  const hasImagery = async () =>
    ((await call(`${course}/editable-card`)) as EditableCard).course.terrain?.imagery
  expect(await hasImagery()).toBe(true)
  await submit(greatHeath, [{ op: 'canvas', ...whole }])
  expect(await hasImagery()).toBe(false)
  expect(await readTee()).toMatchObject({ lon: near(lon), lat: near(lat) })
})

test('surroundings that were set by hand go along with a moved footprint', async () => {
  const { view } = await readCourse()
  await submit(courseId, [
    { op: 'canvas', ...whole, outerMeters: 2400 },
    { op: 'surroundings', mode: 'manual', outerMeters: 1800, horizonMeters: null },
  ])
  expect(view.surroundings.outerMeters).not.toBe(2400)
  expect((await readCourse()).view.surroundings).toMatchObject({
    mode: 'manual',
    outerMeters: 2400,
  })
})
