import { expect, test } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { EditableCard } from '../../../server/types/directory-course'
import { playerAtStandIn } from '../player.fixture'

const { server, call, headers, submit } = await playerAtStandIn()

const courseId = '00000000-0000-4000-8000-000100000001'
const course = `/api/directory/${courseId}`
const ask = (method: string, path: string, body: object, more = {}) =>
  call(path, undefined, { method, body: JSON.stringify(body), headers: { ...headers, ...more } })
const readDraft = () => call(`${course}/editor/draft`)

const fog = { op: 'look', field: 'fog', value: 'thick', from: null } as const

test('a draft comes back as it was saved, and a save names the one that it changes', async () => {
  const exact = {
    op: 'madeByNewerProgram',
    at: [8.950000000000001, 1e-9],
    order: [{ b: 1, a: null }],
  }
  const { updatedAt: first } = await ask('PUT', `${course}/editor/draft`, {
    baseRevision: '1',
    batches: [[exact], [fog]],
  })
  const { draft, revision } = await readDraft()
  expect(draft).toEqual({ baseRevision: '1', batches: [[exact], [fog]], updatedAt: first })
  expect(revision).toBe('1')

  const patch = { baseRevision: '1', since: first, keep: 1, append: [] }
  const { updatedAt: second } = await ask('PATCH', `${course}/editor/draft`, patch)
  expect(Date.parse(second)).toBeGreaterThan(Date.parse(first))
  await expect(ask('PATCH', `${course}/editor/draft`, patch)).rejects.toThrow('draft_changed')
  expect((await readDraft()).draft.batches).toEqual([[exact]])
})

test('a submit that arrives again is not made again, and takes only the draft of its player', async () => {
  const { revision } = await readDraft()
  const other = { Authorization: 'Bearer stand-in-player-2' }
  const drafted = { baseRevision: revision, batches: [[fog]] }
  await ask('PUT', `${course}/editor/draft`, drafted, other)
  const publish = () =>
    ask(
      'POST',
      `${course}/changesets`,
      { baseRevision: revision, changes: [fog] },
      { 'X-Course-Publish': 'submit-1' },
    )
  const reply = await publish()
  expect(Number(reply.revision)).toBe(Number(revision) + 1)
  expect(await readDraft()).toEqual({ draft: null, revision: reply.revision })

  await submit(courseId, [{ ...fog, value: 'none', from: 'thick' }])
  expect(await publish()).toEqual(reply)
  expect((await call(`${course}/editor`)).look.shown.fog).toBe('none')
  const theirs = await call(`${course}/editor/draft`, undefined, { headers: other })
  expect(theirs.draft).toMatchObject(drafted)
})

test('of a submit that is refused, nothing is made', async () => {
  const { holes } = await call(`${course}/editable-card`)
  const par = { op: 'field', table: 'holes', rowId: holes[0].id, field: 'par', from: 3 } as const
  const changes: DraftChange[] = [
    { ...fog, value: 'dense' },
    { ...par, value: 9 },
  ]
  await expect(submit(courseId, changes)).rejects.toThrow('changeset_refused')
  expect((await call(`${course}/editor`)).look.shown).toEqual({})
})

const at = { lon: 8.95, lat: 49.17 }
const tee = (name: string): DraftChange => ({ op: 'addTee', name, isCombo: false, yardages: {} })
const pin = (pinDay: string): DraftChange => ({
  ...{ op: 'layoutAdd', holeNumber: 2, kind: 'pin', at, pinDay },
})
const block = (col: number): DraftChange => ({
  ...{ op: 'groundBlock', row: 7, col, terrainId: 't', deltasCm: [5], from: null },
})
const tree: DraftChange = { op: 'tree', edit: { op: 'add', ref: 'new:tree:1', tree: at } }

test.each([
  { what: 'one field clashes', theirs: fog, mine: { ...fog, value: 'thin' }, now: 'thick' },
  { what: 'one tee clashes', theirs: tee('Gold'), mine: tee('Gold'), now: 'Gold' },
  { what: 'two tees does not', theirs: tee('Pearl'), mine: tee('Jade') },
  { what: 'the pin of one day clashes', theirs: pin('monday'), mine: pin('monday'), now: at },
  { what: 'one piece of ground clashes', theirs: block(1), mine: block(1), now: [5] },
  { what: 'two pieces of ground does not', theirs: block(2), mine: block(3) },
  { what: 'trees that both drafts call alike does not', theirs: tree, mine: tree },
  {
    what: 'a pin that one of them took off clashes',
    theirs: { op: 'layoutRemove', key: 'pin-2-sunday' },
    mine: { op: 'layoutMove', key: 'pin-2-sunday', kind: 'pin', holeNumber: 2, to: at, from: at },
    now: null,
  },
] as { what: string; theirs: DraftChange; mine: DraftChange; now?: unknown }[])(
  'what two players do to $what',
  async ({ theirs, mine, now }) => {
    const { revision: baseRevision } = await readDraft()
    await submit(courseId, [theirs])
    const late = (change: object) =>
      call(`${course}/changesets`, { baseRevision, changes: [change] })
    if (now !== undefined) {
      const conflicts = JSON.stringify({ conflicts: [{ index: 0, current: now }] })
      await expect(late(mine)).rejects.toThrow(conflicts)
    }
    // Whoever has seen what is there now may replace it.
    await late({ ...mine, ...(now !== undefined && { from: now }) })
  },
)

test('what is typed for a hole or a tee clashes with whoever has added it, or taken it off', async () => {
  const { revision: baseRevision } = await readDraft()
  const { tees } = await call(`${course}/editable-card`)
  const none = { handicap: null, parWomen: null, handicapWomen: null }
  await submit(courseId, [
    { op: 'addHoles', holes: [{ number: 19, par: 5, ...none }] },
    { op: 'removeTee', name: tees[0].name },
  ])
  const { holes } = await call(`${course}/editable-card`)
  const type = (table: string, rowId: string, field: string, from: unknown) =>
    call(`${course}/changesets`, {
      baseRevision,
      changes: [{ op: 'field', table, rowId, field, value: 3, from }],
    })
  const hole = holes.find(({ number }: { number: number }) => number === 19).id
  await expect(type('holes', hole, 'par', null)).rejects.toThrow('"current":5')
  await expect(type('tees', tees[0].id, 'menSlopeRating', null)).rejects.toThrow('"current":true')
  await type('holes', hole, 'handicap', null)
  await type('holes', hole, 'par', 5)
})

test('what is posted again because its answer was lost is done once', async () => {
  const admin = { Authorization: 'Bearer stand-in-admin-1' }
  const note = { product: 'game', version: '9.0.0', tag: 'new', title: 'Owls', body: null }
  const post = () => ask('POST', '/api/release-notes', note, admin)
  server.loseAnswers(/release-notes/)
  await expect(post()).rejects.toThrow()
  server.loseAnswers(null)
  const made = await post()
  const notes = async () =>
    (await call('/api/release-notes?product=all')).notes.filter(
      ({ title }: typeof note) => title === note.title,
    )
  expect(await notes()).toEqual([made])
  await post()
  expect(await notes()).toHaveLength(2)
})

test('the yardages of a combination are those of the tees that it plays from', async () => {
  const readCard = (): Promise<EditableCard> => call(`${course}/editable-card`)
  const { tees, holes } = await readCard()
  const [black, blue] = tees
  const playsFrom = Object.fromEntries(holes.map(({ number }) => [number, blue!.name!]))
  await submit(courseId, [{ op: 'addTee', name: 'Mixed', isCombo: true, playsFrom }])

  const cellOf = ({ yardages }: EditableCard, teeId: string) =>
    yardages.find(cell => cell.teeId === teeId && cell.holeId === holes[0]!.id)!
  const card = await readCard()
  const mixed = card.tees.find(({ name }) => name === 'Mixed')!.id
  const set = (teeId: string, field: string, value: string | number) => {
    const { id: rowId } = cellOf(card, teeId)
    return submit(courseId, [{ op: 'field', table: 'hole_tees', rowId, field, value, from: null }])
  }
  await set(blue!.id, 'yardage', 321)
  expect(cellOf(await readCard(), mixed).yardage).toBe(321)
  await set(mixed, 'playsFromTeeId', black!.id)
  expect(cellOf(await readCard(), mixed).yardage).toBe(cellOf(card, black!.id).yardage)
})
