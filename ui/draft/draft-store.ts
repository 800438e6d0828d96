/**
 * Holds one player's draft of one course outside React: takes every edit, and sees to it that this
 * machine has it at once and the server soon after. What the server's answers mean, and those that never
 * come, is for `reconcileDraft` to say.
 *
 * A store whose page was left lives on until its last edit is saved, so that a course that is left
 * and opened again, or another player signing in, loses nothing.
 */

import { isNewCourseId } from '../../course/draft/card-draft-keys'
import type { DraftedCard } from '../../course/draft/card-rows'
import type { ConflictResolution, DraftLine } from '../../course/draft/draft-change'
import {
  type DraftContent,
  draftFromLists,
  emptyDraft,
  withPart,
} from '../../course/draft/draft-content'
import { mapEditsOf, resolutionKey } from '../../course/draft/draft-lines'
import { draftLists, splitDraftLists } from '../../course/draft/draft-lists'
import { draftsOnCard } from '../../course/draft/drafts-on-card'
import {
  cardParts,
  type EditedPart,
  type NotedDraft,
  noNotes,
  noteEdit,
  noteEditElsewhere,
  redoStep,
  undoStep,
  withoutNotes,
} from '../../course/draft/edit-notes'
import { type DraftLists, mergeDraftLists, sameLists } from '../../course/draft/merge-drafts'
import {
  type KnownDraft,
  nothingKnown,
  type Reconciled,
  reconcileDraft,
  saveAnswered,
  saveRefused,
  saveSent,
  submitArrived,
} from '../../course/draft/reconcile-draft'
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
import {
  type DraftClient,
  type DraftToSave,
  isStoredAt,
  sendDraft,
  sendDraftLast,
} from './draft-saver'
import {
  type DraftState,
  emptyDraftState,
  type MapContext,
  type Publish,
  type UnreadEdits,
} from './draft-state'
import { latestOnlyRunner } from './latest-only-runner'
import { withValueNames } from './value-names'

const saveDelayMs = 600
const firstRetryMs = 5_000
const lastRetryMs = 60_000
/** A player who closes the window shall know that the server does not have everything. */
const silenceMs = 10_000
/** Edits may go on while a submit waits for the draft to be saved. */
const mostCatchUps = 5
/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000

type Change = (content: DraftContent) => DraftContent

const messageOf = (error: unknown) => failureText(error, String(error))

type NewPublish = Pick<Publish, 'id' | 'text' | 'changeset' | 'lists' | 'mapOpposites'>

/** What the page shows of the course beside its draft. */
export type CourseOnPage = {
  /** It has a new version. Resolves when the page has read that. */
  isChanged(): Promise<void>
  /** Resolves when the page shows nothing older than this revision, which was asked for then. */
  isAt(revision: string, askedAt: number): Promise<void>
}

/** What later edits are compared with: an outline put back is a change once the other is published. */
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
  course: CourseOnPage = { isChanged: async () => {}, isAt: async () => {} },
) {
  const isStored = courseId !== '' && !isNewCourseId(courseId)
  let state: DraftState = { ...emptyDraftState, isLoaded: !isStored }
  /** What the server may have. */
  let known: KnownDraft<Publish> = nothingKnown
  /** When the server last said what it has; 0 when something was sent since without an answer. */
  let heardAt = 0
  /** The revision that the page shows, once it is newer than the one that the edits were made on. */
  let shownRevision: string | null = null

  const listeners = new Set<() => void>()
  const reader = createDraftReader()
  const runner = latestOnlyRunner()
  const keeper = latestOnlyRunner()
  let opened: { reply: EditorDraftReply; kept: readonly KeptDraft[] } | null = null
  let saveTimer: ReturnType<typeof setTimeout> | undefined
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let retryMs = firstRetryMs
  let isOpen = false
  let retryCard: (() => unknown) | undefined

  /** As the map's page has read the course. */
  let readMap: MapContext | null = null
  const publishedMap = remembered(withPublishedEdits)

  function learn(news: Partial<DraftState>) {
    const { content, baseRevision } = state
    if (news.mapContext !== undefined) readMap = news.mapContext
    // Only who takes notes of a change can have it undone, or anything before it.
    state = { ...state, ...(news.content && { notes: noNotes }), ...news }
    state.mapContext = publishedMap(readMap, state.unread)
    if (state.content !== content || state.baseRevision !== baseRevision) void keep()
    for (const listener of listeners) listener()
  }

  const lists = (): DraftLists => draftLists(state.content.map, reader(state).lines)
  const mine = (): DraftToSave => ({ baseRevision: state.baseRevision!, lists: lists() })

  /** What was undone can be done again, so that it counts too. */
  const hasEdits = () => state.content.map.batches.length > 0 || lists().length > 0

  const isSavable = () => isStored && state.isLoaded && state.baseRevision !== null

  const isSaved = () => known.saves.length === 0 && !known.submit && isStoredAt(known, mine())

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
    if (!isEdited) return
    if (allInAt && known.submit) {
      const revision = allInAt
      settleSubmit(known.submit, revision)
      void courseChanged(revision)
    }
    saveSoon()
  }

  // On this machine

  async function writeDown() {
    const unnamed = unnamedTeesOf(state.content)
    try {
      await journal.write(!unnamed && isSaved() ? null : { mine: mine(), known, unnamed })
    } catch (error) {
      console.warn(`[draft] course ${courseId} is not kept here: ${messageOf(error)}`)
    }
  }

  /** Writes down what is there when its turn comes. */
  const keep = () => (isSavable() ? keeper.run(writeDown) : Promise.resolve())

  /** Nothing is sent before it is written down: the page may end before the answer comes. */
  function know(next: KnownDraft<Publish>): Promise<void> {
    known = next
    return keep()
  }

  // The course's revision

  /** Edits start from what the page shows as the first of them is made. */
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

  /** The latest read because of somebody's new version, perhaps from another window. */
  let courseRead = Promise.resolve()

  /** Resolves when the page has read the course again. */
  async function courseChanged(revision: string): Promise<void> {
    const askedAt = Date.now()
    await course.isChanged()
    learn({ unread: state.unread.filter(({ since }) => since > askedAt) })
    showRevision(revision)
    if (!known.submit) return
    // The course may have come with what the draft still lists.
    isReadSinceSubmit = true
    saveSoon()
  }

  // Loading

  async function load() {
    try {
      const askedAt = Date.now()
      const [reply, kept] = await Promise.all([
        answered(client.getEditorDraft(courseId)),
        journal.read().catch((): KeptDraft[] => []),
      ])
      await answered(course.isAt(reply.revision, askedAt))
      // By now another store may hold this course's draft.
      if (!isOpen) return
      opened = { reply, kept }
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
    const { reply, kept } = opened
    const { draft, revision } = reply
    const stored = draft?.batches ?? []
    const [own, ...others] = kept.map(({ known, mine }) =>
      reconcileDraft(known, mine, reply, Date.now()),
    )
    // What further windows have left was done beside this, to the draft that the server has.
    const left = others.reduce(
      (merged, other) => mergeDraftLists(stored, other.mine.lists, merged),
      own?.mine.lists ?? stored,
    )
    const split = splitDraftLists(left)
    if (split.card.length > 0 && !state.card) return
    opened = null

    const read = draftFromLists(split, state.card, courseId)
    const named = { ...read, drafts: withValueNames(read.drafts) }
    const content = kept.reduce(
      (all, { unnamed }) => (unnamed ? withUnnamedTees(all, unnamed) : all),
      named,
    )
    // What an emptied draft was once based on says nothing of the edits to come.
    const hasChanges = draft?.batches.some(list => list.length > 0)
    const base = own ? own.mine.baseRevision : hasChanges ? draft?.baseRevision : null
    known = own?.known ?? {
      ...nothingKnown,
      baseRevision: draft?.baseRevision ?? revision,
      lists: stored,
      updatedAt: draft?.updatedAt ?? null,
      revision,
    }
    heardAt = Date.now()
    shownRevision = revision
    retryMs = firstRetryMs
    learn({
      content,
      baseRevision: (left.length > 0 && base) || revision,
      isLoaded: true,
      saveError: null,
      stuck: [own, ...others].flatMap(one => one?.stuck ?? []),
    })
    recogniseStored()
    if (kept.length > 0) saveSoon()
  }

  // What the server says

  /** What is stored is told by identity, and would be sent again otherwise. */
  function recogniseStored() {
    const now = lists()
    if (sameLists(now, known.lists)) known = { ...known, lists: now }
  }

  /** For changes that no page made. */
  function takeLists(given: DraftLists, news: Partial<DraftState> = {}) {
    const { overruled } = state.content
    const read = withUnnamedTees(
      draftFromLists(splitDraftLists(given), state.card, courseId),
      state.content,
    )
    learn({
      content: { ...read, drafts: withValueNames(read.drafts), overruled },
      ...news,
    })
  }

  /** Edits are part of the course: pages show them until they have read it again. */
  function takePublished(
    published: DraftLists,
    { mine: left, stuck }: Pick<Reconciled<Publish>, 'mine' | 'stuck'>,
  ) {
    const content = draftFromLists(splitDraftLists(published), state.card, courseId)
    const news = {
      baseRevision: left.baseRevision,
      unread: [...state.unread, { content, since: Date.now() }],
      stuck: [...state.stuck, ...stuck],
    }
    if (left.lists.length > 0) takeLists(left.lists, news)
    else {
      const content = withUnnamedTees(emptyDraft, state.content)
      learn({ content, conflicts: [], refused: [], ...news })
    }
  }

  /**
   * The revision that a submit of unknown outcome made, while nothing was changed since. The player
   * finds out by submitting again, and a save would bring the draft back.
   */
  let allInAt: string | null = null
  let isReadSinceSubmit = false

  /** Tells whether the submit was still waiting to be known. */
  function settleSubmit(submit: Publish, revision: string): boolean {
    allInAt = null
    // Found out already by reading the draft.
    if (known.submit?.id !== submit.id) return false
    heardAt = Date.now()
    const result = submitArrived(known, submit, mine(), revision)
    known = result.known
    takePublished(submit.lists, result)
    void keep()
    return true
  }

  /**
   * Another window of the same player, or their other machine, may have changed the draft or made it
   * part of the course. Without this, whoever saves last would undo the other's edits.
   */
  async function readAgain() {
    const asked = known.submit
    const reply = await answered(client.getEditorDraft(courseId))
    // A submit was sent or answered meanwhile, which this may not know of.
    if (state.isSubmitting || known.submit !== asked) return
    if (Number(reply.revision) < Number(known.revision)) return
    const before = mine()
    const result = reconcileDraft(known, before, reply, Date.now())
    const { published, mine: now } = result
    const isNewVersion = reply.revision !== known.revision
    const isAllIn =
      known.submit !== null && published !== null && now.lists.length === 0 && !isReadSinceSubmit
    allInAt = isAllIn && result.stuck.length === 0 ? reply.revision : null
    if (allInAt) return
    heardAt = Date.now()
    known = result.known
    if (published) takePublished(published.lists, result)
    else if (now.lists !== before.lists) takeLists(now.lists, { baseRevision: now.baseRevision })
    recogniseStored()
    void keep()
    if (isNewVersion) courseRead = courseChanged(reply.revision)
  }

  /** Whether a save could undo what was changed elsewhere, or bring a submitted draft back. */
  const hasToAsk = () =>
    known.submit !== null ||
    Date.now() - heardAt > certainForMs ||
    // The server takes a first save whatever was saved meanwhile.
    (known.updatedAt === null && !known.isTakenAway)

  // Saving

  const send = () => journal.inTurn(sendNow)

  async function sendNow() {
    if (hasToAsk()) await readAgain()
    const draft = mine()
    if (state.isSubmitting || allInAt || isStoredAt(known, draft)) return
    const before = known
    await know(saveSent(known, draft.lists, Date.now()))
    heardAt = 0
    try {
      const updatedAt = await answered(sendDraft(client, courseId, before, draft))
      if (!updatedAt) return
      heardAt = Date.now()
      void know(saveAnswered(known, { ...draft, updatedAt }, heardAt))
    } catch (error) {
      const { status } = error as { status?: number }
      if (status !== undefined && status < 500) void know(saveRefused(known, draft.lists))
      throw error
    }
  }

  async function save(isRetry = false) {
    if (!isSavable() || state.isSubmitting) return
    const silence = setInterval(
      () => isSaved() || learn({ saveError: 'the server has not answered yet' }),
      silenceMs,
    )
    try {
      await send().catch(error => {
        // The draft was changed elsewhere, or a save arrived whose answer did not.
        if (error?.status !== 409) throw error
        return send()
      })
      retryMs = firstRetryMs
      if (state.saveError !== null) learn({ saveError: null })
    } catch (error) {
      // Only the question failed whether the draft was changed elsewhere.
      if (isSaved()) {
        if (state.saveError !== null) learn({ saveError: null })
        return
      }
      if (!isRetry) console.warn(`[draft] save of course ${courseId} failed: ${messageOf(error)}`)
      learn({ saveError: messageOf(error) })
      retryLater(() => runner.run(() => save(true)))
    } finally {
      clearInterval(silence)
    }
  }

  function saveSoon() {
    if (!isSavable()) return
    clearTimeout(saveTimer)
    saveTimer = setTimeout(() => saveNow(), saveDelayMs)
  }

  function saveNow(isRetry = false) {
    clearTimeout(saveTimer)
    clearTimeout(retryTimer)
    saveTimer = undefined
    retryTimer = undefined
    runner.run(() => save(isRetry))
  }

  function retryLater(retry: () => void) {
    clearTimeout(retryTimer)
    if (!isOpen) return
    retryTimer = setTimeout(() => {
      retryTimer = undefined
      retry()
    }, retryMs)
    retryMs = Math.min(retryMs * 2, lastRetryMs)
  }

  return {
    courseId,
    isStored,
    state: () => state,
    learn,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    view: () => reader(state),

    lists,

    open() {
      isOpen = true
      if (!state.isLoaded) void load()
    },

    close() {
      isOpen = false
      clearTimeout(saveTimer)
      clearTimeout(retryTimer)
      void keeper.whenIdle().then(journal.close)
    },

    saveNow,
    /** Does not let the latest edits wait for others to follow. */
    saveWaiting() {
      if (saveTimer !== undefined) saveNow()
    },
    /** The page may end any moment now. */
    endPage() {
      if (!isSavable()) return
      // There may be no time to let an earlier write end.
      if (keeper.isRunning()) void writeDown()
      if (known.submit || heardAt === 0) return
      const draft = mine()
      if (!isStoredAt(known, draft)) sendDraftLast(client, courseId, known, draft)
    },
    /** The player comes back to this window, perhaps from another one. */
    comeBack() {
      if (!isSavable()) return
      heardAt = 0
      saveNow()
    },
    /** After the browser has shown a left page again. */
    saveSoon,

    retrySave() {
      if (state.isLoaded) return saveNow(true)
      clearTimeout(retryTimer)
      if (opened) retryCard?.()
      else void load()
    },

    /** Whether nothing would be lost without this store. */
    isSettled: () =>
      !state.isSubmitting &&
      !keeper.isRunning() &&
      (!state.isLoaded ||
        (saveTimer === undefined && retryTimer === undefined && !runner.isRunning())),

    whenSaved: () => runner.whenIdle(),

    takeCard(card: DraftedCard) {
      if (card === state.card) return
      const content = withPart(state.content, 'drafts', draftsOnCard(state.content.drafts, card))
      const isMoved = content !== state.content
      learn({ card, content, notes: isMoved ? withoutNotes(state.notes, cardParts) : state.notes })
      openReply()
    },

    /** A draft that waits for the card says so. */
    missCard(error: Error, retry: () => unknown) {
      retryCard = retry
      if (!opened) return
      learn({ saveError: messageOf(error) })
      retryLater(retry)
    },

    edit: (change: Change) => put(noted(change, noteEdit)),
    /** For edits that the pages of their parts do not make. */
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

    courseChanged,

    // Submitting

    inTurn: journal.inTurn,
    whenCourseRead: () => courseRead,

    /** Of unknown outcome, until it is settled. */
    pendingSubmit: () => known.submit,

    /**
     * Resolves when the server has the draft and all that was done elsewhere is in it: a submit
     * empties the server's draft, and an answer that gets lost is later told by that. Tells whether
     * an earlier submit of unknown outcome is known not to have gone in.
     */
    async whenCaughtUp(): Promise<{ isEarlierOut: boolean }> {
      if (!isSavable()) return { isEarlierOut: false }
      for (let tries = 0; tries < mostCatchUps; tries++) {
        saveNow()
        await runner.whenIdle()
        let asked = null as Promise<void> | null
        await runner.run(() => (asked = readAgain()))
        // A save may have taken its place.
        if (!asked) continue
        await asked
        if (allInAt) return { isEarlierOut: false }
        // Edits made meanwhile may be on their way.
        if (heardAt > 0 && isStoredAt(known, mine())) {
          return { isEarlierOut: known.submit?.hadDraft === true }
        }
      }
      throw new Error(state.saveError ?? 'your latest edits are not saved yet')
    },

    /** Resolves once it may leave, for the first time or again. */
    async submitting(submit: NewPublish | Publish): Promise<Publish> {
      const draft = lists()
      const hadDraft = known.updatedAt !== null && sameLists(known.lists, draft) && draft.length > 0
      const revision = known.revision ?? '0'
      const sent = { draft, hadDraft, revision, ...submit, at: Date.now(), isOut: false }
      isReadSinceSubmit = false
      await know({ ...known, submit: sent })
      return sent
    },

    submitted: settleSubmit,

    /** It did not go in. */
    submitRefused(): Promise<void> {
      allInAt = null
      return know({ ...known, submit: null })
    },

    /** Whatever of it has gone in stays on the course, and in its history. */
    empty() {
      allInAt = null
      known = { ...known, submit: null }
      learn({
        content: emptyDraft,
        conflicts: [],
        refused: [],
      })
    },

    /** Settles every line of the changes that clashed because of this one. */
    resolve(line: DraftLine, resolution: ConflictResolution) {
      const settled = state.conflicts.filter(({ lines }) => lines.includes(line))
      const lines = new Set([line, ...settled.flatMap(conflict => conflict.lines)])
      const sources = state.mapContext?.sources ?? null
      let { content } = state
      if (resolution.keep === 'theirs') {
        content = withoutLines(content, [...lines], sources)
      } else {
        const overruled = new Map(content.overruled)
        const { from } = resolution
        for (const { change } of lines) overruled.set(resolutionKey(change), { from })
        content = { ...content, overruled }
      }
      learn({
        content,
        notes: noteEditElsewhere(state.notes, press, state.content, content),
        conflicts: state.conflicts.filter(conflict => !settled.includes(conflict)),
      })
      saveSoon()
    },
  }
}
