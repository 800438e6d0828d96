/**
 * Holds one player's draft of one course outside React: takes every edit, and sees to it that the
 * server has it soon after.
 *
 * A store whose page was left lives on until its last edit is saved, so that a course that is left
 * and opened again, or another player signing in, loses nothing.
 */

import { canonicalJson } from '../../course/draft/canonical-json'
import { isNewCourseId } from '../../course/draft/card-draft-keys'
import type { DraftedCard } from '../../course/draft/card-rows'
import type { ConflictResolution, DraftLine } from '../../course/draft/draft-change'
import {
  type DraftContent,
  draftFromLists,
  emptyDraft,
  withPart,
} from '../../course/draft/draft-content'
import { resolutionKey } from '../../course/draft/draft-lines'
import { type DraftList, draftLists, splitDraftLists } from '../../course/draft/draft-lists'
import { draftsOnCard } from '../../course/draft/drafts-on-card'
import { mergeDraftLists } from '../../course/draft/merge-drafts'
import { withoutLines } from '../../course/draft/take-back'
import { withUnnamedTees } from '../../course/draft/unnamed-tees'
import type { EditorDraftReply } from '../../server/types/directory-course'
import { failureText } from '../frame/failure-text'
import { createDraftReader } from './draft-reader'
import { baseAfterOwn, type DraftClient, draftSaver, withUnsent } from './draft-saver'
import { type DraftState, emptyDraftState } from './draft-state'
import { latestOnlyRunner } from './latest-only-runner'
import type { UnsentDrafts } from './unsent-drafts'
import { withValueNames } from './value-names'

const saveDelayMs = 600
const firstRetryMs = 5_000
const lastRetryMs = 60_000

const messageOf = (error: unknown) => failureText(error, String(error))

/** What the page shows of the course beside its draft. */
export type CourseOnPage = {
  /** By a submit of the same player elsewhere. Resolves when the page has read it again. */
  isChanged(): Promise<void>
  /** Resolves when the page shows nothing older than this revision, which was asked for then. */
  isAt(revision: string, askedAt: number): Promise<void>
}

export type DraftStore = ReturnType<typeof createDraftStore>

export function createDraftStore(
  courseId: string,
  client: DraftClient,
  unsent: UnsentDrafts,
  course: CourseOnPage = { isChanged: async () => {}, isAt: async () => {} },
) {
  const isStored = courseId !== '' && !isNewCourseId(courseId)
  let state: DraftState = { ...emptyDraftState, isLoaded: !isStored }
  const listeners = new Set<() => void>()
  const reader = createDraftReader()
  const saver = draftSaver(client, courseId)
  const runner = latestOnlyRunner()
  let reply: EditorDraftReply | null = null
  let saveTimer: ReturnType<typeof setTimeout> | undefined
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let retryMs = firstRetryMs
  let isOpen = false
  let retryCard: (() => unknown) | undefined

  function learn(news: Partial<DraftState>) {
    state = { ...state, ...news }
    for (const listener of listeners) listener()
  }

  const lists = () => draftLists(state.content.map, reader(state).lines)

  /** What was undone can be done again, so that it counts too. */
  const hasEdits = () => state.content.map.batches.length > 0 || lists().length > 0

  /** The revision that the page shows, where it is newer than the one of the edits so far. */
  let shownRevision: string | null = null
  /** The newest that the server has told of. */
  let knownRevision: string | null = null

  /** Edits start from what the page shows as the first of them is made. */
  function startFromShown() {
    if (shownRevision === null || hasEdits()) return
    learn({ baseRevision: shownRevision })
    shownRevision = null
  }

  /** The page has read the course anew since it had this revision. */
  function showRevision(revision: string) {
    // A later one may have been read sooner.
    if (Number(revision) < Number(knownRevision)) return
    knownRevision = revision
    shownRevision = revision
    startFromShown()
  }

  // Loading

  async function load() {
    try {
      const askedAt = Date.now()
      const arrived = await client.getEditorDraft(courseId)
      await course.isAt(arrived.revision, askedAt)
      // By now another store may hold this course's draft.
      if (!isOpen) return
      reply = arrived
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
    if (!reply || state.isLoaded) return
    const { draft, revision } = reply
    const left = unsent.read()
    const restored = left && withUnsent(draft, revision, left)
    const split = splitDraftLists(restored?.lists ?? draft?.batches ?? [])
    if (split.card.length > 0 && !state.card) return

    const read = draftFromLists(split, state.card, courseId)
    const content = { ...read, drafts: withValueNames(read.drafts) }
    // What an emptied draft was once based on says nothing of the edits to come.
    const hasChanges = draft?.batches.some(list => list.length > 0)
    const base = restored ? restored.baseRevision : hasChanges ? draft?.baseRevision : null
    const baseRevision = base || revision
    const known = {
      baseRevision: draft?.baseRevision ?? baseRevision,
      lists: draft?.batches ?? [],
      updatedAt: draft?.updatedAt ?? null,
    }
    saver.know(known, restored ? left?.sent : [])
    reply = null
    knownRevision = revision
    retryMs = firstRetryMs
    learn({ content, baseRevision, isLoaded: true, saveError: null })
    if (restored) saveSoon()
    else unsent.write(null)
  }

  // Saving

  const isSavable = () => isStored && state.isLoaded && state.baseRevision !== null

  /** For changes that no page made; what pages have to say of their slots stays. */
  function takeLists(merged: readonly DraftList[]) {
    const { slots, overruled } = state.content
    const read = withUnnamedTees(
      draftFromLists(splitDraftLists(merged), state.card, courseId),
      state.content,
    )
    const { terrain, layout } = read.slots
    learn({
      content: {
        ...read,
        drafts: withValueNames(read.drafts),
        slots: {
          terrain: { ...terrain, blocker: slots.terrain.blocker },
          layout: { ...layout, blocker: slots.layout.blocker },
        },
        overruled,
      },
      changedElsewhere: state.changedElsewhere + 1,
    })
  }

  /** Whether the draft is still what a submit of unknown outcome sent. */
  const isAsPublished = () =>
    state.publish !== null && canonicalJson(lists()) === canonicalJson(state.publish.lists)

  /** That submit went in, so that a save would bring the draft back. */
  let isGoneIn = false

  /**
   * Another window of the same player, or their other machine, may have changed the draft or made it
   * part of the course. Without this, whoever saves last would undo the other's edits.
   */
  async function catchUp() {
    const { publish } = state
    if (!publish && !saver.isDoubtful() && !saver.couldReplace()) return
    if (state.isSubmitting) return
    const { draft, revision } = await client.getEditorDraft(courseId)
    const isNewVersion = revision !== knownRevision
    // Only a submit of this player takes a draft away and makes a version.
    const isTakenIn = !draft && isNewVersion && saver.lastCertain().updatedAt !== null
    const isPublished = publish !== null && isTakenIn
    // The player finds out by submitting again.
    isGoneIn = isPublished && isAsPublished()
    if (isGoneIn) return
    const theirs = isPublished ? [] : saver.foreignLists(draft)
    knownRevision = revision
    // A draft that went away without a new version was not submitted: this one is all there is.
    if (!theirs || (theirs.length === 0 && !isNewVersion)) return
    const base = isPublished ? publish.lists : saver.lastCertain().lists
    const merged = mergeDraftLists(base, lists(), theirs)
    takeLists(merged)
    const isTheirs = canonicalJson(lists()) === canonicalJson(theirs)
    saver.know({
      baseRevision: draft?.baseRevision ?? revision,
      // Told by identity, and would be sent again otherwise.
      lists: isTheirs ? lists() : theirs,
      updatedAt: draft?.updatedAt ?? null,
    })
    if (isTakenIn) {
      learn({ publish: null, baseRevision: baseAfterOwn(state.baseRevision!, revision) })
    }
    if (!isNewVersion) return
    const { content } = state
    void course.isChanged().then(() => {
      // Edits that were all made elsewhere, after a submit there, would clash with that submit.
      if (draft && theirs.length > 0 && isTheirs && state.content === content) {
        learn({ baseRevision: draft.baseRevision })
      }
      showRevision(revision)
    })
  }

  /** A save would bring back the draft that a submit empties. */
  const isHeldBack = () => state.isSubmitting && state.publish !== null

  async function send() {
    isGoneIn = false
    await catchUp()
    if (!isHeldBack() && !isGoneIn) await saver.save(state.baseRevision!, lists())
  }

  async function save(isRetry = false) {
    if (!isSavable() || isHeldBack()) return
    try {
      await send().catch(async error => {
        if (error?.status !== 409) throw error
        saver.doubt()
        await send()
      })
      retryMs = firstRetryMs
      // Edits made meanwhile are not saved yet.
      unsent.write(unsentEdits())
      if (state.saveError !== null) learn({ saveError: null })
    } catch (error) {
      const left = unsentEdits()
      unsent.write(left)
      // Only the question failed whether the draft was changed elsewhere.
      if (!left) return
      if (!isRetry) console.warn(`[draft] save of course ${courseId} failed: ${messageOf(error)}`)
      learn({ saveError: messageOf(error) })
      retryLater(() => runner.run(() => save(true)))
    }
  }

  const unsentEdits = () =>
    saver.unsent(state.baseRevision!, lists(), {
      revision: knownRevision,
      submitted: state.publish?.lists ?? null,
    })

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

  /** The page may end any moment now. */
  function endPage() {
    if (!isSavable()) return
    const left = unsentEdits()
    unsent.write(left)
    if (left && !state.publish) saver.sendLast(state.baseRevision!, lists())
  }

  function empty(news: Partial<DraftState> = {}) {
    learn({
      content: emptyDraft,
      conflicts: [],
      refused: [],
      generation: state.generation + 1,
      ...news,
    })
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
    },

    saveNow,
    /** Does not let the latest edits wait for others to follow. */
    saveWaiting() {
      if (saveTimer !== undefined) saveNow()
    },
    endPage,
    /** The player comes back to this window, perhaps from another one. */
    comeBack() {
      if (!isSavable()) return
      saver.doubt()
      saveNow()
    },
    /**
     * Resolves when edits made elsewhere are in the draft, too: a submit empties the server's draft,
     * and they would be gone. No save is on its way then, which would bring that draft back.
     */
    async whenCaughtUp() {
      if (!isSavable()) return
      if (saveTimer !== undefined) saveNow()
      await runner.whenIdle()
      let asked = Promise.resolve()
      saver.doubt()
      runner.run(() => (asked = catchUp()))
      await runner.whenIdle()
      await asked
    },
    /** After the browser has shown a left page again. */
    saveSoon,

    retrySave() {
      if (state.isLoaded) return saveNow(true)
      clearTimeout(retryTimer)
      if (reply) retryCard?.()
      else void load()
    },

    /** Whether nothing would be lost without this store. */
    isSettled: () =>
      !state.isSubmitting &&
      (!state.isLoaded ||
        (saveTimer === undefined && retryTimer === undefined && !runner.isRunning())),

    whenSaved: () => runner.whenIdle(),

    takeCard(card: DraftedCard) {
      if (card === state.card) return
      const content = withPart(state.content, 'drafts', draftsOnCard(state.content.drafts, card))
      const isMoved = content !== state.content
      learn({ card, content, changedElsewhere: state.changedElsewhere + Number(isMoved) })
      openReply()
    },

    /** A draft that waits for the card says so. */
    missCard(error: Error, retry: () => unknown) {
      retryCard = retry
      if (!reply) return
      learn({ saveError: messageOf(error) })
      retryLater(retry)
    },

    /** A draft that is not loaded yet takes no edits: they would be lost to what arrives. */
    edit(change: (content: DraftContent) => DraftContent): boolean {
      if (!state.isLoaded) return false
      startFromShown()
      const content = change(state.content)
      if (content === state.content) return false
      learn({ content })
      saveSoon()
      return true
    },

    showRevision,

    /** Leaves only what was changed since the draft was this; the rest is part of the course. */
    keepSince(submitted: readonly DraftList[], baseRevision: string) {
      const since = mergeDraftLists(submitted, lists(), [])
      saver.forget()
      if (since.length === 0) empty({ baseRevision })
      else {
        takeLists(since)
        learn({ baseRevision, generation: state.generation + 1 })
      }
      saveSoon()
    },

    empty,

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
        conflicts: state.conflicts.filter(conflict => !settled.includes(conflict)),
        changedElsewhere: state.changedElsewhere + Number(content.slots !== state.content.slots),
      })
      saveSoon()
    },
  }
}
