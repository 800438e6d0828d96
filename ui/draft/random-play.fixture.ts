/**
 * One player at work on one course, in one window or several, over a connection that loses what it likes.
 * The server keeps drafts by the stand-in's own rules; its course is a few values, a shape and a water.
 */
import { QueryClient } from '@tanstack/react-query'
import { cardRowLabels } from '../../course/draft/card/card-rows'
import { newTeeRef } from '../../course/draft/changes/card-draft-keys'
import type { DraftChange } from '../../course/draft/changes/draft-change'
import type { DraftContent } from '../../course/draft/content/draft-content'
import { createLineReader, mapEditsOf } from '../../course/draft/content/draft-lines'
import { setGroundSetting } from '../../course/draft/shapes/set-ground-setting'
import { applySourceEdits } from '../../course/sources/document/apply-source-edits'
import type { PinDay } from '../../course/sources/golf/hole-element-move'
import {
  type DraftedCourse,
  patchDraft,
  publishOnce,
  putDraft,
  readDraft,
} from '../../dev/stand-in/submits/draft-rules'
import type { ChangesetRecord } from '../../server/types/directory-course'
import { recordHoles } from '../studio/card/record-cells'
import { listTees, nextAddedRow, teeName } from '../studio/card/tee-list'
import { createLayoutEditor } from '../studio/holes/layout-editor'
import { nextPinDay } from '../studio/holes/pin-choices'
import { newId } from '../studio/look/ground-setting-edits'
import { mapEdits } from '../studio/map/map-edits'
import { courseDraftOperations, readCourseDraft } from './course-draft'
import { submittedSince } from './draft-state'
import { createDraftStore } from './draft-store'
import {
  cardOf,
  courseAtFirst,
  replacedValue,
  ring,
  sourcesOf,
  type Values,
  withChanges,
} from './played-course.fixture'
import { createDraftSubmitter, type SubmitClient } from './submit-draft'
import { killableJournal } from './sync/killable-pages.fixture'

export function randomNumbers(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

const isPlanting = (change: DraftChange) => change.op === 'tree'

const failure = (status?: number, code?: string) =>
  Object.assign(new Error(code ?? `status ${status}`), { status, code })

type Options = {
  windows?: number
  /** Whether requests and answers get lost; slow they are always. */
  isLossy?: boolean
  /** The windows are on machines of their own: one knows of the other what the server does. */
  areMachines?: boolean
  log?: (text: string) => void
}

export function startPlay(
  seed: number,
  { windows = 1, isLossy = true, areMachines = false, log }: Options = {},
) {
  const random = randomNumbers(seed)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)]!

  let isHealthy = false

  // The server
  const server: DraftedCourse = { drafts: new Map(), published: new Map(), revision: 7 }
  let course = courseAtFirst
  /** The revision that last changed each thing. */
  const changedAt = new Map<string, number>()

  const publish = ({ baseRevision, changes }: ChangesetRecord) => {
    const conflicts = changes.flatMap((change, index) => {
      const { name = '', from } = replacedValue(change) ?? {}
      const current = course[name] ?? ''
      const isClash = (changedAt.get(name) ?? 0) > Number(baseRevision) && from !== current
      return isClash ? { index, current } : []
    })
    if (conflicts.length > 0) {
      throw Object.assign(failure(409, 'changeset_conflict'), { details: { conflicts } })
    }
    const before = course
    course = withChanges(course, changes)
    server.revision++
    for (const name of Object.keys(course)) {
      if (course[name] !== before[name]) changedAt.set(name, server.revision)
    }
    return server.revision
  }

  function connect(window: number) {
    const underWay = new Set<() => void>()
    let isCut = false

    function ask<Reply>(what: string, work: () => Reply): Promise<Reply> {
      if (isCut) return new Promise(() => {})
      const fate = isLossy && !isHealthy ? random() : 1
      const [way, wayBack] = isHealthy
        ? [0, 0]
        : [random() * 300, random() * pick([300, areMachines ? 300 : 5000])]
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

  // The page
  const player = crypto.randomUUID()
  let told = 0
  function openPage(window: number) {
    const { ask, client, cut } = connect(window)
    /** The course as the page has read it; null until then. */
    let read: Values | null = null
    let readAt = 0
    let openedAt: string | null = null
    const journal = killableJournal(areMachines ? `${player} at ${window}` : player, window)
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
      store.setCard(cardOf(read!), readAt)
      store.patch({ mapContext: { sources: sourcesOf(read!) } })
    }
    let known: readonly DraftChange[] = []
    store.subscribe(() => {
      const { submittedDespiteUndo } = store.state()
      told += submittedDespiteUndo.filter(
        change => isPlanting(change) && !known.includes(change),
      ).length
      known = submittedDespiteUndo
    })
    const submits = createDraftSubmitter(store, client, cache)
    const operations = courseDraftOperations(store, submits)
    // Wherever the footprint goes, terrain is built.
    store.subscribe(() => {
      const { content, builtFootprint } = store.state()
      const footprint = content.slots.terrain.find(change => change.op === 'canvas') ?? null
      if (footprint !== builtFootprint) operations.setBuiltFootprint(footprint)
    })
    store.open()
    void lookAtCourse()
    const draft = () => readCourseDraft(store, operations)
    const readLines = createLineReader()
    const changesIn = (content: DraftContent) => {
      const labels = cardRowLabels(store.state().card, content.editedCells, content.addedRows)
      return readLines(content, labels).lines.map(({ change }) => change)
    }
    return {
      store,
      map: mapEdits({ read: draft, subscribe: store.subscribe }, undefined),
      holes: createLayoutEditor({
        changes: () => draft().slot('layout'),
        edit: changes => draft().setSlot('layout', changes),
        stored: () => undefined,
      }),
      end(isKilled = false) {
        journal.end(isKilled)
        store.close()
        cut()
      },
      lookAtCourse,
      /** Whether there is something to edit. */
      isOpen: () => read !== null && store.state().isLoaded,
      draft,
      course: () => read!,
      shown() {
        const { unreadSubmits, content } = store.state()
        return [...submittedSince(unreadSubmits, readAt), content]
          .map(changesIn)
          .reduce(withChanges, read!)
      },
    }
  }
  const pages = Array.from({ length: windows }, (_, window) => openPage(window))
  let at = 0
  let page = pages[0]!

  let places = 0
  /** As many as the player means to have. */
  let standing = 0
  const setLook = (field: string) => {
    const edit = { value: pick(['x', 'y', 'z']), from: page.course()[field]! }
    page.draft().setLook([[field, edit]])
  }
  const setPar = (number: number) => {
    const { editedCells, setDraft } = page.draft()
    const hole = recordHoles(cardOf(page.course()), editedCells).find(one => one.number === number)!
    const cell = { table: 'holes', rowId: hole.id, field: 'par' }
    setDraft({ ...cell, value: pick([3, 4, 5]) }, hole.par)
  }
  /** Of a tee that is there, or begun now. */
  function setYards(name: string, number: number) {
    const listed = () => {
      const draft = page.draft()
      const card = cardOf(page.course())
      const tees = listTees({ ...draft, card, holes: recordHoles(card, draft.editedCells) })
      return tees.find(({ tee }) => teeName(draft.editedCells, tee) === name)
    }
    const { addedRows, setAddedRows, setDraft, unreadSubmits } = page.draft()
    if (!listed()) {
      // The page shows those that were submitted until it has read them.
      if (unreadSubmits.length > 0) return
      const row = newTeeRef(nextAddedRow(addedRows))
      setAddedRows([...addedRows, row])
      setDraft({ table: 'tees', rowId: row, field: 'name', value: name })
    }
    const { row } = listed()!.cells.find(({ hole }) => hole.number === number) ?? {}
    if (!row) return
    const value = 100 + Math.floor(random() * 400)
    setDraft({ table: 'hole_tees', rowId: row.id, field: 'yardage', value }, row.yardage)
  }
  const edits = {
    grass: () => setLook('grass'),
    ground: () => setLook('ground'),
    par: () => setPar(1),
    newHole: () => setPar(2 + at),
    yards: () => setYards('White', 1 + at),
    newTee: () => setYards(at === 0 ? 'Blue' : 'Red', pick([1, 2, 3])),
    pin() {
      const pins = Object.keys(page.shown()).flatMap(name => {
        const pinDay = /^pin-1-(\w+day)$/.exec(name)?.[1]
        return pinDay ? [{ pinDay: pinDay as PinDay }] : []
      })
      // A fifth would take the place of another.
      if (pins.length > 3) return
      const pin = { kind: 'pin', holeNumber: 1, pinDay: nextPinDay(pins) } as const
      page.holes.add({ ...pin, at: { lon: ++places, lat: 0 } })
    },
    setting() {
      const { mapSources, map } = page.draft()
      const drafted = applySourceEdits(mapSources!, mapEditsOf(map).flat())
      const key = at === 0 ? 'paths.widthM' : 'boundary.mode'
      page.map.apply(setGroundSetting(drafted, key, pick([2, 3, 4]), newId))
    },
    green() {
      // The very same edit in a new draft looks as if the old one were still there.
      const points = ring(Math.floor(random() * 4), windows > 1 ? 5 + random() : 5)
      page.map.apply([{ op: 'points', pointsId: 'green', points }])
    },
    water() {
      const value = pick(['pond', 'lake', 'river'])
      const from = page.shown().water!
      if (value !== from)
        page.map.apply([{ op: 'water', waterId: 'w', field: 'kind', value, from }])
    },
    size() {
      const innerMeters = 1000 + Math.floor(random() * 4) * 100
      const change = { op: 'canvas', centerLat: 0, centerLon: 0, innerMeters } as const
      page.draft().setSlot('terrain', [{ ...change, outerMeters: 2 * innerMeters }])
    },
    trees() {
      const tree = { lon: ++places, lat: 0 }
      const edit = { op: 'add', ref: page.map.newRef('tree'), tree } as const
      if (page.map.apply([{ op: 'tree', edit }])) standing++
    },
    undo() {
      const { map, unreadSubmits } = page.draft()
      if (unreadSubmits.length > 0) return
      if (map.batches[map.cursor - 1]?.some(isPlanting)) standing--
      page.draft().setMap({ ...map, cursor: Math.max(0, map.cursor - 1) })
    },
    dropLook: () => page.draft().dropLook(pick(['grass', 'ground'])),
  }
  // Nothing takes back a setting that went in before it was undone.
  const anywhere = (Object.keys(edits) as (keyof typeof edits)[]).filter(name => name !== 'setting')

  return {
    random,
    pick,
    page: () => page,
    edit(names: readonly (keyof typeof edits)[] = anywhere) {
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
      for (const one of pages) one.end(true)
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
