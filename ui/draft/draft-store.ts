/**
 * Holds one player's draft of one course outside React: takes every edit, and shows what the server's
 * answers make of it. `draft-sync.ts` speaks with the server.
 *
 * A store whose page was left lives on until its last edit is saved, so that a course that is left
 * and opened again, or another player signing in, loses nothing.
 */

import { isNewCourseId } from '../../course/draft/card-draft-keys'
import type { DraftedCard } from '../../course/draft/card-rows'
import type { ConflictResolution, DraftLine } from '../../course/draft/draft-change'
import { type DraftContent, draftFromLists, emptyDraft } from '../../course/draft/draft-content'
import { mapEditsOf } from '../../course/draft/draft-lines'
import { draftLists, splitDraftLists } from '../../course/draft/draft-lists'
import { draftsOnCard } from '../../course/draft/drafts-on-card'
import {
  cardParts,
  type EditedPart,
  type NotedDraft,
  noNotes,
  noteEdit,
  noteEditElsewhere,
  notesAfterJoin,
  redoStep,
  undoStep,
  withoutNotes,
} from '../../course/draft/edit-notes'
import { followTeeNames } from '../../course/draft/follow-tee-names'
import { inWordsOfCard } from '../../course/draft/in-words-of-card'
import { noteMadeElsewhere } from '../../course/draft/made-elsewhere'
import { type DraftLists, mergeDraftLists } from '../../course/draft/merge-drafts'
import { withMineOverTheirs } from '../../course/draft/mine-over-theirs'
import { nothingKnown } from '../../course/draft/reconcile-draft'
import {
  mayBeUnheardOf,
  reconcileReads,
  type SubmitElsewhere,
  wasUnderWaySince,
} from '../../course/draft/reconcile-reads'
import { remembered } from '../../course/draft/remembered'
import { withoutLines } from '../../course/draft/take-back'
import { unnamedTeesOf, withUnnamedTees } from '../../course/draft/unnamed-tees'
import { applySourceEdits } from '../../course/sources/document/apply-source-edits'
import { fittingSourceEdits } from '../../course/sources/document/fit-source-edits'
import type { EditorDraftReply } from '../../server/types/directory-course'
import { failureText } from '../frame/failure-text'
import { answered } from './answered'
import type { DraftJournal } from './draft-journal'
import { createDraftReader } from './draft-reader'
import type { KeptDraft } from './draft-records'
import type { DraftClient, DraftToSave } from './draft-saver'
import { type DraftState, emptyDraftState, type MapContext, type UnreadEdits } from './draft-state'
import { createDraftSync, type DraftNews } from './draft-sync'
import { markGameEditsTaken } from './game-edits-log'
import { createRetry } from './retry'
import { withValueNames } from './value-names'

type Change = (content: DraftContent) => DraftContent

/** A course that others keep changing opens, too. */
const mostReads = 4

const messageOf = (error: unknown) => failureText(error, String(error))

/** What the page shows of the course beside its draft. */
export type CourseOnPage = {
  /** The course has a new version. Resolves when the page has read it. */
  readAgain(): Promise<void>
  /**
   * The server, asked at `askedAt`, said that the course is at this revision. Resolves once the page shows nothing
   * older; true if it had to read anything again.
   */
  readUpTo(revision: string, askedAt: number): Promise<boolean>
  /** What the player submitted is part of the course, and no answer has said so. */
  tellWentIn?(): void
}

/** The map with the submitted edits in it, as later edits are compared with that. */
function withPublishedEdits(
  map: MapContext | null,
  unread: readonly UnreadEdits[],
): MapContext | null {
  const edits = unread.flatMap(({ content }) => mapEditsOf(content.map).flat())
  if (!map || edits.length === 0) return map
  const fitting = fittingSourceEdits(map.sources, edits).edits
  return { ...map, sources: applySourceEdits(map.sources, fitting) }
}

export type DraftStore = ReturnType<typeof createDraftStore>

export function createDraftStore(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  course: CourseOnPage = { readAgain: async () => {}, readUpTo: async () => false },
) {
  const isStored = courseId !== '' && !isNewCourseId(courseId)
  let state: DraftState = { ...emptyDraftState, isLoaded: !isStored }
  /** The revision that the page shows, once it is newer than the one that the edits were made on. */
  let shownRevision: string | null = null

  const listeners = new Set<() => void>()
  const reader = createDraftReader()
  const retry = createRetry()
  /** The draft as it was read, while it waits for the card that its edits are about. */
  let opened: Awaited<ReturnType<typeof readWithCourse>> | null = null
  let isOpen = false
  let retryCard: (() => unknown) | undefined
  /** The page begins to read the course after that. */
  const createdAt = Date.now()
  /** When the page last had an answer about the course. */
  let courseReadAt = 0

  /** As the map's page has read the course. */
  let readMap: MapContext | null = null
  const publishedMap = remembered(withPublishedEdits)

  function learn(news: Partial<DraftState>) {
    const { content, baseRevision } = state
    if (news.mapContext !== undefined) readMap = news.mapContext
    // New content clears what can be undone, unless it comes with notes.
    state = { ...state, ...(news.content && { notes: noNotes }), ...news }
    state.mapContext = publishedMap(readMap, state.unread)
    if (state.content !== content || state.baseRevision !== baseRevision) void sync.keep()
    for (const listener of listeners) listener()
  }

  function subscribe(listener: () => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  function until(isSo: () => boolean): Promise<void> {
    if (isSo()) return Promise.resolve()
    return new Promise(resolve => {
      const stop = subscribe(() => {
        if (!isSo()) return
        stop()
        resolve()
      })
    })
  }

  const lists = (): DraftLists => draftLists(state.content.map, reader(state).lines)
  const mine = (): DraftToSave | null => {
    const { isLoaded, baseRevision } = state
    return isStored && isLoaded && baseRevision !== null ? { baseRevision, lists: lists() } : null
  }

  const reworded = (given: DraftLists) => inWordsOfCard(given, state.card, courseId)

  const sync = createDraftSync(courseId, client, journal, {
    mine,
    reworded,
    unnamed: () => unnamedTeesOf(state.content),
    isSubmitting: () => state.isSubmitting,
    whenSubmitted: () => until(() => !state.isSubmitting),
    take,
    courseChanged,
    failure: () => state.saveError,
    tellFailure: saveError => state.saveError === saveError || learn({ saveError }),
  })

  /** Undone edits count too, as they can be redone. */
  const hasEdits = () => state.content.map.batches.length > 0 || lists().length > 0

  // Edits

  /** The press that edits belong to just now. */
  let press = 0

  const noted =
    (change: Change, note: typeof noteEdit) =>
    ({ content, notes }: NotedDraft): NotedDraft => {
      const next = change(content)
      return { content: next, notes: next === content ? notes : note(notes, press, content, next) }
    }

  /** A draft that is not loaded yet takes no edits: they would be lost to what arrives. */
  function put(change: (draft: NotedDraft) => NotedDraft) {
    if (!state.isLoaded) return
    startFromShown()
    const { content, notes } = change(state)
    const isEdited = content !== state.content
    if (notes !== state.notes) learn({ content, notes })
    if (isEdited) sync.saveSoon()
  }

  // The course's revision

  /** The draft is based on the revision that the page shows when the first edit is made. */
  function startFromShown() {
    if (shownRevision === null || hasEdits()) return
    const baseRevision = shownRevision
    shownRevision = null
    // The player's own submits may have gone further.
    if (!(Number(baseRevision) < Number(state.baseRevision))) learn({ baseRevision })
  }

  /** The page has read the course anew since it had this revision. */
  function showRevision(revision: string) {
    // A later one may have been read sooner.
    if (Number(revision) < Number(shownRevision)) return
    shownRevision = revision
    startFromShown()
  }

  /** Resolves when the page has read the course again, and its map shows that. */
  async function courseChanged(revision: string): Promise<void> {
    const askedAt = Date.now()
    await course.readAgain()
    showRevision(revision)
    await until(() => (state.mapContext?.readAt ?? askedAt) >= askedAt)
    learn({ unread: state.unread.filter(({ since }) => since > askedAt) })
  }

  // Loading

  const notedSubmits = () => journal.submits().catch((): SubmitElsewhere[] => [])

  /**
   * The draft, and the course as it belongs to it. What the page reads of the course after the draft may have
   * that draft in it already, submitted in another window: the player's choices would then look taken back. So
   * the draft is read again after that, until no new version came in between.
   */
  async function readWithCourse() {
    const keptHere = journal.read().catch((): KeptDraft[] => [])
    const replies: EditorDraftReply[] = []
    let kept: KeptDraft[]
    let elsewhere: SubmitElsewhere[]
    let askedAt: number
    let isCourseNewer: boolean
    do {
      askedAt = Date.now()
      const reply = await answered(client.getEditorDraft(courseId))
      const isNewVersion = reply.revision !== replies.at(-1)?.revision
      replies.push(reply)
      kept = await keptHere
      // What was read beside the draft may be older than it.
      const isUnsure = (await notedSubmits()).some(one => wasUnderWaySince(one, createdAt))
      const moment = isUnsure ? Date.now() : askedAt
      const isRead = isNewVersion && (await answered(course.readUpTo(reply.revision, moment)))
      elsewhere = await notedSubmits()
      const mayBeNewer =
        isRead || (courseReadAt >= askedAt && mayHaveMissed(elsewhere, reply, askedAt))
      isCourseNewer = mayBeNewer && (reply.draft !== null || kept.length > 0)
    } while (isCourseNewer && replies.length < mostReads)
    return { replies, kept, elsewhere, askedAt }
  }

  const mayHaveMissed = (
    submits: readonly SubmitElsewhere[],
    { revision }: EditorDraftReply,
    askedAt: number,
  ) => submits.some(one => mayBeUnheardOf(one, revision, askedAt))

  /**
   * Reads something of the course for a page. Before that sees it, the draft knows what of it the player has
   * submitted in another window: what they set back to the course's value would otherwise look taken back.
   */
  async function readCourse<Answer>(read: () => Promise<Answer>): Promise<Answer> {
    if (!isStored) return read()
    for (;;) {
      const revision = sync.revision()
      const askedAt = Date.now()
      const answer = await read()
      courseReadAt = Date.now()
      const submits = await notedSubmits()
      if (!isOpen) return answer
      if (state.isLoaded) await sync.courseWasRead(submits)
      else if (opened && mayHaveMissed(submits, opened.replies.at(-1)!, opened.askedAt)) {
        // It waits for the card, which may be this.
        opened = null
        void load()
      }
      const isOlder =
        revision === null
          ? state.isLoaded && submits.some(one => wasUnderWaySince(one, askedAt))
          : sync.revision() !== revision
      if (!isOlder) return answer
    }
  }

  async function load() {
    try {
      const read = await readWithCourse()
      // By now another store may hold this course's draft.
      if (!isOpen) return
      opened = read
      learn({ saveError: null })
      openReply()
      // The card may have been given up before this draft, which needs it, was there.
      if (!state.isLoaded) retryCard?.()
    } catch (error) {
      learn({ saveError: messageOf(error) })
      retryLater(load)
    }
  }

  /** Edits of the card are read with the card at hand, so that they may have to wait for it. */
  function openReply() {
    if (!opened || state.isLoaded) return
    const { replies, kept, elsewhere, askedAt } = opened
    const { draft, revision } = replies.at(-1)!
    const stored = draft?.batches ?? []
    const [own, ...others] = kept.map(({ known, mine: left }) => {
      const mine = { ...left, lists: reworded(left.lists) }
      return reconcileReads({ known, mine }, replies, elsewhere, Date.now(), reworded)
    })
    // What further windows have left was done beside this, to the draft that the server has.
    const rest = others.reduce(
      (merged, other) => mergeDraftLists(reworded(stored), other.mine.lists, merged),
      own?.mine.lists ?? stored,
    )
    const split = splitDraftLists(rest)
    if (split.card.length > 0 && !state.card) return
    opened = null
    for (const one of [own, ...others]) wentIn(one?.published ?? [], rest)

    const read = draftFromLists(split, state.card, courseId)
    const named = { ...read, drafts: withValueNames(read.drafts) }
    const content = kept.reduce(
      (all, { unnamed }) => (unnamed ? withUnnamedTees(all, unnamed) : all),
      named,
    )
    // What an emptied draft was once based on says nothing of the edits to come.
    const hasChanges = draft?.batches.some(list => list.length > 0)
    const base = own ? own.mine.baseRevision : hasChanges ? draft?.baseRevision : null
    sync.begin(
      own?.known ?? {
        ...nothingKnown,
        baseRevision: draft?.baseRevision ?? revision,
        lists: stored,
        updatedAt: draft?.updatedAt ?? null,
        revision,
      },
      askedAt,
      kept.length > 0,
    )
    shownRevision = revision
    learn({
      content,
      baseRevision: (rest.length > 0 && base) || revision,
      isLoaded: true,
      saveError: null,
      stuck: [own, ...others].flatMap(one => one?.stuck ?? []),
    })
    sync.recogniseStored()
    if (kept.length > 0) sync.saveSoon()
  }

  function retryLater(work: () => unknown) {
    if (isOpen) retry.later(work)
  }

  // What the server says

  /** A submit that is awaited tells the player itself how it went. */
  let isAwaited = false

  function wentIn(published: DraftNews['published'], rest: DraftLists) {
    for (const { gameEdits } of published) {
      // The game can't take back what is part of the course.
      if (gameEdits || rest.length === 0) markGameEditsTaken(courseId, 'filed', gameEdits)
    }
    if (published.length > 0 && !isAwaited) course.tellWentIn?.()
  }

  /** Submitted edits stay visible until pages have read the course again. */
  function take({ published, mine: rest, stuck }: DraftNews) {
    const contentOf = (given: DraftLists) =>
      draftFromLists(splitDraftLists(given), state.card, courseId, state.content)
    const read = withUnnamedTees(contentOf(rest.lists), state.content)
    const isEmptied = published.length > 0 && rest.lists.length === 0
    // After a submit, the edits that are left may only be worded differently.
    if (published.length === 0) noteMadeElsewhere(lists(), rest.lists)
    wentIn(published, rest.lists)
    const { overruled } = isEmptied ? emptyDraft : state.content
    const content = { ...read, drafts: withValueNames(read.drafts), overruled }
    learn({
      content,
      notes: published.length > 0 ? noNotes : notesAfterJoin(state.notes, state.content, content),
      baseRevision: rest.baseRevision,
      ...(published.length > 0 && {
        unread: [
          ...state.unread,
          ...published.map(({ lists }) => ({ content: contentOf(lists), since: Date.now() })),
        ],
        stuck: [...state.stuck, ...stuck],
      }),
      ...(isEmptied && { conflicts: [], refused: [] }),
    })
  }

  return {
    ...sync,
    courseId,
    isStored,
    state: () => state,
    learn,
    subscribe,
    until,
    view: () => reader(state),

    lists,

    open() {
      isOpen = true
      if (!state.isLoaded) void load()
    },

    close() {
      isOpen = false
      retry.cancel()
      sync.close()
    },

    retrySave() {
      if (state.isLoaded) return sync.saveNow(true)
      retry.cancel()
      if (opened) retryCard?.()
      else void load()
    },

    /** Whether nothing would be lost without this store. */
    isSettled: () =>
      !state.isSubmitting && (isStored ? !state.isLoaded || sync.isAtRest() : !state.saveError),

    takeCard(card: DraftedCard) {
      if (card === state.card) return
      const named = followTeeNames(state.content, state.card, card)
      const isRenamed = named !== state.content
      const content = draftsOnCard(named, card)
      const isMoved = content !== state.content
      const parts = isRenamed ? ([...cardParts, 'layout'] as const) : cardParts
      learn({ card, content, notes: isMoved ? withoutNotes(state.notes, parts) : state.notes })
      // Saved now: once submitted elsewhere, it would be hard to recognise in its old wording.
      if (isMoved) sync.saveSoon()
      openReply()
    },

    /** The card could not be read. A draft that waits for it shows the error. */
    missCard(error: Error, retry: () => unknown) {
      retryCard = retry
      if (!opened) return
      learn({ saveError: messageOf(error) })
      retryLater(retry)
    },

    edit: (change: Change) => put(noted(change, noteEdit)),
    /** For edits by the running game or from the list of changes. */
    editElsewhere: (change: Change) => put(noted(change, noteEditElsewhere)),

    undo(parts: readonly EditedPart[]) {
      press++
      put(draft => undoStep(draft, parts))
    },
    redo(parts: readonly EditedPart[]) {
      press++
      put(draft => redoStep(draft, parts))
    },
    /** What is typed or pulled from now on is another step to undo. */
    nextPress: () => void press++,
    /** What was done to these parts so far can no longer be undone. */
    forgetSteps: (parts: readonly EditedPart[]) =>
      learn({ notes: withoutNotes(state.notes, parts) }),

    inTurn<Reply>(submit: () => Promise<Reply>): Promise<Reply> {
      isAwaited = true
      return sync.inTurn(submit).finally(() => {
        isAwaited = false
      })
    },

    courseChanged,
    readCourse,

    /** What was submitted already stays on the course, and in its history. */
    empty() {
      learn({ content: emptyDraft, conflicts: [], refused: [] })
      sync.forgetDraft()
    },

    /** Settles every line of the changes that clashed because of this one. */
    resolve(line: DraftLine, resolution: ConflictResolution) {
      const settled = state.conflicts.filter(({ lines }) => lines.includes(line))
      const lines = new Set([line, ...settled.flatMap(conflict => conflict.lines)])
      const sources = state.mapContext?.sources ?? null
      const content =
        resolution.keep === 'theirs'
          ? withoutLines(state.content, [...lines], sources)
          : [...lines].reduce(
              (rest, { change }) => withMineOverTheirs(rest, change, resolution.from),
              state.content,
            )
      learn({
        content,
        notes: noteEditElsewhere(state.notes, press, state.content, content),
        conflicts: state.conflicts.filter(conflict => !settled.includes(conflict)),
      })
      sync.saveSoon()
    },
  }
}
