// @vitest-environment happy-dom
import { act, memo } from 'react'
import { Route, Routes } from 'react-router'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DraftChange } from '../../course/draft/changes/draft-change'
import { pushMapBatch } from '../../course/draft/changes/map-history'
import { type StandIn, startStandIn } from '../../dev/stand-in/start'
import type { AuthContextValue } from '../frame/auth-provider'
import type { AuthSession } from '../frame/session'
import type { CourseDraft } from './course-draft'

const server: StandIn = await startStandIn({ port: 0 })
const realFetch = globalThis.fetch
vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: server.address })
const { openAt } = await import('../frame/test-app')
const { authApi } = await import('../frame/api/auth')
const { useAuth } = await import('../frame/auth-provider')
const { directoryApi } = await import('../frame/api/server')
const { default: CourseDraftProvider } = await import('./course-draft-provider')
const { DraftButton } = await import('./dialogs/draft-button')
const { useDraft } = await import('./use-draft')

beforeEach(() => {
  server.reset()
  vi.stubGlobal('fetch', realFetch)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// A page goes on with a draft that it was left with before all was saved.
afterEach(async () => {
  await act(() => draft.discard())
  await screen?.close()
})
afterAll(() => server.close())

let draft: CourseDraft
let auth: AuthContextValue
let looksDrawn = 0
const openMerged = vi.fn()

function Page() {
  draft = useDraft(all => all)
  auth = useAuth()
  return (
    <>
      <Looks />
      <DraftButton onLeave={() => {}} onMergedInto={openMerged} />
    </>
  )
}
const Looks = memo(() => {
  useDraft(({ look, setLook }) => ({ look, setLook }))
  looksDrawn++
  return null
})

const login = (who: string) => authApi.login(`${who}@tesk.test`, 'teskgolf')

let screen: Awaited<ReturnType<typeof openAt>> | undefined

/** Opens a course in the studio as this player would, and leaves what was open. */
async function openCourse(account: AuthSession, courseId: string) {
  await screen?.close()
  screen = await openAt(
    `/app/play/courses/${courseId}/guide`,
    <Routes>
      <Route path="/app/play/courses/:directoryId/guide" element={<CourseDraftProvider />}>
        <Route index element={<Page />} />
      </Route>
    </Routes>,
    { accounts: [account] },
  )
}
/** Drafts are saved a moment after an edit, and a busy machine is slow. */
const until = (check: () => unknown) => vi.waitFor(check, 15_000)
const whenLoaded = () =>
  until(() => {
    expect(draft.loaded).toBe(true)
    expect(draft.rowLabels.holeNumbers.size).toBeGreaterThan(0)
  })

test('two players meet on one par, and settle it without losing the rest', async () => {
  const [ann, ben] = [await login('player'), await login('admin')]
  const { saveSession } = await import('../frame/session')
  saveSession(ann)
  const found = await directoryApi.search('Great Heath')
  const { id } = found.items[0]!
  const card = await directoryApi.getEditableCard(id)
  const [first, second] = card.holes
  const setPar = (hole: typeof first, value: number) =>
    act(() => draft.setDraft({ table: 'holes', rowId: hole!.id, field: 'par', value }, hole!.par))

  await openCourse(ann, id)
  await whenLoaded()
  await setPar(first, 3)
  const drawn = looksDrawn
  await setPar(second, 6)
  expect(draft.count).toBe(2)
  // Nothing that this part shows has changed.
  expect(looksDrawn).toBe(drawn)
  await until(async () => {
    const { draft: saved } = await directoryApi.getEditorDraft(id)
    expect(saved?.batches.flat()).toHaveLength(2)
  })

  await openCourse(ben, id)
  await whenLoaded()
  expect(draft.count).toBe(0)
  await setPar(first, 5)
  await act(() => draft.submit('Longer now'))
  expect(draft.count).toBe(0)

  // The draft is as it was left.
  await openCourse(ann, id)
  await whenLoaded()
  expect(draft.count).toBe(2)
  await act(() => expect(draft.submit('')).rejects.toThrow('Somebody changed the same things'))
  const [conflict, ...others] = draft.conflicts
  expect([others, conflict]).toMatchObject([[], { current: 5, line: { change: { value: 3 } } }])
  await act(() => draft.resolve(conflict!.line, { keep: 'mine', from: conflict!.current }))
  await setPar(second, 9)
  await act(() => expect(draft.submit('')).rejects.toThrow('not accepted'))
  expect(draft.refused).toMatchObject([
    { reason: 'A par is 3 to 6', line: { change: { value: 9 } } },
  ])
  await setPar(second, 6)
  await act(() => draft.submit(''))
  const { holes } = await directoryApi.getEditableCard(id)
  expect(holes.slice(0, 2).map(({ par }) => par)).toEqual([3, 6])
})

test('a draft that cannot be read says so, takes no edits, and is read again on request', async () => {
  const ann = await login('player')
  const found = await directoryApi.search('Great Heath')
  const { id } = found.items[0]!
  await openCourse(ann, id)
  await whenLoaded()
  await act(() => draft.setLook([['grass', { value: 'bent', from: null }]]))
  await until(async () =>
    expect((await directoryApi.getEditorDraft(id)).draft?.batches).toHaveLength(1),
  )

  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    url.endsWith('/draft') ? Promise.reject(new TypeError('No route')) : realFetch(url, init),
  )
  await openCourse(ann, id)
  await until(() => expect(draft.saveError).toBe('No route'))
  await act(() => draft.setLook([['ground', { value: 'desert', from: null }]]))
  expect(draft).toMatchObject({ loaded: false, count: 0 })

  vi.stubGlobal('fetch', realFetch)
  await act(() => draft.retrySave())
  await whenLoaded()
  expect([...draft.look.keys()]).toEqual(['grass'])
  expect(draft.saveError).toBeNull()
})

test('a draft whose login has expired is saved once its player has signed in again', async () => {
  const ann = await login('player')
  const found = await directoryApi.search('Great Heath')
  const { id } = found.items[0]!
  await openCourse(ann, id)
  await whenLoaded()
  server.expireLogin('player@tesk.test')
  await act(() => draft.setLook([['grass', { value: 'bent', from: null }]]))
  await until(() => expect(draft.saveError).toMatch('Your session expired'))
  await act(() => auth.loginAgain('player@tesk.test', 'teskgolf'))
  await until(() => expect(draft.saveError).toBeNull())
  expect((await directoryApi.getEditorDraft(id)).draft?.batches).toHaveLength(1)
})

test('leaving asks while an edit is neither on the disk nor at the server', async () => {
  const open = () => {
    throw new Error('The disk is full')
  }
  vi.stubGlobal('indexedDB', { open })
  const request = async (_name: string, _options: object, work: (lock: object) => unknown) =>
    work({})
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue({ request } as unknown as LockManager)
  const asks = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const ann = await login('player')
  const found = await directoryApi.search('Great Heath')
  await openCourse(ann, found.items[0]!.id)
  await whenLoaded()
  expect(asks()).toBe(false)
  server.setReachable(false)
  await act(() => draft.setLook([['grass', { value: 'bent', from: null }]]))
  await until(() => expect(asks()).toBe(true))
  server.setReachable(true)
  await act(() => draft.retrySave())
  await until(() => expect(asks()).toBe(false))
  vi.stubGlobal('indexedDB', undefined)
})

test('a draft that comes after its card was given up asks for the card again', async () => {
  const ann = await login('player')
  const found = await directoryApi.search('Great Heath')
  const { id } = found.items[0]!
  await openCourse(ann, id)
  await whenLoaded()
  const [hole] = (await directoryApi.getEditableCard(id)).holes
  const par = { table: 'holes', rowId: hole!.id, field: 'par', value: 3 } as const
  await act(() => draft.setDraft(par, hole!.par))
  await until(async () =>
    expect((await directoryApi.getEditorDraft(id)).draft?.batches).toHaveLength(1),
  )

  let cardReads = 0
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    if (url.endsWith('/editable-card') && cardReads++ === 0) throw new TypeError('No route')
    if (url.endsWith('/draft')) await new Promise(resolve => setTimeout(resolve, 200))
    return realFetch(url, init)
  })
  await openCourse(ann, id)
  await whenLoaded()
  expect(draft.editedCells.size).toBe(1)
})

test('whoever merges the open course into another goes on with that one', async () => {
  const ann = await login('player')
  const { items } = await directoryApi.search('Millbrook')
  const [survivorId, id] = items.map(one => one.id!) as [string, string]
  await openCourse(ann, id)
  await whenLoaded()
  const picks = { survivorId, nameFrom: id, cardFrom: id }
  await act(() => draft.setMerge({ op: 'mergeListings', courseIds: [survivorId, id], ...picks }))
  for (const name of ['1 change · Submit', 'Submit 1 change']) {
    await screen!.click(screen!.button(name))
  }
  await until(() => expect(openMerged).toHaveBeenCalledWith(survivorId))
})

test('edits of shapes can be taken back while no map lists them, several only after a question', async () => {
  const ann = await login('player')
  const { items } = await directoryApi.search('Great Heath')
  await openCourse(ann, items[0]!.id!)
  await whenLoaded()
  await act(() => draft.setLook([['grass', { value: 'bent', from: null }]]))
  for (const pointsId of ['green', 'fairway']) {
    await act(() =>
      draft.setMap(map => pushMapBatch(map, [{ op: 'points', pointsId, points: [[1, 2]] }])),
    )
  }
  await screen!.click(screen!.button('3 changes · Submit'))
  const edits = "Take back: 2 edits to the course's shapes"
  const button = document.querySelector<HTMLElement>(`[aria-label="${edits}"]`)!
  button.focus()
  await screen!.click(button)
  await screen!.click(screen!.button('Cancel'))
  // A question gives the focus back a moment after it has gone.
  await until(() => expect(document.activeElement).toBe(button))
  const note = document.querySelector('textarea')!
  await act(() => note.focus())
  // As the game does, or another window: whoever types a note goes on with that.
  await act(() => draft.setLook([['grass', { value: 'fescue', from: null }]]))
  expect(document.activeElement).toBe(note)
  await screen!.click(button)
  expect(draft.lines).toHaveLength(3)
  await screen!.click(screen!.button('Take back 2 changes'))
  await until(() => expect(draft.lines.map(({ change }) => change.op)).toEqual(['look']))
})

test('the list that is opened to submit has what the player did on another machine', async () => {
  const ann = await login('player')
  const { items } = await directoryApi.search('Great Heath')
  const id = items[0]!.id!
  await openCourse(ann, id)
  await whenLoaded()
  await act(() => draft.setLook([['grass', { value: 'bent', from: null }]]))
  await until(async () => expect((await directoryApi.getEditorDraft(id)).draft).not.toBeNull())
  const looks = ['grass', 'ground'].map(field => ({ op: 'look', field, value: 'bent', from: null }))
  await directoryApi.saveEditorDraft(id, { baseRevision: '0', batches: [looks as DraftChange[]] })
  await screen!.click(screen!.button('1 change · Submit'))
  await vi.waitFor(() => screen!.button('Submit 2 changes'))
})
