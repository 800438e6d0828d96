// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { canonicalJson } from '../../course/draft/canonical-json'
import type { DraftedCard } from '../../course/draft/card-rows'
import type { DraftChange } from '../../course/draft/draft-change'
import { pushMapBatch } from '../../course/draft/map-history'
import { saveAccounts, saveSession } from '../frame/session'
import { testAccount } from '../frame/test-app'
import { readCourseDraft } from './course-draft'
import { createOpenDrafts, type OpenDraft } from './open-drafts'

/**
 * A player edits while the server is slow, fails and loses answers, courses and players change and
 * the page is loaded anew, all at random moments. Whatever is opened again must hold every edit.
 */

type Lists = DraftChange[][]
type StoredDraft = { baseRevision: string; batches: Lists; updatedAt: string }

function randomNumbers(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** Read at once: what a page still reads when it ends would go on after it. */
const response = (status: number, text: string) => ({
  ok: status < 400,
  status,
  headers: new Headers(),
  json: async () => JSON.parse(text),
})

const courses = ['course-a', 'course-b']
const players = ['ann', 'ben']
const card: DraftedCard = {
  course: { clubId: null },
  holes: [],
  tees: [],
  yardages: [],
}

/** Its events have a clock of their own: they go on when a page ends and takes its timers along. */
function unreliableServer(random: () => number) {
  const drafts = new Map<string, StoredDraft>()
  let stamps = 0
  let page = 0
  let isHealthy = false
  type Arrival = { at: number; run: () => void; write?: { key: string; page: number } }
  let events: Arrival[] = []
  const later = (ms: number, run: () => void, write?: Arrival['write']) =>
    events.push({ at: Date.now() + ms, run, write })
  /** What a closed page had under way arrives before the next page's first save. */
  function letArrive(key: string) {
    const earlier = events.filter(({ write }) => write?.key === key && write.page < page)
    events = events.filter(event => !earlier.includes(event))
    for (const { run } of earlier) run()
  }

  function answer(method: string, key: string, text: string | null): [number, object] {
    const stored = drafts.get(key)
    const body = text === null ? null : JSON.parse(text)
    if (method === 'GET') return [200, { draft: stored ?? null, revision: '7' }]
    if (method === 'POST') {
      drafts.delete(key)
      return [200, { revision: '8', version: 8 }]
    }
    if (method === 'PATCH' && (!stored || stored.updatedAt !== body.since)) return [409, {}]
    const batches =
      method === 'PATCH' ? [...stored!.batches.slice(0, body.keep), ...body.append] : body.batches
    const updatedAt = `stamp-${++stamps}`
    drafts.set(key, { baseRevision: body.baseRevision, batches, updatedAt })
    return [200, { updatedAt }]
  }

  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const token = new Headers(init.headers).get('authorization')?.replace('Bearer token-', '')
    const key = `${token} ${/directory\/([^/]+)/.exec(url)?.[1]}`
    const from = page
    return new Promise((resolve, reject) => {
      const settle = (run: () => void) =>
        later(isHealthy ? 0 : random() * 4000, () => from === page && run())
      const fate = isHealthy || init.method === 'POST' ? 1 : random()
      const drop = () => reject(new TypeError('Failed to fetch'))
      const isWrite = init.method !== 'GET'
      const arrive = () => {
        if (isWrite && from === page) letArrive(key)
        if (fate < 0.15) return settle(drop)
        if (fate < 0.25) return settle(() => resolve(response(503, '{}')))
        const [status, reply] = answer(init.method!, key, (init.body as string) ?? null)
        // A database gives the members of a record in an order of its own.
        const sorted = canonicalJson(reply)
        settle(fate < 0.35 ? drop : () => resolve(response(status, sorted)))
      }
      later(isHealthy ? 0 : random() * 500, arrive, isWrite ? { key, page } : undefined)
    })
  })

  return {
    drafts,
    heal: () => (isHealthy = true),
    async pass(ms: number) {
      const end = Date.now() + ms
      while (Date.now() < end || events.some(({ at }) => at <= end)) {
        // In small steps, as the page may ask for something meanwhile.
        const next = Math.min(end, Date.now() + 100, ...events.map(({ at }) => at))
        await vi.advanceTimersByTimeAsync(Math.max(0, Math.ceil(next - Date.now())))
        const due = events.filter(({ at }) => at <= Date.now())
        events = events.filter(event => !due.includes(event))
        for (const { run } of due) run()
        await vi.advanceTimersByTimeAsync(0)
      }
    },
    /** The page's timers and listeners end with it, and it hears no more answers. */
    endPage() {
      dispatchEvent(new Event('pagehide'))
      vi.clearAllTimers()
      stopListening()
      page++
    },
  }
}

function stopListening() {
  for (const [type, listener] of vi.mocked(addEventListener).mock.calls) {
    removeEventListener(type, listener as () => void)
  }
  vi.mocked(addEventListener).mockClear()
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(globalThis, 'addEventListener')
  localStorage.clear()
  saveAccounts(players.map(player => testAccount(player)))
})
afterEach(() => {
  stopListening()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([1, 2, 3, 66, 333, 354])('no edit is lost in 1500 random steps (%i)', async seed => {
  const random = randomNumbers(seed)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)]!
  const server = unreliableServer(random)
  const cache = new QueryClient()
  /** What each player made of each course, as lists of changes. */
  const made = new Map<string, string>()

  let drafts = createOpenDrafts()
  let player = players[0]!
  let course = courses[0]!
  let draft: OpenDraft
  let leave: () => void
  let checked = false
  const key = () => `${player} ${course}`
  const read = () => readCourseDraft(draft.store, draft.operations)
  const listed = () => canonicalJson(draft.store.lists())

  function open() {
    saveSession(testAccount(player))
    draft = drafts.find(player, course, cache)
    leave = drafts.enter(player, draft)
    draft.store.takeCard(card)
    checked = false
  }
  function reload() {
    server.endPage()
    drafts = createOpenDrafts()
    open()
  }

  let count = 0
  const edits = [
    () => {
      const change: DraftChange = { op: 'remove', unitId: `unit-${++count}` }
      read().setMap(map => pushMapBatch(map, [change]))
    },
    () => read().setMap(({ batches, cursor }) => ({ batches, cursor: Math.max(0, cursor - 1) })),
    () =>
      read().setLook([[pick(['grass', 'ground']), { value: pick(['x', 'y', 'z']), from: 'x' }]]),
    () => {
      const cell = { table: 'courses', rowId: '00000000-0000-4000-8000-000000000001' }
      read().setDraft(
        { ...cell, field: pick(['name', 'designer']), value: pick(['p', 'q', '']) },
        'p',
      )
    },
    () => {
      const at = { lon: ++count, lat: 0 }
      read().setSlot('layout', [
        { op: 'layoutMove', key: 'tee-1-White', kind: 'teeBox', holeNumber: 1, to: at },
      ])
    },
    () =>
      read().setHoleOrder(
        pick([
          [1, 2],
          [2, 1],
        ]),
      ),
  ]

  function check() {
    if (checked || !read().loaded) return
    checked = true
    expect(listed()).toBe(made.get(key()) ?? '[]')
  }

  open()
  for (let step = 0; step < 1500; step++) {
    const chance = random()
    check()
    if (chance < 0.6) {
      if (read().loaded) pick(edits)()
      if (read().loaded) made.set(key(), listed())
    } else if (chance < 0.625) {
      leave!()
      course = pick(courses)
      open()
    } else if (chance < 0.64) {
      // The login changes first; then the pages go.
      const next = pick(players)
      saveSession(testAccount(next))
      leave!()
      player = next
      open()
    } else if (chance < 0.66) reload()
    else if (chance < 0.665) {
      if (read().count > 0) {
        // It first asks for the draft, which may fail: then nothing was sent.
        for (let isSent = false; !isSent; ) {
          const sent = read()
            .submit('')
            .then(() => (isSent = true))
            .catch(() => {})
          await server.pass(60_000)
          await sent
        }
        made.set(key(), listed())
        expect(listed()).toBe('[]')
      }
    } else await server.pass(random() * pick([100, 1000, 10_000]))
  }

  server.heal()
  for (player of players) {
    for (course of courses) {
      leave!()
      open()
      await server.pass(120_000)
      check()
      expect(checked).toBe(true)
      expect(canonicalJson(server.drafts.get(key())?.batches ?? [])).toBe(made.get(key()) ?? '[]')
    }
  }
})
