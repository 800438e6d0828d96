// @vitest-environment happy-dom
import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StoredCard } from '../../course/draft/card/card-rows'
import { pushMapBatch } from '../../course/draft/changes/map-history'
import type { DraftList } from '../../course/draft/content/draft-lists'
import { compactChanges } from '../../course/draft/submit/compact-changes'
import { cardParts, mapParts } from '../../course/draft/undo/edit-notes'
import { saveAccounts, saveSession } from '../frame/session'
import { testAccount } from '../frame/test-app'
import { courseDraftOperations } from './course-draft'
import { createDraftStore } from './draft-store'
import { createOpenDrafts } from './open-drafts'
import type { createDraftSubmitter } from './submit-draft'
import { forgetfulJournal } from './sync/draft-journal'
import type { DraftClient } from './sync/draft-saver'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Stored = { baseRevision: string; batches: readonly DraftList[]; updatedAt: string }

/** One player's draft at the server, and windows that have it open. */
function twoWindows({ saveMs = 0 } = {}) {
  let stored: Stored | null = null
  let revision = 1
  let stamps = 0
  let reads = 0
  const put = (baseRevision: string, batches: readonly DraftList[]) => {
    stored = { baseRevision, batches: structuredClone(batches), updatedAt: `${++stamps}` }
    return { updatedAt: stored.updatedAt }
  }
  const client = {
    async getEditorDraft() {
      if (++reads > 1000) throw new Error('asked without end')
      return { draft: structuredClone(stored), revision: `${revision}` }
    },
    async saveEditorDraft(_id: string, draft: Stored) {
      if (saveMs > 0) await new Promise(resolve => setTimeout(resolve, saveMs))
      return put(draft.baseRevision, draft.batches)
    },
    patchEditorDraft: async (
      _id: string,
      patch: { baseRevision: string; since: string; keep: number; append: DraftList[] },
    ) => {
      if (stored?.updatedAt !== patch.since) throw Object.assign(new Error(), { status: 409 })
      return put(patch.baseRevision, [...stored.batches.slice(0, patch.keep), ...patch.append])
    },
  } as unknown as DraftClient
  const open = async (readUpTo = async () => false) => {
    const renewed = vi.fn(async () => {})
    const course = { readAgain: renewed, readUpTo }
    const store = createDraftStore('c1', client, forgetfulJournal, course)
    const operations = courseDraftOperations(store, {} as ReturnType<typeof createDraftSubmitter>)
    store.open()
    await vi.advanceTimersByTimeAsync(0)
    const looks = () =>
      [...store.state().content.look].map(([field, { value }]) => `${field} ${value}`)
    return { ...operations, store, looks, renewed }
  }
  return {
    open,
    saved: () => stored?.batches.flat().length,
    submitted(versions = 1) {
      stored = null
      revision += versions
    },
  }
}

const cardOf = (holes: StoredCard['holes'], yardages: StoredCard['yardages'] = []): StoredCard => ({
  course: { clubId: null },
  holes,
  tees: [{ id: 'white', name: 'White', isCombo: false }],
  yardages,
})

const look = (field: string, value: string) => [[field, { value, from: null }]] as const
const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

test('what one player changes in two windows comes together', async () => {
  const { open, saved } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  home.setLook(look('grass', 'bent'))
  home.setMap(map => pushMapBatch(map, [{ op: 'remove', unitId: 'u1' }]))
  await minutes(60)
  // It slept meanwhile, and knows of nothing.
  laptop.setLook(look('ground', 'desert'))
  laptop.setMap(map => pushMapBatch(map, [{ op: 'remove', unitId: 'u2' }]))
  await minutes(1)
  expect(saved()).toBe(4)
  expect(laptop.looks()).toEqual(['grass bent', 'ground desert'])

  home.store.comeBack()
  await minutes(1)
  expect(home.looks()).toEqual(['grass bent', 'ground desert'])
  home.dropLook('grass')
  home.setLook(look('ground', 'parkland'))
  await minutes(1)
  laptop.store.comeBack()
  await minutes(1)
  expect(laptop.looks()).toEqual(['ground parkland'])
  expect(laptop.store.state().content.map.batches).toHaveLength(2)
})

test('undo takes back the own edits, and leaves what the other machine has done in between', async () => {
  const { open } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const edit = async ({ setMap, setDraft, setSlot, store }: typeof home, name: string) => {
    store.nextPress()
    setMap(map => pushMapBatch(map, [{ op: 'remove', unitId: name }]))
    setDraft({
      table: 'courses',
      rowId: '00000000-0000-4000-8000-000000000001',
      field: name,
      value: 1,
    })
    setSlot('layout', [...store.state().content.slots.layout, { op: 'layoutRemove', key: name }])
    await minutes(1)
  }
  for (const { store } of [home, laptop]) store.setCard(cardOf([]))
  await edit(home, 'first')
  await edit(laptop, 'theirs')
  await edit(home, 'second')
  const left = () => JSON.stringify(home.store.lists()).match(/first|theirs|second/g)
  const all = left()
  const parts = [mapParts, cardParts, ['layout']] as const
  for (const one of parts) home.undo(one)
  expect(left()).toEqual(['first', 'theirs', 'first', 'theirs', 'first', 'theirs'])
  for (const one of parts) for (let time = 0; time < 2; time++) home.undo(one)
  expect(left()).toEqual(['theirs', 'theirs', 'theirs'])
  for (const one of parts) for (let time = 0; time < 2; time++) home.redo(one)
  expect(left()?.toSorted()).toEqual(all?.toSorted())
})

test('what is changed in two windows within seconds comes together, too', async () => {
  const { open, saved } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
  await seconds(3)
  home.setLook(look('grass', 'bent'))
  await seconds(1)
  laptop.setLook(look('ground', 'desert'))
  await seconds(3)
  expect(saved()).toBe(2)

  // With shapes in the draft only the rest of it is sent.
  laptop.setMap(map => pushMapBatch(map, [{ op: 'remove', unitId: 'u1' }]))
  await seconds(1)
  home.store.comeBack()
  await seconds(1)
  home.setLook(look('flag', 'red'))
  await seconds(1)
  laptop.setLook(look('soil', 'red'))
  await seconds(1)
  expect(saved()).toBe(5)
})

test('of a draft that two machines begin at the same moment, nothing is lost', async () => {
  const { open, saved } = twoWindows({ saveMs: 20 })
  const machines = [await open(), await open()]
  machines[0]!.setLook(look('grass', 'bent'))
  machines[1]!.setLook(look('ground', 'desert'))
  await minutes(1)
  expect(saved()).toBe(2)
  for (const { store } of machines) store.comeBack()
  await minutes(1)
  for (const { looks } of machines) expect(looks().sort()).toEqual(['grass bent', 'ground desert'])
})

test('a tee without a name yet stays when the other window has changed something', async () => {
  const { open } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  for (const { store } of [home, laptop]) store.setCard(cardOf([]))
  home.setAddedRows(['new:1'])
  home.setDraft({ table: 'tees', rowId: 'new:1', field: 'name', value: 'Blue' })
  await minutes(1)
  laptop.setAddedRows(['new:1'])
  laptop.setDraft({ table: 'tees', rowId: 'new:1', field: 'colorHex', value: '#fff' })
  laptop.store.comeBack()
  await minutes(1)
  const { addedRows, editedCells } = laptop.store.state().content
  // Somebody is typing into the one that was here first.
  expect(addedRows).toEqual(['new:2', 'new:1'])
  expect([...editedCells.values()].map(({ rowId, value }) => `${rowId} ${value}`)).toEqual([
    'new:2 Blue',
    'new:1 #fff',
  ])
})

test('what is typed into a new tee stays there while the other window adds one', async () => {
  const { open } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const holes = Array.from({ length: 9 }, (_, index) => ({ id: `h${index}`, number: index + 1 }))
  const begin = ({ setAddedRows, setDraft }: typeof home, name: string) => {
    setAddedRows(['new:1'])
    setDraft({ table: 'tees', rowId: 'new:1', field: 'name', value: name })
  }
  for (const { store } of [home, laptop]) store.setCard(cardOf(holes))
  begin(home, 'Blue')
  await minutes(0.01)
  begin(laptop, 'Red')
  for (const { id } of holes) {
    laptop.setDraft({ table: 'hole_tees', rowId: `new:1/${id}`, field: 'yardage', value: 300 })
    await minutes(0.02)
  }
  const tees = laptop.store.lists().flat()
  expect(tees.map(tee => tee.op === 'addTee' && Object.keys(tee.yardages!).length)).toEqual([0, 9])
})

test('what is typed for one tee and for new holes in two windows comes together', async () => {
  const { open } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const type = ({ setDraft }: typeof home, number: number, value: number) => {
    const rowId = `newhole:${number}`
    setDraft({ table: 'holes', rowId, field: 'par', value })
    setDraft({ table: 'hole_tees', rowId: `newyd:white/${rowId}`, field: 'yardage', value: 100 })
  }
  for (const { store } of [home, laptop]) store.setCard(cardOf([]))
  type(home, 1, 5)
  type(laptop, 2, 3)
  await minutes(1)
  home.store.comeBack()
  await minutes(1)
  expect(home.store.lists().flat()).toMatchObject([
    { op: 'addHoles', holes: [{ par: 5 }, { par: 3 }] },
    { op: 'addYardages', yardages: { 1: 100, 2: 100 } },
  ])
})

test('pins and hitting spots that two windows add all stay', async () => {
  const { open } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const place = ({ setSlot }: typeof home, lon: number) => {
    const added = { op: 'layoutAdd', holeNumber: 1, at: { lon, lat: 0 } } as const
    const pin = { ...added, kind: 'pin', pinDay: 'thursday' } as const
    setSlot('layout', [pin, { ...added, kind: 'teeBox', label: 'Practice' }])
  }
  place(home, 1)
  place(laptop, 2)
  await minutes(1)
  expect(compactChanges(laptop.store.lists().flat())).toHaveLength(4)
})

test('what was typed for new holes stays when somebody else adds those holes', async () => {
  const draft = await twoWindows().open()
  const { store } = draft
  store.setCard(cardOf([]))
  const type = (table: string, rowId: string, field: string, value: number) =>
    draft.setDraft({ table, rowId, field, value })
  type('holes', 'newhole:1', 'par', 4)
  type('holes', 'newhole:2', 'par', 5)
  type('hole_tees', 'newyd:white/newhole:1', 'yardage', 380)
  type('hole_tees', 'newyd:white/newhole:2', 'yardage', 510)
  const added = [
    { id: 'h1', number: 1, par: 4 },
    { id: 'h2', number: 2, par: 4 },
  ]
  store.setCard(cardOf(added, [{ id: 'y1', teeId: 'white', holeId: 'h1', yardage: 390 }]))
  expect([...store.state().content.editedCells.keys()]).toEqual([
    'holes:h2:par',
    'hole_tees:y1:yardage',
    'hole_tees:newyd:white/h2:yardage',
  ])
  draft.undo(cardParts)
  expect(store.state().content.editedCells.size).toBe(0)
})

test('what was typed for holes stays when somebody else takes them off the card', async () => {
  const { setAddedRows, setDraft, store } = await twoWindows().open()
  const card = (ids: string, count: number) => {
    const holes = Array.from({ length: count }, (_, index) => index + 1)
    return cardOf(
      holes.map(number => ({ id: `${ids}${number}`, number })),
      // The tee has a row for the ninth hole and the last, and none for those between.
      holes
        .filter(number => number % 9 === 0)
        .map(number => ({
          id: rowOf(ids, number),
          teeId: 'white',
          holeId: `${ids}${number}`,
          yardage: null,
        })),
    )
  }
  const rowOf = (ids: string, number: number) =>
    `00000000-0000-4000-8000-${ids}${String(number).padStart(11, '0')}`
  store.setCard(card('a', 18))
  setAddedRows(['new:1'])
  setDraft({ table: 'tees', rowId: 'new:1', field: 'name', value: 'Blue' })
  const type = (rowId: string, value: number) =>
    setDraft({ table: 'hole_tees', rowId, field: 'yardage', value })
  type('new:1/a9', 410)
  type('new:1/a18', 520)
  type('newyd:white/a17', 380)
  type(rowOf('a', 18), 500)

  store.setCard(card('a', 9))
  const tee = { op: 'addTee', yardages: { 9: 410, 18: 520 } }
  expect(store.lists().flat()).toMatchObject([
    { op: 'addHoles' },
    tee,
    { op: 'addYardages', teeId: 'white', yardages: { 17: 380, 18: 500 } },
  ])
  // Put back, they are new rows.
  store.setCard(card('b', 18))
  expect(store.lists().flat()).toMatchObject([
    tee,
    { op: 'addYardages', teeId: 'white', yardages: { 17: 380 } },
    { op: 'field', rowId: rowOf('b', 18), value: 500 },
  ])
})

test('a correction that comes after its new tee went in leaves what was filled in since', async () => {
  const { open, submitted } = twoWindows()
  const [home, laptop] = [await open(), await open()]
  const holes = [1, 2, 3].map(number => ({ id: `h${number}`, number }))
  const card = cardOf(holes)
  const type = ({ setDraft }: typeof home, rowId: string, value: number) =>
    setDraft({ table: 'hole_tees', rowId, field: 'yardage', value })
  for (const { store } of [home, laptop]) store.setCard(card)
  home.setAddedRows(['new:1'])
  home.setDraft({ table: 'tees', rowId: 'new:1', field: 'name', value: 'Gold' })
  type(home, 'new:1/h1', 300)
  type(home, 'new:1/h2', 400)
  await minutes(1)
  laptop.store.comeBack()
  await minutes(1)

  submitted()
  const [first, second] = ['a', 'b'].map(end => `00000000-0000-4000-8000-00000000000${end}`)
  const withGold = {
    ...card,
    tees: [{ id: 'gold', name: 'Gold', isCombo: false }],
    yardages: [
      { id: first!, teeId: 'gold', holeId: 'h1', yardage: 300 },
      { id: second!, teeId: 'gold', holeId: 'h2', yardage: 400 },
    ],
  }
  home.store.setCard(withGold)
  type(home, second!, 410)
  type(home, 'newyd:gold/h3', 500)
  await minutes(1)
  type(laptop, 'new:1/h1', 310)
  await minutes(1)
  laptop.store.setCard(withGold)
  expect(laptop.store.lists().flat()).toMatchObject([
    { op: 'addYardages', yardages: { 3: 500 } },
    { op: 'field', rowId: second, value: 410 },
    { op: 'field', rowId: first, value: 310, from: 300 },
  ])
})

test('a draft that was submitted in one window is not left to submit in the other', async () => {
  const { open, submitted } = twoWindows()
  const home = await open()
  home.setLook(look('grass', 'bent'))
  await minutes(1)
  const laptop = await open()
  expect(laptop.looks()).toEqual(['grass bent'])
  const idle = await open()
  submitted()
  await minutes(1)
  idle.store.comeBack()
  await minutes(1)
  expect(idle.looks()).toEqual([])
  // Else the next edit would clash with the player's own submit.
  expect(idle.store.state().baseRevision).toBe('2')
  laptop.setLook(look('ground', 'desert'))
  await laptop.store.whenCaughtUp()
  expect(laptop.looks()).toEqual(['ground desert'])
  expect(laptop.renewed).toHaveBeenCalled()
})

test('a draft that is submitted while another window opens it does not open as it was', async () => {
  const { open, submitted } = twoWindows()
  const home = await open()
  home.setLook(look('grass', 'bent'))
  await minutes(1)
  // The page then shows the course with the draft in it, where the same choice would count as none.
  const readAgain = async () => {
    submitted()
    return true
  }
  const late = await open(vi.fn(async () => false).mockImplementationOnce(readAgain))
  expect(late.looks()).toEqual([])
  expect(late.store.state().baseRevision).toBe('2')
})

test('a server that has gone back to an older version still gets the edits', async () => {
  const { open, saved, submitted } = twoWindows()
  submitted()
  const home = await open()
  submitted(-1)
  home.setLook(look('grass', 'bent'))
  await minutes(1)
  expect(saved()).toBe(1)
})

test('edits made after a submit in one window do not clash with it in the other', async () => {
  const { open, submitted } = twoWindows()
  const idle = await open()
  submitted()
  const busy = await open()
  busy.setLook(look('grass', 'bent'))
  await minutes(1)
  idle.store.comeBack()
  await minutes(1)
  expect(idle.looks()).toEqual(['grass bent'])
  expect(idle.store.state().baseRevision).toBe('2')
})

test('a course that was changed while it was closed is read anew before it can be edited', async () => {
  let revision = '1'
  const reply = () => ({ draft: null, revision })
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(reply()), { status: 200 }))
  const ann = testAccount('ann')
  saveAccounts([ann])
  saveSession(ann)
  const cache = new QueryClient({ defaultOptions: { queries: { gcTime: Infinity } } })
  const map = ['course-editor', 'c1']
  const drafts = createOpenDrafts()
  const visit = async () => {
    cache.setQueryData(map, 'as it was')
    await minutes(1)
    const draft = drafts.find(ann.user.id, 'c1', cache)
    const leave = drafts.enter(ann.user.id, draft)
    await vi.waitFor(() => expect(draft.store.state().isLoaded).toBe(true))
    const isForgotten = cache.getQueryData(map) === undefined
    leave()
    await minutes(1)
    return isForgotten
  }
  await visit()
  expect(await visit()).toBe(false)
  revision = '2'
  expect(await visit()).toBe(true)
  // As after a submit, when the page has read the course by itself.
  revision = '3'
  await drafts.find(ann.user.id, 'c1', cache).store.rereadCourse(revision)
  expect(await visit()).toBe(false)
  vi.unstubAllGlobals()
})

test('a page is not held up by a submit, and sees the submitted course only once the draft knows', async () => {
  let draft: Stored | null = null
  let revision = '1'
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    if (method === 'POST') {
      await new Promise(resolve => setTimeout(resolve, 30_000))
      draft = null
      revision = '2'
      throw new TypeError('Failed to fetch')
    }
    if (method === 'PUT') draft = { ...JSON.parse(String(body)), updatedAt: '1' }
    const reply = address.endsWith('/editor/draft') ? { updatedAt: '1', draft, revision } : {}
    return new Response(JSON.stringify(reply), { status: 200 })
  })
  const ann = testAccount('ann')
  saveAccounts([ann])
  saveSession(ann)
  const cache = new QueryClient()
  const drafts = createOpenDrafts()
  const { store, operations } = drafts.find(ann.user.id, 'c1', cache)
  const leave = drafts.enter(ann.user.id, { store, operations })
  await vi.waitFor(() => expect(store.state().isLoaded).toBe(true))
  operations.setLook(look('grass', 'bent'))
  await minutes(1)
  const submit = operations.submit('')
  await minutes(0.2)
  const page = new QueryObserver(cache, {
    queryKey: ['course-editor', 'c1'],
    queryFn: async () => `at ${revision}`,
  })
  const draftBeside = new Map<string, number>()
  const close = page.subscribe(({ data }) => {
    if (data && !draftBeside.has(data)) draftBeside.set(data, store.lists().length)
  })
  await minutes(0.1)
  expect([...draftBeside]).toEqual([['at 1', 1]])
  await minutes(1)
  await submit
  expect([...draftBeside]).toEqual([
    ['at 1', 1],
    ['at 2', 0],
  ])
  close()
  leave()
  vi.unstubAllGlobals()
})
