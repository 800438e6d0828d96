import { afterAll, expect, test } from 'vitest'
import type { DraftChange, LayoutOp } from '../../course/draft/draft-change'
import type { Ring } from '../../course/geometry/point'
import { treeTile } from '../../course/sources/trace/row-source-provider'
import type { TreeTileText } from '../../course/sources/trace/trace-input'
import type { DirectoryHit } from '../../server/types/directory'
import type { DirectoryHoleLayout, EditableCard } from '../../server/types/directory-course'
import { treesOn } from './placed-things'
import { startStandIn } from './start'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

const course = '00000000-0000-4000-8000-000100000001'

let login = ''
const call = async (path: string, body?: object) => {
  const init = body && { method: 'POST', body: JSON.stringify(body) }
  const headers = { Authorization: `Bearer ${login}` }
  return (await fetch(server.address + path, { ...init, headers })).json()
}
const account = { email: 'player@tesk.test', password: 'teskgolf' }
login = (await call('/api/auth/login', account)).tokens.accessToken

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
    { op: 'layoutAdd', ...at, label: 'Gold', at: to },
  ]
  await call(`/api/directory/${course}/changesets`, { baseRevision: '1', changes })
  expect(await elements()).not.toEqual(before)

  const { items } = await call(`/api/course-history/${course}`)
  const version = `/api/course-history/${course}/versions/${items[0].changesetId}`
  expect(await call(`${version}/put-back`, {})).toMatchObject({ reverted: 3, refused: [] })
  expect(await elements()).toEqual(before)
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
  await call(`/api/directory/${course}/changesets`, { baseRevision: '3', changes })
  expect(await card()).toEqual([...before.filter(tee => !tee.startsWith('Blue')), 'Gold 321'])
  const { items } = await call(`/api/course-history/${course}`)
  await call(`/api/course-history/${course}/versions/${items[0].changesetId}/put-back`, {})
  expect((await card()).sort()).toEqual(before.sort())
})

test('rocks and alignments are kept, and go back to where they were', async () => {
  const places = async () => {
    const box = 'minLon=-180&maxLon=180&minLat=-90&maxLat=90'
    const { rocks } = await call(`/api/map-layers/courses/${course}/rocks?${box}`)
    const { frame } = await call(`/api/directory/${course}/editor`)
    return { rocks, shift: frame.osmShiftMeters }
  }
  const submit = async (...changes: DraftChange[]) => {
    const { revision: baseRevision } = await call(`/api/directory/${course}/editor`)
    await call(`/api/directory/${course}/changesets`, { baseRevision, changes })
    return places()
  }
  const rock = { lon: 8.9, lat: 49.1, diameterM: 2, heightM: 1 }
  const laid = await submit({ op: 'rock', edit: { op: 'add', ref: 'new:rock:1', ...rock } })
  const [{ id }] = laid.rocks
  const offset = { x: 6, y: -4 }
  const moved = await submit(
    { op: 'rock', edit: { op: 'move', id, lon: 8.901, lat: 49.1 } },
    { op: 'surveyOffset', offset, from: laid.shift },
  )
  expect(moved).toMatchObject({ rocks: [{ id, lon: 8.901 }], shift: offset })
  const { items } = await call(`/api/course-history/${course}`)
  await call(`/api/course-history/${course}/versions/${items[0].changesetId}/put-back`, {})
  expect(await places()).toEqual(laid)
})

test('what a later version changed since stays, whatever it is', async () => {
  const { frame } = await call(`/api/directory/${course}/editor`)
  const look = (value: string, from: string | null): DraftChange => {
    return { op: 'look', field: 'rockStyle', value, from }
  }
  const align = (x: number, from: object | null) =>
    ({ op: 'surveyOffset', offset: { x, y: 0 }, from }) as DraftChange
  const submit = async (...changes: DraftChange[]) => {
    const { revision: baseRevision } = await call(`/api/directory/${course}/editor`)
    await call(`/api/directory/${course}/changesets`, { baseRevision, changes })
    return (await call(`/api/course-history/${course}`)).items[0].changesetId
  }
  const first = await submit(look('slate', null), align(1, frame.osmShiftMeters))
  await submit(look('granite', 'slate'), align(2, { x: 1, y: 0 }))
  const reply = await call(`/api/course-history/${course}/versions/${first}/put-back`, {})
  expect(reply).toMatchObject({ reverted: 0, refused: [{}, {}] })
  const now = await call(`/api/directory/${course}/editor`)
  expect([now.look.shown.rockStyle, now.frame.osmShiftMeters.x]).toEqual(['granite', 2])
})

test('felled trees stand again once that is put back, with the size they had', async () => {
  const heath = '00000000-0000-4000-8000-000600000001'
  const readTrees = async () => {
    const { treeTiles } = await call(`/api/directory/${heath}/shapes`)
    return new Map(
      treesOn((treeTiles as TreeTileText[]).flatMap(treeTile)).map(tree => [tree.id, tree.heightM]),
    )
  }
  const putBack = async (version: { changesetId: string }) =>
    call(`/api/course-history/${heath}/versions/${version.changesetId}/put-back`, {})
  const before = await readTrees()
  const [id] = [...before].find(([, height]) => height)!
  const { revision: baseRevision } = await call(`/api/directory/${heath}/editor`)
  const changes = [{ op: 'tree', edit: { op: 'remove', id } }]
  await call(`/api/directory/${heath}/changesets`, { baseRevision, changes })
  expect((await readTrees()).size).toBe(before.size - 1)
  const { items } = await call(`/api/course-history/${heath}`)
  await putBack(items[0])
  expect(await readTrees()).toEqual(before)

  // Two were felled, one moved and one planted.
  const storm = items.find(({ comment = '' }) => comment.includes('storm'))
  expect(await putBack(storm)).toMatchObject({ reverted: 4, refused: [] })
  expect((await readTrees()).size).toBe(before.size + 1)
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

  const { items } = await call(`/api/course-history/${survivorId}`)
  const version = `/api/course-history/${survivorId}/versions/${items[0].changesetId}`
  expect(await call(`${version}/put-back`, {})).toMatchObject({ reverted: 3, refused: [] })
  expect(await listed()).toEqual(before)
  expect(await read(survivorId)).toEqual(own)
  expect(await read(other)).toEqual(others)
})
