/**
 * One player at work on one course, in one window or several, over a connection that loses what it likes.
 * The server keeps drafts by the stand-in's own rules; its course is a few values, a shape and a water.
 */
import { QueryClient } from '@tanstack/react-query'
import type { DraftChange } from '../../course/draft/draft-change'
import type { DraftContent } from '../../course/draft/draft-content'
import { batchesInForce, pushMapBatch } from '../../course/draft/map-history'
import type { SubmitElsewhere } from '../../course/draft/reconcile-reads'
import type { PreparedSources } from '../../course/sources/document/document'
import {
  type DraftedCourse,
  patchDraft,
  publishOnce,
  putDraft,
  readDraft,
} from '../../dev/stand-in/draft-rules'
import type { ChangesetRecord } from '../../server/types/directory-course'
import { courseDraftOperations, readCourseDraft } from './course-draft'
import type { DraftJournal } from './draft-journal'
import type { KeptDraft } from './draft-records'
import { createDraftStore } from './draft-store'
import type { KillableJournal } from './killable-pages.fixture'
import { draftSubmits, type SubmitClient } from './submit-draft'

export function randomNumbers(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** What the course says, by the name of each thing. */
type Values = Record<string, string>

const atFirst: Values = {
  grass: 'x',
  ground: 'x',
  par: '4',
  size: '1000',
  green: '0',
  water: 'pond',
  trees: '0',
}

const sourcesOf = (course: Values): PreparedSources => ({
  version: 1,
  context: {},
  units: [{ id: 'u-green', slot: 'osmGolf.greens', value: { $pts: 'green' } }],
  pointLists: [{ id: 'green', points: ring(Number(course.green)) }],
})

const ring = (x: number, height = 5): [number, number][] => [
  [x, 0],
  [x + 5, 0],
  [x, height],
]

/** What a change makes of the course, and what it says was there before. */
function meaningOf(change: DraftChange): { name: string; value: string; from?: string } {
  switch (change.op) {
    case 'look':
      return { name: change.field, value: change.value, from: String(change.from) }
    case 'field':
      return { name: change.field, value: String(change.value), from: String(change.from) }
    case 'canvas':
      return { name: 'size', value: String(change.innerMeters) }
    case 'points':
      // Known only where the player has put their own over it.
      return {
        name: 'green',
        value: String(change.points[0]![0]),
        ...('from' in change && { from: String(change.from) }),
      }
    case 'water':
      return { name: 'water', value: change.value, from: String(change.from) }
    default:
      throw new Error(`nobody made ${change.op}`)
  }
}

const isPlanting = (change: DraftChange) => change.op === 'tree'

/** A tree that goes in twice stands there twice; everything else has one value. */
const withChanges = (course: Values, changes: readonly DraftChange[]): Values => ({
  ...course,
  ...Object.fromEntries(
    changes
      .filter(change => !isPlanting(change))
      .map(change => {
        const { name, value } = meaningOf(change)
        return [name, value]
      }),
  ),
  trees: String(Number(course.trees) + changes.filter(isPlanting).length),
})

const changesIn = ({ drafts, look, map, slots }: DraftContent): DraftChange[] => [
  ...[...drafts.values()].map(
    draft => ({ op: 'field', ...draft, from: draft.from ?? null }) as DraftChange,
  ),
  ...slots.terrain,
  ...[...look].map(([field, edit]): DraftChange => ({ op: 'look', field, ...edit })),
  ...batchesInForce(map).flat(),
]

const failure = (status?: number, code?: string) =>
  Object.assign(new Error(code ?? `status ${status}`), { status, code })

const card = { course: { clubId: null }, holes: [], tees: [], yardages: [] }

type Options = {
  windows?: number
  /** Whether requests and answers get lost; slow they are always. */
  isLossy?: boolean
  /** By default, each window's journal is a record in memory. */
  journalOf?: (window: number) => KillableJournal
  log?: (text: string) => void
}

export function startPlay(
  seed: number,
  { windows = 1, isLossy = true, journalOf, log }: Options = {},
) {
  const random = randomNumbers(seed)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)]!

  let isHealthy = false

  // The server
  const server: DraftedCourse = { drafts: new Map(), published: new Map(), revision: 7 }
  let course = atFirst
  /** The revision that last changed each thing. */
  const changedAt = new Map<string, number>()

  const publish = ({ baseRevision, changes }: ChangesetRecord) => {
    const values = changes.filter(change => !isPlanting(change))
    const conflicts = changes.flatMap((change, index) => {
      if (isPlanting(change)) return []
      const { name, from } = meaningOf(change)
      const isClash = (changedAt.get(name) ?? 0) > Number(baseRevision) && from !== course[name]
      return isClash ? { index, current: course[name] } : []
    })
    if (conflicts.length > 0) {
      throw Object.assign(failure(409, 'changeset_conflict'), { details: { conflicts } })
    }
    course = withChanges(course, changes)
    server.revision++
    for (const change of values) changedAt.set(meaningOf(change).name, server.revision)
  }

  function connect(window: number) {
    const underWay = new Set<() => void>()
    let isCut = false

    function ask<Reply>(what: string, work: () => Reply): Promise<Reply> {
      if (isCut) return new Promise(() => {})
      const fate = isLossy && !isHealthy ? random() : 1
      const [way, wayBack] = isHealthy ? [0, 0] : [random() * 300, random() * pick([300, 5000])]
      return new Promise((resolve, reject) => {
        const arrive = () => {
          underWay.delete(arrive)
          const answer = (run: () => void) => setTimeout(() => isCut || run(), wayBack)
          if (fate < 0.12) return void answer(() => reject(failure()))
          if (fate < 0.17) return void answer(() => reject(failure(pick([429, 503, 401]))))
          try {
            const reply = structuredClone(work())
            log?.(`  ${window} ${what} ${fate < 0.3 ? 'is lost on its way back' : ''}`)
            answer(() => (fate < 0.3 ? reject(failure(pick([undefined, 502]))) : resolve(reply)))
          } catch (error) {
            log?.(`  ${window} ${what} ${(error as Error).message}`)
            answer(() => reject(error))
          }
        }
        underWay.add(arrive)
        setTimeout(() => underWay.has(arrive) && arrive(), way)
      })
    }

    const client = {
      getEditorDraft: () => ask('read', () => readDraft(server, 'ann') as never),
      saveEditorDraft: (_id, draft) =>
        ask(`put at ${draft.baseRevision} ${JSON.stringify(draft.batches)}`, () =>
          putDraft(server, 'ann', draft as never),
        ),
      patchEditorDraft: (_id, patch) =>
        ask(`patch at ${patch.baseRevision} ${patch.keep} ${JSON.stringify(patch.append)}`, () =>
          patchDraft(server, 'ann', structuredClone(patch) as never),
        ),
      submitChangeset: (_id, changeset, id) =>
        ask(
          `submit ${id?.slice(0, 4)} ${JSON.stringify(changeset)}`,
          () => publishOnce(server, 'ann', id, () => publish(changeset)) as never,
        ),
      proposeAddCourse: () => Promise.reject(new Error('not played')),
    } satisfies SubmitClient

    return {
      ask,
      client,
      /** The page ends. What it has sent arrives at once, later or never. */
      cut() {
        isCut = true
        const sent = [...underWay]
        underWay.clear()
        for (const arrive of sent) {
          if (random() < 0.5) continue
          // A late first save replaces whatever another window has saved: only the server could tell.
          if (isLossy && random() < 0.5) setTimeout(arrive, random() * 10_000)
          else arrive()
        }
      },
    }
  }

  // This machine's disk, and the windows that have the draft open
  const disk = new Map<number, KeptDraft>()
  const openWindows = new Set<number>()
  const submits = new Map<string, SubmitElsewhere>()
  let turn: Promise<unknown> = Promise.resolve()
  const openJournal = (window: number): DraftJournal => {
    let isOpen = true
    let underWay = 0
    let begun = turn
    let end = () => {}
    let taken: number[] = []
    let land = () => {}
    return {
      async read() {
        openWindows.add(window)
        taken = [...disk.keys()].filter(other => !openWindows.has(other))
        return [window, ...taken].flatMap(from => structuredClone(disk.get(from)) ?? [])
      },
      async write(kept) {
        const copy = structuredClone(kept)
        land = () => {
          if (!isOpen) return
          if (copy) disk.set(window, copy)
          else disk.delete(window)
          for (const other of taken) disk.delete(other)
          taken = []
        }
        const landing = land
        await new Promise(resolve => setTimeout(resolve, 2))
        landing()
      },
      async noteSubmit(noted) {
        submits.set(noted.submit.id, structuredClone(noted))
      },
      submits: async () => structuredClone([...submits.values()]),
      async inTurn(work) {
        // A page that has ended holds up nobody.
        if (!isOpen) return new Promise(() => {})
        if (underWay++ === 0) {
          begun = turn
          const ended = new Promise<void>(resolve => (end = resolve))
          turn = begun.then(() =>
            Promise.race([ended, new Promise(resolve => setTimeout(resolve, 60_000))]),
          )
        }
        await begun
        try {
          return await work()
        } finally {
          if (--underWay === 0) end()
        }
      },
      close() {
        if (!isOpen) return
        // What a page has begun to write is written.
        land()
        isOpen = false
        end()
        openWindows.delete(window)
      },
    }
  }

  // The page
  let told = 0
  function openPage(window: number) {
    const { ask, client, cut } = connect(window)
    /** The course as the page has read it; null until then. */
    let read: Values | null = null
    let readAt = 0
    let openedAt: string | null = null
    const killable = journalOf?.(window)
    const journal = killable ?? openJournal(window)
    const cache = new QueryClient()
    let reads = 0
    let underWay: Promise<void> | null = null
    async function readCourse() {
      const number = ++reads
      while (number === reads) {
        try {
          const answer = await store.readCourse(() => ask('course', () => course))
          if (number !== reads) break
          read = answer
          readAt = Date.now()
          showCourse()
          underWay = null
          return
        } catch {
          await new Promise(resolve => setTimeout(resolve, 1000))
        }
      }
      await underWay
    }
    /** A later read replaces one under way. */
    const readAgain = () => (underWay = readCourse())
    /** As a page does by itself: when it is opened, and when the player comes back to it. */
    const lookAtCourse = () => underWay ?? readAgain()
    const store = createDraftStore('c1', client, journal, {
      readAgain,
      async readUpTo(revision, askedAt) {
        const isOlder = revision !== openedAt && readAt > 0 && readAt < askedAt
        if (isOlder) await lookAtCourse()
        openedAt = revision
        return isOlder
      },
    })
    function showCourse() {
      store.takeCard(card)
      store.learn({ mapContext: { sources: sourcesOf(read!) } })
    }
    let known: readonly DraftChange[] = []
    store.subscribe(() => {
      const { stuck } = store.state()
      told += stuck.filter(change => isPlanting(change) && !known.includes(change)).length
      known = stuck
    })
    const submits = draftSubmits(store, client, cache)
    const operations = courseDraftOperations(store, submits)
    // Wherever the footprint goes, terrain is built.
    store.subscribe(() => {
      const { content, builtFootprint } = store.state()
      const footprint = content.slots.terrain.find(change => change.op === 'canvas') ?? null
      if (footprint !== builtFootprint) operations.setBuiltFootprint(footprint)
    })
    store.open()
    void lookAtCourse()
    return {
      store,
      end(isKilled = false) {
        if (killable) killable.end(isKilled)
        else journal.close()
        store.close()
        cut()
      },
      lookAtCourse,
      /** Whether there is something to edit. */
      isOpen: () => read !== null && store.state().isLoaded,
      draft: () => readCourseDraft(store, operations),
      course: () => read!,
      /** As the player sees it. */
      shown: () => {
        const { unread, content } = store.state()
        const published = unread.filter(({ since }) => since > readAt)
        return withChanges(
          read!,
          [...published.map(one => one.content), content].flatMap(changesIn),
        )
      },
    }
  }
  const pages = Array.from({ length: windows }, (_, window) => openPage(window))
  let at = 0
  let page = pages[0]!

  let trees = 0
  /** As many as the player means to have. */
  let standing = 0
  const setLook = (field: string) => {
    const edit = { value: pick(['x', 'y', 'z']), from: page.course()[field]! }
    page.draft().setLook([[field, edit]])
  }
  const edits = {
    grass: () => setLook('grass'),
    ground: () => setLook('ground'),
    par() {
      const cell = { table: 'holes', rowId: '00000000-0000-4000-8000-000000000001', field: 'par' }
      page.draft().setDraft({ ...cell, value: pick(['3', '4', '5']) }, page.course().par!)
    },
    green() {
      // The very same edit in a new draft looks as if the old one were still there.
      const points = ring(Math.floor(random() * 4), windows > 1 ? 5 + random() : 5)
      page.draft().setMap(map => pushMapBatch(map, [{ op: 'points', pointsId: 'green', points }]))
    },
    water() {
      const value = pick(['pond', 'lake', 'river'])
      const from = page.shown().water!
      const change = { op: 'water', waterId: 'w', field: 'kind', value, from } as const
      if (value !== from) page.draft().setMap(map => pushMapBatch(map, [change]))
    },
    size() {
      const innerMeters = 1000 + Math.floor(random() * 4) * 100
      const change = { op: 'canvas', centerLat: 0, centerLon: 0, innerMeters } as const
      page.draft().setSlot('terrain', [{ ...change, outerMeters: 2 * innerMeters }])
    },
    trees() {
      const tree = { lon: trees, lat: 0 }
      standing++
      const change = { op: 'tree', edit: { op: 'add', ref: `new:${trees++}`, tree } } as const
      page.draft().setMap(map => pushMapBatch(map, [change]))
    },
    undo() {
      const { map } = page.draft()
      if (map.batches[map.cursor - 1]?.some(isPlanting)) standing--
      page.draft().setMap({ ...map, cursor: Math.max(0, map.cursor - 1) })
    },
    dropLook: () => page.draft().dropLook(pick(['grass', 'ground'])),
  }

  return {
    random,
    pick,
    page: () => page,
    edit(names: readonly (keyof typeof edits)[] = Object.keys(edits) as (keyof typeof edits)[]) {
      const name = pick(names)
      edits[name]()
      return name
    },
    async discard() {
      standing = Number(page.course().trees) - told
      await page.draft().discard()
    },
    /** Nothing takes back a tree that went in before: the player is told so. */
    treesMeant: () => String(standing + told),
    /** Sends this part of the draft alone, as the Terrain step does. */
    placeFootprint: () =>
      page.draft().submitNow(page.draft().slot('terrain'), "Placed the course's footprint"),
    /** As after a reload, or with `isKilled` as after a crash. */
    reload({ isKilled }: { isKilled: boolean }) {
      if (!isKilled) page.store.endPage()
      page.end(isKilled)
      page = pages[at] = openPage(at)
    },
    window: () => at,
    end() {
      for (const one of pages) one.end()
    },
    /** The player goes on in this window. */
    turnTo(window: number) {
      if (window === at) return
      at = window
      page = pages[at]!
      page.store.comeBack()
    },
    heal: () => (isHealthy = true),
    course: () => course,
    server,
  }
}
