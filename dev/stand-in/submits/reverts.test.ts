import { expect, test } from 'vitest'
import type { DraftChange, LayoutOp, TreeEdit } from '../../../course/draft/changes/draft-change'
import type { Point, Ring } from '../../../course/geometry/point'
import { treeTile } from '../../../course/sources/trace/row-source-provider'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import type { TreeTileText } from '../../../course/sources/trace/trace-input'
import { treeIdAt } from '../../../course/sources/trees/tree-tile-grid'
import type { HistoryPage } from '../../../server/types/course-history'
import type { DirectoryHit } from '../../../server/types/directory'
import type { DirectoryHoleLayout, EditableCard } from '../../../server/types/directory-course'
import { playerAtStandIn } from '../player.fixture'
import { treesOn } from '../world/course/placed-things'
import { pointListOf } from './map-rows'

const { call, submit, putBack } = await playerAtStandIn()

const course = '00000000-0000-4000-8000-000100000001'

test('what stood on a hole stands there again after its version was reverted', async () => {
  const elements = async () => {
    const layout: DirectoryHoleLayout = await call(`/api/directory/${course}/hole-layout`)
    return layout.holes[0]!.elements.toSorted((a, b) => (a.key! < b.key! ? -1 : 1)).map(
      element => ({
        ...element,
        lon: element.lon.toFixed(7),
        lat: element.lat.toFixed(7),
      }),
    )
  }
  const before = await elements()
  const white = before.find(({ key }) => key === 'tee-1-White')!
  const from = { lon: Number(white.lon), lat: Number(white.lat) }
  const to = { ...from, lat: from.lat + 0.001 }
  const at = { kind: 'teeBox', label: 'White', holeNumber: 1 } as const
  const changes: LayoutOp[] = [
    { op: 'layoutRemove', key: 'tee-1-Red' },
    { op: 'layoutMove', key: 'tee-1-White', ...at, to, from },
    { op: 'layoutAdd', ...at, label: 'Gold', at: to, pinDay: null },
  ]
  await submit(course, changes)
  expect(await elements()).not.toEqual(before)
  const { items }: HistoryPage = await call(`/api/course-history/${course}`)
  expect(items[0]!.changes).toContainEqual(
    expect.objectContaining({ kind: 'add', subject: expect.objectContaining({ label: 'Gold' }) }),
  )
  expect(await putBack(course)).toMatchObject({ reverted: 3, refused: [] })
  expect(await elements()).toEqual(before)
})

test('a new pin leaves the one that had its day, and a new tee box gives back the one before', async () => {
  const places = async () => {
    const layout: DirectoryHoleLayout = await call(`/api/directory/${course}/hole-layout`)
    return layout.holes[0]!.elements.map(({ key, lat }) => `${key} ${lat.toFixed(6)}`).sort()
  }
  const before = await places()
  await submit(course, [
    { op: 'layoutRemove', key: 'pin-1-sunday' },
    { op: 'layoutRetag', key: 'pin-1-friday', pinDay: 'sunday', from: { pinDay: 'friday' } },
  ])
  const changed = await places()
  const add = { op: 'layoutAdd', holeNumber: 1, at: { lon: 9, lat: 49.1 } } as const
  await submit(course, [
    { ...add, kind: 'pin', pinDay: 'friday' },
    { ...add, kind: 'teeBox', label: 'White' },
  ])
  const others = changed.filter(place => !place.startsWith('tee-1-White'))
  const added = ['pin-1-friday 49.100000', 'tee-1-White 49.100000']
  expect(await places()).toEqual([...others, ...added].sort())
  await putBack(course)
  expect(await places()).toEqual(changed)
  await putBack(course, 2)
  expect(await places()).toEqual(before)
})

test('tees join and leave the card with their yardages, until that is reverted', async () => {
  const card = async () => {
    const { tees, yardages }: EditableCard = await call(`/api/directory/${course}/editable-card`)
    return tees.map(({ id, name }) => {
      const row = yardages.find(({ teeId }) => teeId === id)
      return `${name} ${row?.yardage}`
    })
  }
  const before = await card()
  const changes: DraftChange[] = [
    { op: 'removeTee', name: 'Blue' },
    { op: 'addTee', name: 'Gold', isCombo: false, yardages: { 1: 321 } },
  ]
  await submit(course, changes)
  expect(await card()).toEqual([...before.filter(tee => !tee.startsWith('Blue')), 'Gold 321'])
  await putBack(course)
  expect((await card()).sort()).toEqual(before.sort())
})

test('tees may take over the names of others, with their yardages and boxes, until that is reverted', async () => {
  const read = async () => {
    const { tees, yardages }: EditableCard = await call(`/api/directory/${course}/editable-card`)
    const layout: DirectoryHoleLayout = await call(`/api/directory/${course}/hole-layout`)
    const { elements } = layout.holes[0]!
    return tees.map(({ id, name }) => {
      const { yardage } = yardages.find(({ teeId }) => teeId === id)!
      const box = elements.find(({ kind, label }) => kind === 'teeBox' && label === name)
      return { id, name, yardage, lat: box?.lat.toFixed(6) }
    })
  }
  const before = (await read()).sort((a, b) => (a.id < b.id ? -1 : 1))
  const tee = (name: string) => before.find(one => one.name === name)!
  const rename = (from: string, value: string): DraftChange => {
    return { op: 'field', table: 'tees', rowId: tee(from).id, field: 'name', value, from }
  }
  await submit(course, [
    rename('White', 'Red'),
    rename('Red', 'Blue'),
    { op: 'removeTee', name: 'Blue' },
    { op: 'addTee', name: 'White', isCombo: false, yardages: { 1: 222 } },
  ])
  expect(await read()).toEqual(
    expect.arrayContaining([
      { ...tee('White'), name: 'Red' },
      { ...tee('Red'), name: 'Blue' },
      expect.objectContaining({ name: 'White', yardage: 222 }),
    ]),
  )
  await putBack(course)
  expect((await read()).sort((a, b) => (a.id < b.id ? -1 : 1))).toEqual(before)
})

test('rocks and alignments are kept, and go back to where they were', async () => {
  const places = async () => {
    const box = 'minLon=-180&maxLon=180&minLat=-90&maxLat=90'
    const { rocks } = await call(`/api/map-layers/courses/${course}/rocks?${box}`)
    const { frame } = await call(`/api/directory/${course}/editor`)
    return { rocks, shift: frame.osmShiftMeters }
  }
  const submitted = async (...changes: DraftChange[]) => {
    await submit(course, changes)
    return places()
  }
  const rock = { lon: 8.9, lat: 49.1, diameterM: 2, heightM: 1 }
  const laid = await submitted({ op: 'rock', edit: { op: 'add', ref: 'new:rock:1', ...rock } })
  const [{ id }] = laid.rocks
  const offset = { x: 6, y: -4 }
  const moved = await submitted(
    { op: 'rock', edit: { op: 'move', id, lon: 8.901, lat: 49.1 } },
    { op: 'surveyOffset', offset, from: laid.shift },
  )
  expect(moved).toMatchObject({ rocks: [{ id, lon: 8.901 }], shift: offset })
  await putBack(course)
  expect(await places()).toEqual(laid)
})

test('what a later version changed since stays, whatever it is', async () => {
  const { frame } = await call(`/api/directory/${course}/editor`)
  const look = (value: string, from: string | null): DraftChange => {
    return { op: 'look', field: 'rockStyle', value, from }
  }
  const align = (x: number, from: object | null) =>
    ({ op: 'surveyOffset', offset: { x, y: 0 }, from }) as DraftChange
  await submit(course, [look('slate', null), align(1, frame.osmShiftMeters)])
  await submit(course, [look('granite', 'slate'), align(2, { x: 1, y: 0 })])
  expect(await putBack(course, 1)).toMatchObject({ reverted: 0, refused: [{}, {}] })
  const now = await call(`/api/directory/${course}/editor`)
  expect([now.look.shown.rockStyle, now.frame.osmShiftMeters.x]).toEqual(['granite', 2])

  // Once the later one is taken back, the earlier one can be.
  expect(await putBack(course)).toMatchObject({ reverted: 2 })
  expect(await putBack(course, 2)).toMatchObject({ reverted: 2, refused: [] })
  const { look: before } = await call(`/api/directory/${course}/editor`)
  expect(before.shown.rockStyle).toBeUndefined()
})

test('all that one player changed goes back to what was there before the first of it', async () => {
  const { frame } = await call(`/api/directory/${course}/editor`)
  const align = (x: number) => ({ op: 'surveyOffset', offset: { x, y: 0 }, from: null }) as const
  await submit(course, [align(3), align(4)])
  await submit(course, [{ ...align(5), from: { x: 4, y: 0 } }])
  const admin = { headers: { Authorization: 'Bearer stand-in-admin-1' } }
  await call(`/api/course-history/${course}/authors/player-1/revert`, {}, admin)
  const now = await call(`/api/directory/${course}/editor`)
  expect(now.frame.osmShiftMeters).toEqual(frame.osmShiftMeters)
})

test('trees felled or lined up stand again where they did once that is put back, with their size', async () => {
  const heath = '00000000-0000-4000-8000-000600000001'
  const readTrees = async () => {
    const { treeTiles } = await call(`/api/directory/${heath}/shapes`)
    return new Map(
      treesOn((treeTiles as TreeTileText[]).flatMap(treeTile)).map(tree => [tree.id, tree.heightM]),
    )
  }
  const before = await readTrees()
  const [id] = [...before].find(([, height]) => height)!
  await submit(heath, [
    { op: 'tree', edit: { op: 'remove', id } },
    { op: 'canopyOffset', offset: { x: 2, y: 1 }, from: null },
  ])
  const after = await readTrees()
  expect(after.size).toBe(before.size - 1)
  expect([...before.keys()].filter(tree => !after.has(tree)).length).toBeGreaterThan(1)
  await putBack(heath)
  expect(await readTrees()).toEqual(before)

  // Two were felled, one moved and one planted.
  const { items }: HistoryPage = await call(`/api/course-history/${heath}`)
  const storm = items.findIndex(({ comment = '' }) => comment.includes('storm'))
  expect(await putBack(heath, storm)).toMatchObject({ reverted: 4, refused: [] })
  expect((await readTrees()).size).toBe(before.size + 1)
})

test('a tree area put back gives up its ground again, and other changes of its version stay', async () => {
  const plants = async () => {
    const { treeTiles } = await call(`/api/directory/${course}/shapes`)
    const box = 'minLon=-180&maxLon=180&minLat=-90&maxLat=90'
    const { areas } = await call(`/api/map-layers/courses/${course}/tree-areas?${box}`)
    const trees = treesOn((treeTiles as TreeTileText[]).flatMap(treeTile))
    return { areas, trees: new Map(trees.map(({ id, heightM }) => [id, heightM])) }
  }
  const plant = (...edits: TreeEdit[]) =>
    submit(
      course,
      edits.map(edit => ({ op: 'tree', edit })),
    )
  const [lon, lat] = [8.9, 49.1]
  const add = (ref: string, east: number): TreeEdit => {
    return { op: 'add', ref, tree: { lon: lon + east, lat, heightM: 9 } }
  }
  await plant(add('new:tree:1', 0), add('new:tree:2', 0.01))
  const before = await plants()
  const ring: Ring = [
    [lon - 2e-4, lat - 2e-4],
    [lon + 2e-4, lat - 2e-4],
    [lon, lat + 2e-4],
  ]
  const id = treeIdAt(lon + 0.01, lat)
  await plant(
    { op: 'area', ref: 'new:tree:3', areaId: null, polygons: [[ring]], spacingM: 7, mix: null },
    { op: 'size', id, heightM: 12, crownM: null },
  )
  expect((await plants()).trees.has(treeIdAt(lon, lat))).toBe(false)
  const { items }: HistoryPage = await call(`/api/course-history/${course}`)
  const changeIds = [items[0]!.changes[0]!.id]
  await call(`/api/course-history/${course}/changes/put-back`, { changeIds })
  expect(await plants()).toEqual({ ...before, trees: new Map(before.trees).set(id, 12) })
})

test('a merge of listings takes over the card alone, and can be undone from the history', async () => {
  const listed = async () => {
    const { items }: { items: DirectoryHit[] } = await call('/api/directory/search?name=millbrook')
    return new Map(items.map(({ name, id }) => [name, id]))
  }
  const before = await listed()
  const [survivorId, other] = [before.get('Millbrook')!, before.get('Millbrook Golf Course')!]
  const read = async (id: string) => {
    const { tees }: EditableCard = await call(`/api/directory/${id}/editable-card`)
    const { items } = await call(`/api/directory/${id}/hole-routings`)
    return { tees, lines: items.map(({ line }: { line: Ring }) => line) }
  }
  const [own, others] = [await read(survivorId), await read(other)]
  await call('/api/directory/merges', {
    courseIds: [survivorId, other],
    survivorId,
    nameFrom: other,
    cardFrom: other,
  })
  expect((await listed()).size).toBe(before.size - 1)
  expect(await read(survivorId)).toEqual({ tees: others.tees, lines: own.lines })

  expect(await putBack(survivorId)).toMatchObject({ reverted: 3, refused: [] })
  expect(await listed()).toEqual(before)
  expect(await read(survivorId)).toEqual(own)
  expect(await read(other)).toEqual(others)
})

test('a change goes back alone only where nothing of the same thing was built on it', async () => {
  const { input, frame } = await call(`/api/directory/${course}/editor`)
  const readHouses = async () => (await call(`/api/directory/${course}/shapes`)).map.buildings
  const before = await readHouses()
  const rows = await call(`/api/directory/${course}/shapes`)
  const { sources } = await sourcesFromRows(course, input, rows)
  const { id: unitId, value } = sources.units.find(({ slot }) => slot === 'osmCtx.houseRings')!
  const { id: pointsId, points } = sources.pointLists.find(({ id }) => id === pointListOf(value))!
  const moved = points.map(([x, y]): Point => [x + 5, y])
  await submit(
    course,
    [
      { op: 'points', pointsId, points: moved },
      { op: 'remove', unitId },
    ],
    { sources, frame },
  )
  const { items }: HistoryPage = await call(`/api/course-history/${course}`)
  const [move, removal] = items[0]!.changes.map(({ id }) => id)
  const putBackOne = (id: string | undefined) =>
    call(`/api/course-history/${course}/changes/put-back`, { changeIds: [id] })
  expect(await putBackOne(move)).toMatchObject({ reverted: 0, refused: [{ changeId: move }] })
  expect(await putBackOne(removal)).toMatchObject({ reverted: 1 })
  expect(await putBackOne(move)).toMatchObject({ reverted: 1 })
  expect(await readHouses()).toEqual(before)
})

test('a tee box stays where it is once its hole has another number', async () => {
  const { holes } = await call(`/api/directory/${course}/hole-layout`)
  const { lon, lat } = (holes as DirectoryHoleLayout['holes'])[0]!.elements.find(
    ({ key }) => key === 'tee-1-White',
  )!
  const at = { kind: 'teeBox', label: 'White', holeNumber: 1 } as const
  const to = { lon, lat: lat + 0.001 }
  await submit(course, [{ op: 'layoutMove', key: 'tee-1-White', ...at, to, from: { lon, lat } }])
  await submit(course, [{ op: 'holeOrder', order: [2, 1, 3] }])
  expect(await putBack(course, 1)).toMatchObject({ reverted: 0, refused: [{}] })
  await putBack(course)
  expect(await putBack(course, 2)).toMatchObject({ reverted: 1, refused: [] })
})
