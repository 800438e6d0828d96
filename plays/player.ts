/** A player at the studio, who checks what a submit makes of the course. */
import type { DraftContent } from '../course/draft/draft-content'
import { emptyDraft } from '../course/draft/draft-content'
import { draftGroups, isTakeable, withoutItems } from '../course/draft/draft-groups'
import { cardParts, type EditedPart, layoutParts, mapParts } from '../course/draft/edit-notes'
import { shapeRowNamer } from '../course/draft/shape-rows'
import { expectSame } from './expect-same'
import { shownHoles } from './holes'
import { createMapEditor } from './map-editor'
import { shownPlants } from './plants'
import { playedCourse } from './played-course'
import type { Line, Server } from './server'
import type { Shown } from './shown'
import { shownCard } from './shown-card'
import { placeOnFirst, shownShapes } from './shown-shapes'
import { openStudio, type Studio } from './studio'

/** What one undo is about, by the studio's steps. */
export const undoneParts = [cardParts, layoutParts, [...mapParts, 'look']] as const

export type Player = Awaited<ReturnType<typeof playerAt>>

export function shownIn(studio: Studio, content?: DraftContent): Shown {
  const { sources, shapes, error } = studio.map(content)
  if (!sources || error) throw new Error(`The map can't be shown: ${error}`)
  const place = placeOnFirst(studio.canvas(), playedCourse.frame)
  const [card, holes] = [shownCard(studio, content), shownHoles(studio, content)]
  return {
    values: { ...card.values, ...holes.values, ...studio.look(content) },
    things: [
      ...card.things,
      ...holes.things,
      ...shownShapes(shapes, sources, place),
      ...shownPlants(studio, content),
    ],
  }
}

/** As anybody sees it who opens it now. */
async function courseAt(server: Server): Promise<Shown> {
  const studio = await openStudio(server.as('admin'), playedCourse.id)
  studio.close()
  return shownIn(studio)
}

export async function playerAt(server: Server, line: Line) {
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

  /** After a submit that was not waited for, the course arrives first, and then its map is built. */
  async function readOn() {
    const before = shownIn(studio)
    if (studio.isAwaited()) await studio.read()
    else studio.build()
    editor.renew()
    expectSame('read', before, shownIn(studio))
  }

  return {
    /** The draft in the words of its list. */
    words: () => listed().map(({ text }) => text),
    get studio() {
      return studio
    },
    get editor() {
      return editor
    },

    readOn,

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

    async submit(isPatient: boolean) {
      // Nothing else is sent before the map shows the last one.
      while (!studio.isUpToDate()) await readOn()
      const { draft, store } = studio
      const wanted = shownIn(studio)
      checkWaysBack(wanted)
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
        expectSame('nothing to submit', before, wanted)
        return
      }
      if (error) throw error
      const { items } = await line.history.versions(playedCourse.id)
      versions.push({ before, id: items[0]!.changesetId })
      expectSame('shown after the submit', wanted, shownIn(studio))
      expectSame('submitted', wanted, await courseAt(server))
      if (store.lists().length > 0)
        throw new Error(`Left in the draft: ${JSON.stringify(store.lists())}`)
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
