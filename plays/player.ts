/** A player at the studio, who checks what a submit makes of the course. */
import { memoizePerRecord } from '../course/basics/memoize-per-record'
import { isPlainObject } from '../course/catalogs/json-value'
import { sameJson } from '../course/draft/changes/canonical-value'
import type { HoleOrder } from '../course/draft/changes/draft-change'
import type { CardCell, DraftContent } from '../course/draft/content/draft-content'
import { emptyDraft } from '../course/draft/content/draft-content'
import {
  type DraftItem,
  draftGroups,
  isTakeable,
  withoutItems,
} from '../course/draft/list/draft-groups'
import { shapeRowNamer } from '../course/draft/list/shape-rows'
import { joinValues } from '../course/draft/merge/joined-change'
import { withOrderReverted } from '../course/draft/merge/new-hole-numbers'
import { cardParts, type EditedPart, layoutParts, mapParts } from '../course/draft/undo/edit-notes'
import { withGestures } from '../course/draft/undo/take-back'
import type { CourseVersion } from '../server/types/course-history'
import { changesOfGone } from '../ui/draft/changes-of-gone'
import type { DraftState } from '../ui/draft/draft-state'
import { layerChangesIn } from '../ui/studio/map/drafted-course'
import { viewsOfAnswer } from './answered'
import { expectAnswered, expectJoined, expectSame } from './expect-same'
import { datePinsApart, shownHoles } from './holes'
import { createMapEditor } from './map-editor'
import { shownPlants } from './plants'
import { frameAtFirst } from './played-course'
import type { Server } from './server'
import { asKept, placeless, type Shown, saysSomething } from './shown'
import { nameTeesApart, shownCard } from './shown-card'
import { shownGround } from './shown-ground'
import { placeOnFirst, shownShapes } from './shown-shapes'
import { openDraft, openStudio, type Studio } from './studio'

/** What one undo is about, by the studio's steps. */
export const undoneParts = [cardParts, layoutParts, [...mapParts, 'look']] as const

/** With the course as it was before. */
type Submitted = { before: Shown; version: CourseVersion }

export type Player = Awaited<ReturnType<typeof playerAt>>

function thingsIn(studio: Studio, content?: DraftContent): Shown {
  const { sources, shapes, error } = studio.map(content)
  if (!sources || error) throw new Error(`The map can't be shown: ${error}`)
  const place = placeOnFirst(studio.canvas(), frameAtFirst(studio.courseId))
  const changes = studio.drafted(content).flatMap(({ map }) => layerChangesIn(map))
  const chosen = Object.entries(studio.look(content)).filter(([, value]) => value !== '')
  const things = [
    placeless('the look', Object.fromEntries(chosen)),
    ...shownCard(studio, content),
    ...shownHoles(studio, content),
    ...shownShapes(shapes, sources, place, changes),
    ...shownPlants(studio, content),
    ...shownGround(studio, content),
  ]
  return things.filter(saysSomething)
}

const looksAt = memoizePerRecord((studio: Studio) =>
  memoizePerRecord(
    (content: DraftContent, isLatest: boolean, ..._: ReturnType<Studio['readLast']>) =>
      thingsIn(studio, isLatest ? undefined : content),
  ),
)

/** The server gives a building an id of its own once somebody has changed it. */
const isSameUnit = (a: unknown, b: unknown) =>
  isPlainObject(a) && isPlainObject(b)
    ? sameJson({ ...a, building: null }, { ...b, building: null })
    : sameJson(a, b)

/** With the draft as it is, or as it was. */
export const shownIn = (studio: Studio, content?: DraftContent) =>
  looksAt(studio)(content ?? studio.store.state().content, !content, ...studio.readLast())

/** As anybody sees it who opens it now. */
async function courseAt(server: Server, courseId: string): Promise<Shown> {
  const studio = await openStudio(server.as('admin'), courseId)
  studio.close()
  const things = shownIn(studio)
  const roles = new Set<string>()
  for (const { role } of things) {
    if (role && roles.has(role)) throw new Error(`The course has it twice: ${role}`)
    if (role) roles.add(role)
  }
  return things
}

export async function playerAt(
  server: Server,
  courseId: string,
  account: 'player' | 'player2' = 'player',
) {
  const line = server.as(account)
  let studio = await openStudio(line, courseId)
  let editor = createMapEditor(studio)
  let isReloaded = false
  const versions: Submitted[] = []

  const listed = () =>
    draftGroups(studio.draft(), shapeRowNamer()).flatMap(({ rows }) =>
      rows.flatMap(row => row.items),
    )

  function takeOut(item: DraftItem | undefined) {
    const { takeOut, lines, mapSources } = studio.draft()
    if (!item) return
    takeOut(content => withoutItems(content, [item], mapSources))
    if (studio.draft().lines === lines) throw new Error(`The draft's list keeps "${item.text}"`)
  }

  /** What was just edited is undone alone, and done again. */
  function expectWayBack(last: DraftState) {
    const { content, notes } = studio.store.state()
    // Lining up has a way back of its own.
    if (content.align !== last.content.align) return
    const [note, ...others] = notes.past.slice(last.notes.past.length)
    const parts = undoneParts.find(parts => parts.some(part => part === note?.part))
    // A value that was put back has taken its edit out of the draft.
    const isOne = others.every(({ step }) => step === note!.step) && notes.undone.length === 0
    if (!parts || !isOne) return
    const [before, shown] = [shownIn(studio, last.content), shownIn(studio)]
    studio.draft().undo(parts)
    expectSame('undone at once', before, shownIn(studio))
    studio.draft().redo(parts)
    expectSame('done again at once', shown, shownIn(studio))
    studio.store.patch({ content, notes })
  }

  /** All of it is undone, done again, and taken out of the draft's list. */
  function checkWaysBack(shown: Shown) {
    const { store, draft } = studio
    const { content, notes } = store.state()
    const untouched = shownIn(studio, { ...emptyDraft, align: content.align })
    const undone: EditedPart[][] = []
    const next = () => undoneParts.find(parts => draft().undoes(parts))
    for (let parts = next(); parts; parts = next()) {
      draft().undo(parts)
      undone.push([...parts])
    }
    // Of the card and the look, a page that was loaded anew knows no steps.
    if (!isReloaded) expectSame('undone', untouched, shownIn(studio))
    for (const parts of undone.toReversed()) draft().redo(parts)
    expectSame('done again', shown, shownIn(studio))
    for (let item = listed().find(isTakeable); item; item = listed().find(isTakeable)) takeOut(item)
    // Some changes are taken back on their own pages.
    if (listed().length === 0) expectSame('taken out', shownIn(studio, emptyDraft), shownIn(studio))
    store.patch({ content, notes })
  }

  async function putBack({ before, version }: Submitted) {
    const { refused } = await line.history.putBackVersion(courseId, version.changesetId)
    if (refused.length > 0) throw new Error('A version can not be put back')
    expectSame('put back', before, await courseAt(server, courseId))
  }

  /** The page shows the course with what others have changed meanwhile, and the draft over it. */
  async function expectJoinedBy(when: string, read: () => unknown) {
    const [base, mine] = [shownIn(studio, emptyDraft), shownIn(studio)]
    await read()
    expectJoined(when, [base, mine, shownIn(studio, emptyDraft)], shownIn(studio), 'either')
  }

  async function readAgain() {
    await studio.read()
    studio.build()
  }

  /** After a submit that was not waited for, the map is built later. */
  const readOn = () =>
    expectJoinedBy('read', async () => {
      if (studio.isAwaited()) await studio.read()
      else if (studio.isUpToDate()) await readAgain()
      else studio.build()
      editor.renew()
    })

  const treesAtFirst = shownIn(studio).flatMap(({ kind, points }) =>
    kind === 'tree' ? points : [],
  )

  return {
    isB: account === 'player2',
    hasSubmitted: () => versions.length > 0,
    treesAtFirst,
    shown: () => shownIn(studio),
    /** The draft's list. */
    listed,
    takeOut,
    async edit<Done>(gesture: () => Done) {
      const last = studio.store.state()
      const outcome = await gesture()
      expectWayBack(last)
      const waits = last.unreadSubmits.length > 0 && studio.store.state().content === last.content
      return waits ? [] : outcome
    },
    get studio() {
      return studio
    },
    get editor() {
      return editor
    },

    readOn,
    async readAll() {
      while (!studio.isUpToDate()) await readOn()
      await readOn()
    },

    reload: () =>
      expectJoinedBy('reloaded', async () => {
        studio.store.saveNow()
        await studio.store.whenSaved()
        studio.close()
        studio = await openStudio(line, courseId)
        editor = createMapEditor(studio)
        isReloaded = true
      }),

    async submit(isPatient: boolean, answer: 'mine' | 'theirs' = 'mine') {
      // Nothing else is sent before the map shows the last one.
      while (!studio.isUpToDate()) await readOn()
      // What is sent before the page knows a tee's new name moves none of its boxes.
      const { tees } = await line.getEditableCard(courseId)
      const namesOf = (all: typeof tees) => all.map(({ name }) => name).join()
      if (namesOf(tees) !== namesOf(studio.course().card.tees)) await readOn()
      const { draft, store } = studio
      /** No submit takes two of one name, and others may have given it meanwhile. */
      const nameApart = () => {
        nameTeesApart(studio)
        datePinsApart(studio)
      }
      nameApart()
      checkWaysBack(shownIn(studio))
      for (let tries = 0; tries < 6; tries++) {
        if (draft().blockers.length > 0) nameApart()
        const [base, wanted] = [shownIn(studio, emptyDraft), asKept(shownIn(studio))]
        const before = await courseAt(server, courseId)
        const isAlone = studio.course().at >= server.changedAt()
        studio.readLater(!isPatient)
        const done = draft().submit('')
        const error = await done.then(
          () => null,
          (error: Error) => error,
        )
        editor.renew()
        if (error?.message === 'There are no changes to submit') {
          expectJoined('nothing to submit', [base, wanted, before], before, 'either')
          return
        }
        if (!error) {
          const { items } = await line.history.versions(courseId)
          versions.push({ before, version: items[0]! })
          const views = [base, wanted, before] as const
          const now = await courseAt(server, courseId)
          const when = tries > 0 ? 'submitted after an answer' : 'submitted'
          expectJoined(when, views, now, 'nobody', isAlone)
          expectSame('shown after the submit', isPatient ? now : wanted, asKept(shownIn(studio)))
          if (store.lists().length > 0) {
            throw new Error(`Left in the draft: ${JSON.stringify(store.lists())}`)
          }
          return
        }
        if (draft().conflicts.length === 0 && draft().blockers.length === 0) throw error
        await readAgain()
        // With what others have named, the draft may have to wait for a name.
        if (draft().blockers.length > 0) continue
        const { conflicts, lines } = draft()
        // Who has put a value back to what it was has nothing that could be kept.
        const isPutBack = ({ line }: (typeof conflicts)[number]) => {
          const { value, from = null } = line.change as { value?: unknown; from?: unknown }
          return value !== undefined && isSameUnit(value, from)
        }
        const hasGone = changesOfGone(draft()).size > 0 || conflicts.some(isPutBack)
        const asked = conflicts.map(({ line }) => line)
        // The other may have done the same, and more.
        const isSame = ({ line, current }: (typeof conflicts)[number]) => {
          const { value, from } = line.change as { value?: unknown; from?: unknown }
          return value !== undefined && isSameUnit(joinValues(value, current, [from]), current)
        }
        const settled =
          answer === 'mine' && !hasGone ? conflicts.filter(isSame) : withGestures(asked, lines)
        const rows = listed().length
        for (let [conflict] = draft().conflicts; conflict; [conflict] = draft().conflicts) {
          const { line, current } = conflict
          const isMine = answer === 'mine' && !changesOfGone(draft()).has(line.change)
          draft().resolve(line, isMine ? { keep: 'mine', from: current } : { keep: 'theirs' })
        }
        // What was set for a pin comes back in one entry with it.
        const ofPins = conflicts.filter(({ line }) => line.change.op === 'layoutRetag')
        if (rows - listed().length > settled.length + ofPins.length) {
          throw new Error('An answer has taken more out of the draft than was asked about')
        }
        const views = [base, wanted, before] as const
        const answered = viewsOfAnswer(answer, conflicts, draft(), views, shownIn(studio))
        const isPart = hasGone || (answer === 'mine' && settled.length > 0)
        expectAnswered(...answered, isPart ? 'some' : answer)
      }
      throw new Error('The draft can not be submitted')
    },

    async discard() {
      await studio.draft().discard()
      editor.renew()
      expectSame('discarded', shownIn(studio, emptyDraft), shownIn(studio))
    },

    /** Of the latest version, from the course's history, while the draft has other edits. */
    async putBackLatest() {
      while (!studio.isUpToDate()) await readOn()
      const latest = versions.at(-1)
      const order = latest?.version.changes.find(
        ({ table }) => table === 'directory.hole_order',
      )?.after
      const { slot, takeOut, rereadCourse } = studio.draft()
      // Markers go by the numbers of their holes, which the draft gives anew, too.
      if (!latest || (order && slot('layout').some(({ op }) => op === 'holeOrder'))) return
      versions.pop()
      await expectJoinedBy('read after it was put back', async () => {
        await putBack(latest)
        if (order) takeOut(content => withOrderReverted(content, (order as HoleOrder).order))
        studio.readLater(false)
        await rereadCourse()
        editor.renew()
      })
    },

    /** As the step of the terrain does before it builds that, while all else waits in the draft. */
    async submitSurroundings(outerMeters: number) {
      while (!studio.isUpToDate()) await readOn()
      const [before, shown] = [await courseAt(server, courseId), shownIn(studio)]
      studio.readLater(false)
      await studio
        .draft()
        .submitNow([{ op: 'surroundings', mode: 'manual', outerMeters, horizonMeters: null }], '')
      editor.renew()
      const { items } = await line.history.versions(courseId)
      if (items[0]) versions.push({ before, version: items[0] })
      expectSame('with new surroundings', shown, shownIn(studio))
    },

    /** On the pages that add one, whose draft is never stored. */
    async addCourse(cells: readonly CardCell[]) {
      const draft = openDraft(line, 'new')
      for (const cell of cells) draft.operations.setDraft(cell, null)
      const { courseId: added } = await draft.operations.proposeNewCourse({ force: true })
      const { course, holes } = await line.getEditableCard(added!)
      const shown = [...Object.values(course), ...holes.map(({ par }) => par)]
      const lost = cells.find(({ value }) => !shown.includes(value as never))
      if (lost) throw new Error(`A course was added without ${lost.field} ${lost.value}`)
      draft.store.close()
    },

    async revertAll() {
      for (const submitted of versions.toReversed()) {
        const { changes } = submitted.version
        // Tees may have each other's names, and outlines were kept as they lay before the map was lined up.
        const isWhole =
          changes.length % 2 === 1 ||
          changes.some(({ table }) => ['tees', 'course.surveyOffset'].includes(table))
        const single = isWhole ? [] : changes.toReversed()
        for (const { id } of single) await line.history.putBackChanges(courseId, [id])
        await putBack(submitted)
      }
    },
    close: () => studio.close(),
  }
}
