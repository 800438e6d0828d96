/** A player at the studio, who checks what a submit makes of the course. */
import type { DraftContent } from '../course/draft/draft-content'
import { emptyDraft } from '../course/draft/draft-content'
import { draftGroups, isTakeable, withoutItems } from '../course/draft/draft-groups'
import { cardParts, type EditedPart, layoutParts, mapParts } from '../course/draft/edit-notes'
import { shapeRowNamer } from '../course/draft/shape-rows'
import { changesOfGone } from '../ui/draft/changes-of-gone'
import { expectJoined, expectSame } from './expect-same'
import { shownHoles } from './holes'
import { createMapEditor } from './map-editor'
import { shownPlants } from './plants'
import { playedCourse } from './played-course'
import type { Server } from './server'
import { placeless, type Shown, type Thing } from './shown'
import { shownCard } from './shown-card'
import { placeOnFirst, shownShapes } from './shown-shapes'
import { openStudio, type Studio } from './studio'

/** What one undo is about, by the studio's steps. */
export const undoneParts = [cardParts, layoutParts, [...mapParts, 'look']] as const

export type Player = Awaited<ReturnType<typeof playerAt>>

function thingsIn(studio: Studio, content?: DraftContent): Thing[] {
  const { sources, shapes, error } = studio.map(content)
  if (!sources || error) throw new Error(`The map can't be shown: ${error}`)
  const place = placeOnFirst(studio.canvas(), playedCourse.frame)
  const things = [
    placeless('the look', studio.look(content)),
    ...shownCard(studio, content),
    ...shownHoles(studio, content),
    ...shownShapes(shapes, sources, place),
    ...shownPlants(studio, content),
  ]
  // An empty row of the card says nothing.
  const isFilled = ({ facts }: Thing) => Object.values(facts).some(value => (value ?? '') !== '')
  return things.filter(thing => thing.points.length > 0 || isFilled(thing))
}

export function shownIn(studio: Studio, content?: DraftContent): Shown {
  const things = thingsIn(studio, content)
  // The page warns where two pins are for one day, say. The later one is kept.
  const last = new Map(things.map(thing => [thing.role, thing]))
  return things.filter(thing => !thing.role || last.get(thing.role) === thing)
}

/** As anybody sees it who opens it now. */
async function courseAt(server: Server): Promise<Shown> {
  const studio = await openStudio(server.as('admin'), playedCourse.id)
  studio.close()
  const things = thingsIn(studio)
  const roles = new Set<string>()
  for (const { role } of things) {
    if (role && roles.has(role)) throw new Error(`The course has it twice: ${role}`)
    if (role) roles.add(role)
  }
  return things
}

export async function playerAt(server: Server, account: 'player' | 'player2' = 'player') {
  const line = server.as(account)
  let studio = await openStudio(line, playedCourse.id)
  let editor = createMapEditor(studio)
  let isReloaded = false
  /** What the course was before each submit. */
  const versions: { before: Shown; id: string }[] = []

  const listed = () =>
    draftGroups(studio.draft(), shapeRowNamer()).flatMap(({ rows }) =>
      rows.flatMap(row => row.items),
    )

  /** All of it is undone, done again, and taken out of the draft's list. */
  function checkWaysBack(shown: Shown) {
    const { store, draft } = studio
    const { content, notes } = store.state()
    // Lining up has a way back of its own.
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
    for (let item = listed().find(isTakeable); item; item = listed().find(isTakeable)) {
      const { lines } = draft()
      draft().takeOut(now => withoutItems(now, [item!], draft().mapSources))
      if (draft().lines === lines) throw new Error(`The draft's list keeps "${item.text}"`)
    }
    // Some changes are taken back on their own pages.
    if (listed().length === 0) expectSame('taken out', shownIn(studio, emptyDraft), shownIn(studio))
    store.learn({ content, notes })
  }

  async function readAgain() {
    await studio.read()
    studio.build()
  }

  /**
   * The page reads the course, with what others have changed meanwhile. After a submit that was not waited for,
   * its map is built later.
   */
  async function readOn() {
    const [base, before] = [shownIn(studio, emptyDraft), shownIn(studio)]
    if (studio.isAwaited()) await studio.read()
    else if (studio.isUpToDate()) await readAgain()
    else studio.build()
    editor.renew()
    const now = shownIn(studio)
    expectJoined('read', [base, before, shownIn(studio, emptyDraft)], now, 'either')
  }

  return {
    isB: account === 'player2',
    shown: () => shownIn(studio),
    /** The draft in the words of its list. */
    words: () => listed().map(({ text }) => text),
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

    async reload() {
      const before = shownIn(studio)
      studio.store.saveNow()
      await studio.store.whenSaved()
      studio.close()
      studio = await openStudio(line, playedCourse.id)
      editor = createMapEditor(studio)
      isReloaded = true
      expectSame('reloaded', before, shownIn(studio))
    },

    async submit(isPatient: boolean, answer: 'mine' | 'theirs' = 'mine') {
      // Nothing else is sent before the map shows the last one.
      while (!studio.isUpToDate()) await readOn()
      const { draft, store } = studio
      checkWaysBack(shownIn(studio))
      for (let tries = 0; tries < 6; tries++) {
        const [base, wanted] = [shownIn(studio, emptyDraft), shownIn(studio)]
        const before = await courseAt(server)
        studio.readLater(!isPatient)
        const error = await draft()
          .submit('')
          .then(
            () => null,
            error => error as Error,
          )
        editor.renew()
        if (error?.message === 'There are no changes to submit') {
          expectJoined('nothing to submit', [base, wanted, before], before, 'either')
          return
        }
        if (!error) {
          const { items } = await line.history.versions(playedCourse.id)
          versions.push({ before, id: items[0]!.changesetId })
          const views = [base, wanted, before] as const
          const now = await courseAt(server)
          expectJoined('submitted', views, now, 'nobody')
          expectSame('shown after the submit', isPatient ? now : wanted, shownIn(studio))
          if (store.lists().length > 0) {
            throw new Error(`Left in the draft: ${JSON.stringify(store.lists())}`)
          }
          return
        }
        if (draft().conflicts.length === 0) throw error
        await readAgain()
        const hasGone = changesOfGone(draft()).size > 0
        for (let [conflict] = draft().conflicts; conflict; [conflict] = draft().conflicts) {
          const { line, current } = conflict
          const isMine = answer === 'mine' && !changesOfGone(draft()).has(line.change)
          draft().resolve(line, isMine ? { keep: 'mine', from: current } : { keep: 'theirs' })
        }
        expectJoined(
          `answered "${answer}"`,
          [base, wanted, before],
          shownIn(studio),
          hasGone ? 'either' : answer,
        )
      }
      throw new Error('The draft can not be submitted')
    },

    async revertAll() {
      for (const { before, id } of versions.toReversed()) {
        const { refused } = await line.history.putBackVersion(playedCourse.id, id)
        if (refused.length > 0) throw new Error('A version can not be put back')
        expectSame('put back', before, await courseAt(server))
      }
    },
    close: () => studio.close(),
  }
}
