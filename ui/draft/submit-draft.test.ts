// @vitest-environment happy-dom
import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { duplicateTeeNameText } from '../../course/draft/card/given-twice'
import type { DraftChange, LayoutOp, SourceEdit } from '../../course/draft/changes/draft-change'
import { pushMapBatch } from '../../course/draft/changes/map-history'
import { emptyDraft } from '../../course/draft/content/draft-content'
import type { DraftList } from '../../course/draft/content/draft-lists'
import { unbuiltFootprint } from '../../course/draft/content/footprint-blocker'
import type { SubmitElsewhere } from '../../course/draft/merge/reconcile-reads'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { treeIdAt } from '../../course/sources/trees/tree-tile-grid'
import type { ChangesetRecord, EditorDraftReply } from '../../server/types/directory-course'
import { invalidateCourse } from '../courses/course-queries'
import { courseDraftOperations, readCourseDraft } from './course-draft'
import { createDraftStore } from './draft-store'
import { addGameEditsTaken, readGameEditsTaken } from './game-edits-log'
import { createDraftSubmitter, SimilarCourseError, type SubmitClient } from './submit-draft'
import { forgetfulJournal } from './sync/draft-journal'
import type { KeptDraft } from './sync/draft-records'

beforeEach(() => localStorage.clear())

/** A draft over a server whose next answers are given. */
async function openDraft(courseId = 'c1', stored: DraftChange[][] = []) {
  const answers: (object | Error)[] = []
  const posted: { changeset: ChangesetRecord; publishId?: string }[] = []
  const saved: (readonly (readonly DraftChange[])[])[] = []
  let revision = '7'
  let draft: EditorDraftReply['draft'] = { baseRevision: '3', batches: stored, updatedAt: 's0' }
  const line = { isCut: false }
  const keep = (baseRevision: string, batches: readonly DraftList[]) => {
    draft = { baseRevision, batches, updatedAt: `s${saved.push(batches)}` }
    return { updatedAt: draft.updatedAt }
  }
  const client = {
    getEditorDraft: async () => {
      if (line.isCut) throw failure(undefined)
      return { draft, revision }
    },
    saveEditorDraft: async (_id, { baseRevision, batches }) => keep(baseRevision, batches),
    patchEditorDraft: async (_id, { baseRevision, since, keep: kept, append }) => {
      if (draft?.updatedAt !== since) throw failure(409)
      return keep(baseRevision, [...draft.batches.slice(0, kept), ...append])
    },
    submitChangeset: async (_id, changeset, publishId) => {
      posted.push({ changeset, publishId })
      const answer = answers.shift() ?? { revision: '8', version: 8 }
      if (answer instanceof Error) throw answer
      revision = '8'
      draft = null
      return answer as { revision: string; version: number }
    },
    proposeAddCourse: async () => answers.shift() as never,
  } satisfies SubmitClient
  let disk: KeptDraft | null = null
  const submits = new Map<string, SubmitElsewhere>()
  const journal = {
    ...forgetfulJournal,
    read: async () => (disk ? [structuredClone(disk)] : []),
    write: async (kept: KeptDraft | null) => void (disk = structuredClone(kept)),
    noteSubmit: async (noted: SubmitElsewhere) => void submits.set(noted.submit.id, noted),
    submits: async () => [...submits.values()],
  }
  const cache = new QueryClient()
  const page = { readAgain: () => invalidateCourse(cache, courseId), readUpTo: async () => false }
  const store = createDraftStore(courseId, client, journal, page)
  const operations = courseDraftOperations(store, createDraftSubmitter(store, client, cache))
  store.open()
  await vi.waitFor(() => expect(store.state().isLoaded).toBe(true))
  const read = () => readCourseDraft(store, operations)
  async function reopen() {
    store.close()
    const next = createDraftStore(courseId, client, journal)
    next.open()
    await vi.waitFor(() => expect(next.state().isLoaded).toBe(true))
    return next
  }
  return { read, store, client, page, line, journal, posted, saved, answers, cache, reopen }
}

/** The next submit arrives, or doesn't, and from then on nothing is heard from the server. */
function cutAtSubmit({ client, line }: Awaited<ReturnType<typeof openDraft>>, isIn = true) {
  const send = client.submitChangeset
  client.submitChangeset = async (...args) => {
    if (isIn) await send(...args)
    line.isCut = true
    throw failure(undefined)
  }
}

const failure = (status: number | undefined, code?: string, details?: object) =>
  Object.assign(new Error('as the server says'), { status, code, details })
const conflict = (...conflicts: { index: number; current: unknown }[]) =>
  failure(409, 'changeset_conflict', { conflicts })

const white = { kind: 'teeBox', label: 'White', holeNumber: 3 } as const
const placed: LayoutOp[] = [
  { op: 'layoutAdd', ...white, at: { lon: 1, lat: 1 } },
  { op: 'layoutMove', ...white, key: 'tee-3-White', to: { lon: 2, lat: 2 } },
  { op: 'layoutRetag', key: 'tee-3-White', target: 'aim-3' },
]

test('changes of one tee go in as one, and clash and are settled as one', async () => {
  const { read, posted, answers, cache } = await openDraft()
  read().setSlot('layout', placed)
  answers.push(conflict({ index: 0, current: null }))
  const shown = [
    ['directory-hole-layout', 'c1'],
    // Other courses of the club show its name and its courses as well.
    ['club-courses', 'c2'],
  ]
  for (const key of shown) cache.setQueryData(key, 'as it was before')
  await expect(read().submit(' ')).rejects.toThrow('as the server says')
  for (const key of shown) expect(cache.getQueryState(key)?.isInvalidated).toBe(true)
  expect(posted[0]!.changeset).toEqual({
    baseRevision: '7',
    changes: [{ op: 'layoutAdd', ...white, at: { lon: 2, lat: 2 }, target: 'aim-3' }],
  })
  expect(read().conflicts.map(({ line }) => line.change)).toEqual(placed)

  read().resolve(read().conflicts[1]!.line, { keep: 'theirs' })
  expect(read()).toMatchObject({ conflicts: [], count: 0 })
  // An undo would bring the clash back.
  expect(read().undoes(['layout'])).toBeNull()
  await expect(read().submit('')).rejects.toThrow('There are no changes to submit')
})

test('after surroundings went in alone, undo takes back what is still in the draft', async () => {
  const { read, store } = await openDraft()
  const place = { op: 'canvas', centerLon: 9, centerLat: 49, innerMeters: 1200 } as const
  const surroundings = { op: 'surroundings', mode: 'manual', outerMeters: 5000 } as const
  read().setLook([['grass', { value: 'bent', from: 'rye' }]])
  read().setSlot('terrain', [{ ...place, outerMeters: 4000 }])
  // A moved footprint takes its surroundings along.
  read().setSlot('terrain', [{ ...place, outerMeters: 5000 }, surroundings])
  await read().submitNow([surroundings], '')
  expect(store.lists().flat()).toHaveLength(2)
  read().undo(['terrain'])
  expect(store.lists().flat()).toMatchObject([{ op: 'look' }])
  expect(read().undoes(['terrain'])).toBeNull()
  read().undo(['look'])
  expect(store.lists()).toEqual([])
})

test('what a page began to read before a submit is read again with it', async () => {
  const { read, cache } = await openDraft()
  read().setSlot('layout', placed)
  const queryKey = ['mapLayers', 'c1']
  const trees = vi.fn(async () => 'as they are now')
  trees.mockReturnValueOnce(new Promise(() => {}))
  onTestFinished(new QueryObserver(cache, { queryKey, queryFn: trees }).subscribe(() => {}))
  await read().submit('')
  expect(cache.getQueryData(queryKey)).toBe('as they are now')
})

test('what the player undoes or corrects is objected to no more', async () => {
  const { read, answers } = await openDraft()
  const par = { table: 'holes', rowId: crypto.randomUUID(), field: 'par' }
  const refuse = async (value: number) => {
    read().setDraft({ ...par, value }, 4)
    const details = { refused: [{ index: 0, reason: 'A par is 3 to 6' }] }
    answers.push(failure(422, 'changeset_refused', details))
    await expect(read().submit('')).rejects.toThrow()
    expect(read().refused).toHaveLength(1)
  }
  await refuse(8)
  read().undo(['editedCells'])
  expect(read().refused).toEqual([])
  await refuse(9)
  read().setDraft({ ...par, value: 5 }, 4)
  expect(read().refused).toEqual([])
})

test('a new setting that was changed since is asked about as one', async () => {
  const { read, answers } = await openDraft()
  const setting = (value: string) => ({ key: 'bunkers.style', value })
  const unit = {
    unitId: 'set',
    slot: 'groundSettings',
    pointLists: [],
  } satisfies Partial<SourceEdit>
  read().setMapContext({ sources })
  read().setMap(map => pushMapBatch(map, [{ op: 'add', ...unit, value: setting('revetted') }]))
  const changed = { op: 'unit', unitId: 'set', value: setting('flashed') } as const
  read().setMap(map => pushMapBatch(map, [changed]))
  answers.push(conflict({ index: 0, current: 'links' }))
  await expect(read().submit('')).rejects.toThrow()
  expect(read().conflicts).toHaveLength(1)
})

test('a shore that was changed twice goes in as it is now, and theirs takes the place of both', async () => {
  const { read, posted, answers } = await openDraft()
  const shore = { op: 'water', waterId: 'pond', field: 'edgeType' } as const
  const sand = { ...shore, value: 'sand', from: 'reeds' }
  for (const change of [{ ...shore, value: 'reeds', from: null }, sand]) {
    read().setMap(map => pushMapBatch(map, [change]))
  }
  answers.push(conflict({ index: 0, current: 'reeds' }))
  await expect(read().submit('')).rejects.toThrow()
  expect(posted[0]!.changeset.changes).toEqual([{ ...sand, from: null }])
  read().resolve(read().conflicts[0]!.line, { keep: 'theirs' })
  expect(read()).toMatchObject({ conflicts: [], count: 0 })
})

test('nothing would be lost any more once there is room on the disk again', async () => {
  const { read, store, line, journal } = await openDraft()
  const { write } = journal
  journal.write = async () => {
    throw new Error('The disk is full')
  }
  line.isCut = true
  read().setSlot('layout', placed)
  await vi.waitFor(() => expect(store.wouldLose()).toBe(true))
  journal.write = write
  store.comeBack()
  await vi.waitFor(() => expect(store.wouldLose()).toBe(false))
})

test('what is submitted was saved in the same words, by which other windows know it', async () => {
  const { read, store, client, page, posted, saved } = await openDraft()
  const card = { course: { clubId: null }, tees: [], yardages: [] }
  const holes = [1, 2].map(number => ({
    id: `00000000-0000-4000-8000-00000000000${number}`,
    number,
  }))
  const setPar = (hole: number) =>
    read().setDraft({ table: 'holes', rowId: `newhole:${hole}`, field: 'par', value: 3 })
  store.setCard({ ...card, holes: [] })
  setPar(1)
  store.saveNow()
  await store.whenSaved()
  expect(saved).toHaveLength(1)
  // Another window submits that, and the card has both holes by then.
  await client.submitChangeset('c1', { baseRevision: '7', changes: [] }, 'other')
  page.readAgain = async () => {
    await new Promise(resolve => setTimeout(resolve, 50))
    store.setCard({ ...card, holes })
  }
  setPar(2)
  await read().submit('')
  expect(posted[1]!.changeset.changes).toMatchObject([{ op: 'field', rowId: holes[1]!.id }])
  expect(saved).toContainEqual([posted[1]!.changeset.changes])
})

test('leaving asks while a full disk has an earlier edit, which would come back over later ones', async () => {
  const { read, store, line, journal } = await openDraft()
  const write = vi.spyOn(journal, 'write')
  line.isCut = true
  read().setSlot('layout', placed)
  await vi.waitFor(() => expect(write).toHaveBeenCalled())
  write.mockRejectedValue(new Error('The disk is full'))
  line.isCut = false
  read().setSlot('layout', [])
  store.comeBack()
  await vi.waitFor(() => expect(store.wouldLose()).toBe(true))
  await store.whenSaved()
  expect(store.wouldLose()).toBe(true)
})

const ring = (x: number): [number, number][] => [
  [x, 0],
  [x + 5, 0],
  [x, 5],
]
const sources: PreparedSources = {
  version: 1,
  context: {},
  units: [
    { id: 'u-green', slot: 'osmGolf.greens', value: { $pts: 'green' } },
    { id: 'u-sand', slot: 'osmGolf.bunkers', value: { $pts: 'sand' } },
  ],
  pointLists: [
    { id: 'green', points: ring(0) },
    { id: 'sand', points: ring(50) },
  ],
}
const drag = (pointsId: string, x: number): SourceEdit => ({
  op: 'points',
  pointsId,
  points: ring(x),
})

test.each(['theirs', 'mine'] as const)('a green dragged twice is settled with %s', async keep => {
  const { read, posted, answers } = await openDraft()
  read().setMapContext({ sources })
  const drags = [drag('green', 1), drag('sand', 51), drag('green', 2)]
  for (const edit of drags) read().setMap(map => pushMapBatch(map, [edit]))
  expect(read().count).toBe(2)
  answers.push(conflict({ index: 0, current: 'theirs' }))
  await expect(read().submit('')).rejects.toThrow()
  expect(posted[0]!.changeset.changes).toEqual([drag('green', 2), drag('sand', 51)])

  const { line, current } = read().conflicts[0]!
  read().resolve(line, keep === 'mine' ? { keep, from: current } : { keep })
  if (keep === 'mine') {
    answers.push(conflict({ index: 0, current: 'theirs again' }))
    await expect(read().submit('')).rejects.toThrow()
    read().resolve(read().conflicts[0]!.line, { keep, from: 'theirs' })
    posted.pop()
  }
  await read().submit('')
  const mine = { ...drag('green', 2), from: 'theirs' }
  expect(posted[1]!.changeset.changes).toEqual([
    ...(keep === 'mine' ? [mine] : []),
    drag('sand', 51),
  ])
})

const withoutGreen: PreparedSources = {
  ...sources,
  units: sources.units.slice(1),
  pointLists: sources.pointLists.slice(1),
}
const asFairway: SourceEdit = {
  ...{ op: 'add', unitId: 'new', slot: 'osmGolf.fairways', value: { $pts: 'green' } },
  pointLists: [],
}
const removal: SourceEdit = { op: 'remove', unitId: 'u-green' }
const half: SourceEdit = {
  ...{ op: 'add', unitId: 'half', slot: 'osmGolf.greens', value: { $pts: 'half' } },
  pointLists: [{ id: 'half', points: ring(1) }],
}

const quarter: SourceEdit = {
  ...{ op: 'add', unitId: 'quarter', slot: 'osmGolf.greens', value: { $pts: 'quarter' } },
  pointLists: [{ id: 'quarter', points: ring(2) }],
}

test.each([
  ['moved', [[drag('green', 1)]]],
  ['of another type', [[asFairway, removal]]],
  ['split', [[half, removal]]],
  [
    'split twice',
    [
      [half, removal],
      [quarter, { op: 'remove', unitId: 'half' } as const],
    ],
  ],
])('a shape that is %s is asked about once somebody has deleted it', async (_, gestures) => {
  const { read, posted } = await openDraft()
  read().setMapContext({ sources })
  for (const edits of [...gestures, [drag('sand', 51)]]) {
    read().setMap(map => pushMapBatch(map, edits))
  }
  read().setMapContext({ sources: withoutGreen })
  await expect(read().submit('')).rejects.toThrow('Somebody deleted a shape')
  expect(posted).toEqual([])
  expect(read().conflicts.map(({ line }) => line.change)).toMatchObject([gestures.at(-1)![0]!])
  read().resolve(read().conflicts[0]!.line, { keep: 'theirs' })
  await read().submit('')
  expect(posted[0]!.changeset.changes).toEqual([drag('sand', 51)])
})

test('a change of a deleted shape can go in once the player has reverted its deletion', async () => {
  const { read, posted } = await openDraft()
  read().setMapContext({ sources })
  read().setMap(map => pushMapBatch(map, [drag('green', 1)]))
  read().setMapContext({ sources: withoutGreen })
  await expect(read().submit('')).rejects.toThrow('Somebody deleted a shape')
  read().setMapContext({ sources })
  await read().rereadCourse()
  expect(read().conflicts).toEqual([])
  await read().submit('')
  expect(posted[0]!.changeset.changes).toEqual([drag('green', 1)])
})

test('what two players delete is no change of the second', async () => {
  const { read } = await openDraft()
  read().setMapContext({ sources })
  read().setMap(map => pushMapBatch(map, [removal]))
  expect(read().count).toBe(1)
  read().setMapContext({ sources: withoutGreen })
  expect(read().count).toBe(0)
  await expect(read().submit('')).rejects.toThrow('There are no changes to submit')
  expect(read().lines).toEqual([])
})

//  (0,5) ┐
//        │ ╲        the green, and where somebody splits it
//  (0,0) └──╲ (5,0)
const corner = ring(0)[0]!
const middle: [number, number] = [2.5, 2.5]

test.each([
  ['given another type', [ring(0)]],
  [
    'split',
    [
      [corner, ring(0)[1]!, middle],
      [corner, middle, ring(0)[2]!],
    ],
  ],
])('what somebody else has %s is deleted all the same', async (_, rings) => {
  const { read, page } = await openDraft()
  // The player has just made it.
  read().setMapContext({ sources: withoutGreen })
  page.readAgain = async () => read().setMapContext({ sources })
  read().setMap(map => pushMapBatch(map, [drag('sand', 51)]))
  await read().submit('')
  read().setMap(map => pushMapBatch(map, [removal]))
  const units = rings.map((_, index) => ({
    ...{ id: `new ${index}`, slot: 'osmGolf.fairways' as const, value: { $pts: `${index}` } },
  }))
  const pointLists = rings.map((points, index) => ({ id: `${index}`, points }))
  read().setMapContext({
    sources: {
      ...withoutGreen,
      units: [...withoutGreen.units, ...units],
      pointLists: [...withoutGreen.pointLists, ...pointLists],
    },
  })
  expect(read().lines.map(({ change }) => change)).toEqual(
    units.map(({ id: unitId }) => ({ op: 'remove', unitId })),
  )
  read().undo(['map'])
  expect(read().lines).toEqual([])
})

test('of a building that both have changed, the player keeps what only the other has set', async () => {
  const { read, posted, answers } = await openDraft()
  const house = (value: object): PreparedSources => ({
    ...sources,
    units: [{ id: 'house', slot: 'osmCtx.houseRings', value }],
  })
  read().setMapContext({ sources: house({ type: 'house', tags: {} }) })
  const tags = { 'roof:shape': 'hipped' }
  const edit = { op: 'unit', unitId: 'house', value: { type: 'house', tags } } as const
  read().setMap(map => pushMapBatch(map, [edit]))
  const current = { type: 'shed', tags: {} }
  read().setMapContext({ sources: house(current) })
  answers.push(conflict({ index: 0, current }))
  await expect(read().submit('')).rejects.toThrow()
  read().resolve(read().conflicts[0]!.line, { keep: 'mine', from: current })
  await read().submit('')
  expect(posted[1]!.changeset.changes).toMatchObject([{ value: { type: 'shed', tags } }])
})

test('what goes by new names after a submit waits for the map to be built with it, and typing goes on', async () => {
  const { read, store } = await openDraft()
  const opened = { sources, readAt: Date.now() }
  read().setMapContext(opened)
  read().setMap(map => pushMapBatch(map, [drag('green', 1)]))
  vi.useFakeTimers({ now: Date.now() + 1000 })
  onTestFinished(() => void vi.useRealTimers())
  let isOver = false
  const submitted = read()
    .submit('')
    .then(() => (isOver = true))
  await vi.advanceTimersByTimeAsync(1000)

  read().setMap(map => pushMapBatch(map, [drag('green', 2)]))
  read().setSlot('layout', placed)
  read().setTeeRemoved('White', true)
  for (const rowId of ['new:1/h1', 'newyd:t1/h1']) {
    read().setDraft({ table: 'hole_tees', rowId, field: 'yardage', value: 400 })
  }
  read().setDraft({ table: 'holes', rowId: 'newhole:10', field: 'par', value: 4 })
  expect(store.state().content).toEqual(emptyDraft)
  read().setDraft({ table: 'holes', rowId: 'h1', field: 'par', value: 5 }, 4)
  expect(read().editedCells.size).toBe(1)
  // The card is read long before the map is built.
  store.setCard(cardWith('White', [{ id: 'h1', number: 1 }]))
  read().setDraft({ table: 'holes', rowId: 'newhole:10', field: 'par', value: 4 })
  expect(read().editedCells.size).toBe(2)

  expect(isOver).toBe(false)
  read().setMapContext({ ...opened, readAt: Date.now() })
  await submitted
  read().setMap(map => pushMapBatch(map, [drag('green', 2)]))
  expect(read().map.cursor).toBe(1)
})

const cardWith = (name: string, holes: { id: string; number: number }[] = []) => ({
  ...{ course: { clubId: null }, holes, yardages: [] },
  tees: [{ id: 't1', name, isCombo: false }],
})

test('a submitted value can be typed again over what somebody else has made of it since', async () => {
  const { read, store } = await openDraft()
  const par = { table: 'holes', rowId: 'h1', field: 'par', value: 5 }
  const submitted = { ...emptyDraft, editedCells: new Map([['holes:h1:par', par]]) }
  store.patch({ unreadSubmits: [{ content: submitted, since: 1 }] })
  read().setDraft(par, 4)
  expect(read().editedCells.size).toBe(0)
  store.setCard(cardWith('White', [{ id: 'h1', number: 1 }]))
  read().setDraft(par, 3)
  expect(read().editedCells.size).toBe(1)
})

test('holes past the ninth go in though somebody else has filled in nine meanwhile', async () => {
  const { read, store, posted } = await openDraft()
  store.setCard(cardWith('White'))
  read().setDraft({ table: 'holes', rowId: 'newhole:10', field: 'par', value: 5 }, null)
  const nine = Array.from({ length: 9 }, (_, index) => ({ id: `h${index}`, number: index + 1 }))
  store.setCard(cardWith('White', nine))
  await read().submit('')
  expect(posted[0]!.changeset.changes).toMatchObject([
    { op: 'addHoles', holes: [{ number: 10, par: 5 }] },
  ])
})

test('what was typed for a hole that somebody else has added meanwhile goes to that hole', async () => {
  const { read, store, client, page, posted } = await openDraft()
  store.setCard(cardWith('White'))
  read().setDraft({ table: 'holes', rowId: 'newhole:1', field: 'par', value: 5 }, null)
  const id = '00000000-0000-4000-8000-000000000001'
  const ask = client.getEditorDraft
  client.getEditorDraft = async () => ({ ...(await ask()), revision: '9' })
  page.readAgain = async () => store.setCard(cardWith('White', [{ id, number: 1 }]))
  await read().submit('')
  expect(posted[0]!.changeset.changes).toMatchObject([{ op: 'field', rowId: id, value: 5 }])
})

test("a tee's box stays its own when somebody else renames the tee", async () => {
  const { read, store } = await openDraft()
  store.setCard(cardWith('White'))
  read().setSlot('layout', placed.slice(1))
  store.setCard(cardWith('Ivory'))
  expect(read().slot('layout')).toMatchObject([
    { key: 'tee-3-Ivory', label: 'Ivory' },
    { key: 'tee-3-Ivory' },
  ])
})

test('a new tee waits for a name of its own once somebody else has a tee called so', async () => {
  const { read, store, client, page, posted } = await openDraft()
  store.setCard(cardWith('Black'))
  read().setAddedRows(['new:0'])
  read().setDraft({ table: 'tees', rowId: 'new:0', field: 'name', value: 'Gold' }, null)
  const ask = client.getEditorDraft
  client.getEditorDraft = async () => ({ ...(await ask()), revision: '9' })
  page.readAgain = async () => store.setCard(cardWith('Gold'))
  await expect(read().submit('')).rejects.toThrow(`Gold tee: ${duplicateTeeNameText}`)
  read().setDraft({ table: 'tees', rowId: 'new:0', field: 'name', value: 'Amber' }, null)
  await read().submit('')
  expect(posted[0]!.changeset.changes).toMatchObject([{ op: 'addTee', name: 'Amber' }])
})

test.each<[string, DraftChange | DraftChange[], unknown, object]>([
  [
    'a tree that somebody else has moved',
    { op: 'tree', edit: { op: 'size', id: treeIdAt(9, 49), heightM: 8, crownM: null } },
    { op: 'move', id: treeIdAt(9, 49), lon: 9.001, lat: 49 },
    { op: 'tree', edit: { op: 'size', id: treeIdAt(9.001, 49), heightM: 8 } },
  ],
  [
    'a tree area that somebody else has reshaped',
    { op: 'tree', edit: { op: 'area', areaId: 'a', was: [[[[0, 0]]]], spacingM: 5, mix: null } },
    { op: 'area', areaId: 'a', was: [[[[0, 0]]]], polygons: [[[[9, 9]]]], spacingM: 7, mix: null },
    { op: 'tree', edit: { was: [[[[9, 9]]]], spacingM: 5 } },
  ],
  [
    'a pin that somebody else has taken off',
    [
      { op: 'layoutRetag', key: 'pin-3-friday', pinPosition: 'back' },
      {
        ...{ op: 'layoutMove', key: 'pin-3-friday', kind: 'pin', holeNumber: 3 },
        ...{ to: { lon: 9, lat: 49 }, from: { lon: 8, lat: 49 } },
      },
    ],
    null,
    {
      op: 'layoutAdd',
      kind: 'pin',
      at: { lon: 9, lat: 49 },
      pinDay: 'friday',
      pinPosition: 'back',
    },
  ],
])("the player's own change can hold over theirs for %s", async (_, change, current, sent) => {
  const { read, posted, answers } = await openDraft('c1', [[change].flat()])
  answers.push(conflict({ index: 0, current }))
  await expect(read().submit('')).rejects.toThrow()
  read().resolve(read().conflicts[0]!.line, { keep: 'mine', from: current })
  await read().submit('')
  expect(posted[1]!.changeset.changes).toMatchObject([sent])
})

test('a tree area that both have reshaped leaves no trees where the player had it for a while', async () => {
  const at = (x: number) => [[[[x, 0]]]] as [number, number][][][]
  const area = (was: number, to: number) => {
    const edit = { areaId: 'a', was: at(was), polygons: at(to), spacingM: 5, mix: null }
    return { op: 'tree', edit: { op: 'area', ...edit } } as const
  }
  const { read, answers } = await openDraft('c1', [[area(0, 1)], [area(1, 2)]])
  const current = area(0, 9).edit
  answers.push(conflict({ index: 0, current }, { index: 1, current }))
  await expect(read().submit('')).rejects.toThrow()
  for (const { line } of read().conflicts) read().resolve(line, { keep: 'mine', from: current })
  expect(read().map.batches).toEqual([[area(9, 1)], [area(1, 2)]])
})

test('edits of shapes are not sent before the map is open, which knows what they change', async () => {
  const { read, posted } = await openDraft('c1', [[drag('green', 1)]])
  const submitted = read().submit('')
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(posted).toEqual([])
  read().setMapContext({ sources })
  await submitted
  expect(posted[0]!.changeset.changes).toEqual([drag('green', 1)])
})

test('edits of shapes stay in the draft when the map does not open, whatever others have drawn there', async () => {
  const { read, posted, saved } = await openDraft('c1', [[drag('green', 1)]])
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const refused = expect(read().submit('')).rejects.toThrow("The course's map hasn't opened yet")
  await vi.advanceTimersByTimeAsync(60_000)
  await refused
  expect([posted, saved]).toEqual([[], []])
  expect(read().lines.map(({ change }) => change)).toEqual([drag('green', 1)])
})

test('a submit whose outcome is unknown is recognised when it is sent again', async () => {
  const { read, posted, answers, saved } = await openDraft()
  addGameEditsTaken('c1', [{ seq: 1, state: 'draft' }])
  read().setLook([['grass', { value: 'bent', from: null }]])
  // The third is the first once more, which never arrived.
  answers.push(failure(503), failure(undefined), failure(422, 'other'), failure(422, 'other'))
  await expect(read().submit('Dry')).rejects.toThrow(/^Your changes may still be going in/)
  await expect(read().submit('Dry')).rejects.toThrow(/^Your changes may still be going in/)
  await expect(read().submit('Wet')).rejects.toThrow('as the server says')
  expect(read()).toMatchObject({ count: 1, submitting: false })
  expect(read().undoes(['look'])).toBe('look')

  // Two presses are one submit.
  const both = await Promise.all([read().submit('Wet'), read().submit('Wet')])
  expect(both[0]).toBe(both[1])
  const ids = posted.map(({ publishId }) => publishId)
  expect(ids[0]).toBe(ids[1])
  expect(new Set(ids).size).toBe(3)
  expect(read()).toMatchObject({ count: 0 })
  expect(read().undoes(['look'])).toBeNull()
  expect(saved.at(-1)).toEqual([])
  expect(readGameEditsTaken('c1').get(1)?.state).toBe('filed')
})

test.each(['its page', 'the next page'])(
  'a draft that goes in after its answer was lost empties by itself in %s',
  async where => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const { read, store, client, reopen } = await openDraft()
    read().setLook([['grass', { value: 'bent', from: null }]])
    const send = client.submitChangeset
    client.submitChangeset = async (...args) => {
      setTimeout(() => void send(...args), 30_000)
      throw failure(502)
    }
    await expect(read().submit('')).rejects.toThrow(/^Your changes may still be going in/)
    const open = where === 'its page' ? store : await reopen()
    expect(open.lists()).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(open.lists()).toEqual([])
  },
)

test('what the program takes back on the course for the player is no edit to undo', async () => {
  const draft = await openDraft()
  const { read, store, line } = draft
  read().setMapContext({ sources })
  for (const x of [1, 2]) read().setMap(map => pushMapBatch(map, [drag('green', x)]))
  cutAtSubmit(draft)
  await expect(read().submit('')).rejects.toThrow(/^Your changes may still be going in/)
  read().undo(['map'])
  line.isCut = false
  await store.whenCaughtUp()
  expect(store.lists()).toEqual([[drag('green', 1)]])
  expect(read().undoes(['map'])).toBeNull()
})

test('a server that never answers leaves the outcome open', async () => {
  const { read, client } = await openDraft()
  read().setLook([['grass', { value: 'bent', from: null }]])
  await read().submit('')
  read().setLook([['grass', { value: 'bent', from: null }]])
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const send = vi.spyOn(client, 'submitChangeset').mockReturnValue(new Promise(() => {}))
  const outcome = expect(read().submit('')).rejects.toThrow(/^Your changes may still be going in/)
  await vi.advanceTimersByTimeAsync(130_000)
  await outcome
  expect(read()).toMatchObject({ count: 1, submitting: false })
  expect(send).toHaveBeenCalledTimes(1)
})

test('a try that is turned away does not make an earlier one forgotten', async () => {
  const { read, posted, answers } = await openDraft()
  read().setLook([['grass', { value: 'bent', from: null }]])
  answers.push(failure(undefined), failure(401), failure(429))
  for (const _ of answers.slice()) await expect(read().submit('')).rejects.toThrow()
  await read().submit('')
  expect(new Set(posted.map(({ publishId }) => publishId)).size).toBe(1)
})

test('no save is on its way while a draft is submitted: it would bring the draft back', async () => {
  const { read, client, saved, posted } = await openDraft()
  let answer = () => {}
  const save = client.patchEditorDraft
  client.patchEditorDraft = async (...args) => {
    await new Promise<void>(resolve => {
      answer = resolve
    })
    return save(...args)
  }
  read().setLook([['grass', { value: 'bent', from: null }]])
  read().retrySave()
  const submitted = read().submit('')
  await new Promise(resolve => setTimeout(resolve))
  expect([saved, posted]).toEqual([[], []])
  answer()
  await submitted
  expect(saved.map(lists => lists.length)).toEqual([1, 0])
})

test('what is edited while a submit is under way stays in the draft', async () => {
  const { read, client } = await openDraft()
  read().setLook([['grass', { value: 'bent', from: null }]])
  const send = client.submitChangeset
  client.submitChangeset = async (...args) => {
    read().setLook([['ground', { value: 'desert', from: null }]])
    return send(...args)
  }
  await read().submit('')
  expect([...read().look.keys()]).toEqual(['ground'])
})

test('what another window has saved goes in with the submit, which empties the draft', async () => {
  const { read, client, posted } = await openDraft()
  const look = (field: string) => ({ op: 'look', field, value: 'x', from: null }) as const
  read().setLook([['grass', look('grass')]])
  await client.saveEditorDraft('c1', { baseRevision: '7', batches: [[look('ground')]] })
  await read().submit('')
  expect(posted[0]!.changeset.changes).toEqual([look('ground'), look('grass')])
})

test.each([
  { fate: 'went in', isIn: true, left: ['ground'] },
  { fate: 'never arrived', isIn: false, left: ['grass', 'ground'] },
])(
  'a page that ends after an unheard submit that $fate leaves the rest',
  async ({ isIn, left }) => {
    const draft = await openDraft()
    const { read, store, line, reopen } = draft
    read().setLook([['grass', { value: 'bent', from: null }]])
    cutAtSubmit(draft, isIn)
    await expect(read().submit('')).rejects.toThrow(/^Your changes may still be going in/)
    read().setLook([['ground', { value: 'desert', from: null }]])
    store.endPage()
    line.isCut = false
    expect([...(await reopen()).state().content.look.keys()]).toEqual(left)
  },
)

test('what another machine has begun stays when the answer to a submit is heard only later', async () => {
  const { read, client, store } = await openDraft()
  read().setLook([['grass', { value: 'bent', from: null }]])
  const send = client.submitChangeset
  const ground = { op: 'look', field: 'ground', value: 'desert', from: null } as const
  client.submitChangeset = async (...args) => {
    const answer = await send(...args)
    await client.saveEditorDraft('c1', { baseRevision: '8', batches: [[ground]] })
    return answer
  }
  await read().submit('')
  expect(store.lists()).toEqual([[ground]])
  expect((await client.getEditorDraft()).draft?.batches).toEqual([[ground]])
})

test('an edit that is taken back stays so, also when the last save of an earlier page arrives later', async () => {
  const { read, store, client, reopen } = await openDraft()
  const save = client.patchEditorDraft
  let arrive = async () => {}
  client.patchEditorDraft = (...args) => {
    arrive = async () => void (await save(...args))
    return new Promise(() => {})
  }
  read().setLook([['grass', { value: 'bent', from: null }]])
  store.endPage()
  client.patchEditorDraft = save
  const next = await reopen()
  await arrive()
  next.edit(() => emptyDraft)
  next.saveNow()
  await next.whenSaved()
  expect(next.lists()).toEqual([])
  expect((await client.getEditorDraft()).draft?.batches).toEqual([])
})

test.each([
  { way: 'by its answer', isHeard: true, later: 2, states: ['filed', 'draft'] },
  { way: 'by the next look', isHeard: false, later: 2, states: ['filed', 'draft'] },
  { way: 'after the game started anew', isHeard: false, later: 1, states: ['draft'] },
])(
  'edits of the game are known to be submitted, found out $way, and later ones are not',
  async ({ isHeard, later, states }) => {
    const { read, store, client, line, reopen } = await openDraft()
    const takeFromGame = (seq: number, field: string) => {
      read().setLook([[field, { value: 'x', from: null }]])
      addGameEditsTaken('c1', [{ seq, state: 'draft' }])
    }
    takeFromGame(1, 'grass')
    const send = client.submitChangeset
    client.submitChangeset = async (...args) => {
      const reply = await send(...args)
      takeFromGame(later, 'ground')
      line.isCut = !isHeard
      if (!isHeard) throw failure(undefined)
      return reply
    }
    const outcome = await read()
      .submit('')
      .then(Boolean, () => false)
    expect(outcome).toBe(isHeard)
    store.endPage()
    line.isCut = false
    await reopen()
    expect([...readGameEditsTaken('c1').values()].map(({ state }) => state)).toEqual(states)
  },
)

test('what was edited after a submit of unknown outcome follows it, and nothing goes in twice', async () => {
  const { read, posted, answers } = await openDraft()
  read().setMapContext({ sources })
  read().setMap(map => pushMapBatch(map, [drag('green', 1)]))
  answers.push(failure(undefined))
  await expect(read().submit('Green')).rejects.toThrow(/^Your changes may still be going in/)
  read().setMap(map => pushMapBatch(map, [drag('sand', 51)]))
  await read().submit('Sand')
  const [first, again, rest] = posted
  expect(again).toEqual(first)
  expect(rest!.changeset).toEqual({
    baseRevision: '8',
    comment: 'Sand',
    changes: [drag('sand', 51)],
  })
  expect(read().count).toBe(0)

  // What was taken back since must not go in after all.
  read().setLook([['grass', { value: 'bent', from: null }]])
  answers.push(failure(503))
  await expect(read().submit('')).rejects.toThrow()
  read().dropLook('grass')
  read().setLook([['ground', { value: 'desert', from: null }]])
  await read().submit('')
  expect(posted.slice(4).map(({ changeset }) => changeset.changes)).toEqual([
    [{ op: 'look', field: 'ground', value: 'desert', from: null }],
  ])
})

test.each(['at once', 'later'])(
  'what went in unheard stays on the course when the draft is thrown away %s',
  async when => {
    const draft = await openDraft()
    const { read, store, line } = draft
    read().setLook([['grass', { value: 'bent', from: 'rye' }]])
    read().setHoleOrder([2, 1])
    cutAtSubmit(draft)
    await expect(read().submit('')).rejects.toThrow(/^Your changes may still be going in/)
    line.isCut = when === 'at once'
    await read().discard()
    line.isCut = false
    await store.whenCaughtUp()
    expect(store.lists()).toEqual([])
  },
)

test('a submit is over although the emptied draft is never saved', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { read, client } = await openDraft('c1', [
    [{ op: 'look', field: 'grass', value: 'a', from: null }],
  ])
  client.saveEditorDraft = client.patchEditorDraft = () => new Promise(() => {})
  const submit = read().submit('')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await submit).toMatchObject({ version: 8 })
  expect(read().submitting).toBe(false)
})

test('a submit that merges the course into another one does not wait to read it', async () => {
  const { read, page } = await openDraft()
  page.readAgain = () => new Promise(() => {})
  const picks = { survivorId: 'c2', nameFrom: 'c2', cardFrom: 'c2' }
  read().setMerge({ op: 'mergeListings', courseIds: ['c1', 'c2'], ...picks })
  expect(await read().submit('')).toMatchObject({ version: 8 })
}, 10_000)

test('edits after a submit start from the course as it is now', async () => {
  const { store } = await openDraft('c1', [[]])
  expect(store.state().baseRevision).toBe('7')
  const { read, posted } = await openDraft('c1', [
    [{ op: 'look', field: 'grass', value: 'a', from: null }],
  ])
  await read().submit('')
  expect(posted[0]!.changeset.baseRevision).toBe('3')
})

test('a submitted footprint stays where it is while the course is read again', async () => {
  const { read, cache } = await openDraft()
  const course = ['directory-course', 'c1']
  const sizes = { innerMeters: 1200, outerMeters: 2000 }
  cache.setQueryData(course, { footprint: { center: { lat: 1, lon: 1 }, ...sizes } })
  read().setSlot('terrain', [{ op: 'canvas', centerLat: 2, centerLon: 3, ...sizes }])
  await read().submit('')
  expect(cache.getQueryData(course)).toMatchObject({ footprint: { center: { lat: 2, lon: 3 } } })
})

test('what keeps a draft from being submitted is told together', async () => {
  const { read } = await openDraft()
  const place = {
    centerLat: 49,
    centerLon: 9,
    innerMeters: 900,
    outerMeters: 2400,
    widthMeters: 900,
    lengthMeters: 900,
  }
  read().setSlot('terrain', [{ op: 'canvas', ...place, from: { ...place, centerLon: 8 } }])
  read().setAddedRows(['new:1', 'new:2'])
  await expect(read().submit('')).rejects.toThrow(
    `${unbuiltFootprint.web} 2 tees you started have no name: name them or take them off.`,
  )
})

test('a course that may be in the directory already is not added unless the player insists', async () => {
  const { read, store, answers } = await openDraft('new')
  read().setDraft({ table: 'courses', rowId: 'new', field: 'name', value: 'Dunes' }, '')
  const similar = [{ id: 'x' }]
  answers.push({ proposed: false, similar }, { proposed: true, courseId: 'c9' })
  const refused = await read()
    .proposeNewCourse()
    .catch((error: unknown) => error)
  expect(refused).toBeInstanceOf(SimilarCourseError)
  expect(refused).toMatchObject({ similar })
  expect(read().editedCells.size).toBe(1)
  // Whoever has left meanwhile finds what they typed.
  expect(store.isSettled()).toBe(false)
  expect(await read().proposeNewCourse({ force: true })).toEqual({ courseId: 'c9' })
  expect(read().editedCells.size).toBe(0)
  expect(store.isSettled()).toBe(true)
})

test('what is in the course is not taken for new because the draft was saved with it after a lost answer', async () => {
  const { read, store, client, posted } = await openDraft()
  const send = client.submitChangeset
  const known = new Set<string | undefined>()
  client.submitChangeset = async (courseId, changeset, id) => {
    if (known.has(id)) return { revision: '8', version: 8 }
    const isFirst = known.size === 0
    known.add(id)
    const reply = await send(courseId, changeset, id)
    if (isFirst) throw failure(undefined)
    return reply
  }
  const grass = { value: 'bent', from: 'rye' }
  const submitted = read().submitNow([{ op: 'look', field: 'grass', ...grass }], '')
  await expect(submitted).rejects.toThrow(/^Your changes may still be going in/)
  read().setLook([['grass', grass]])
  read().setLook([['soil', { value: 'red', from: 'brown' }]])
  store.saveNow()
  await store.whenSaved()
  await read().submit('')
  expect(posted.at(-1)!.changeset.changes).toMatchObject([{ field: 'soil' }])
})
