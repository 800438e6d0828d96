/**
 * Sees to it that this machine has a draft at once and the server soon after. `draft-memory.ts` knows what the server
 * may have, `draft-talks.ts` speaks with it, and this is what the page asks of both.
 */

import { sameLists } from '../../../course/draft/merge/merge-drafts'
import {
  applyArrivedSubmit,
  type KnownDraft,
  type SentSubmit,
  stampOf,
  thrownAway,
} from '../../../course/draft/merge/reconcile-draft'
import { mayHaveMissedAny, type SubmitElsewhere } from '../../../course/draft/merge/reconcile-reads'
import { failureText } from '../../frame/failure-text'
import type { SubmitAttempt } from '../draft-state'
import { atMost, withAnswerTimeout } from './answer-timeout'
import type { DraftJournal } from './draft-journal'
import { createDraftMemory, type DraftAtPage } from './draft-memory'
import { type DraftClient, isStoredAt } from './draft-saver'
import { createDraftTalks, mostCatchUps } from './draft-talks'

const mostCourseReadMs = 15_000

export type NewSubmit = Pick<
  SubmitAttempt,
  'id' | 'text' | 'changeset' | 'lists' | 'mapOpposites' | 'gameEdits'
>

export type DraftSync = ReturnType<typeof createDraftSync>

export function createDraftSync(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  page: DraftAtPage,
) {
  const memory = createDraftMemory(courseId, journal, page)
  const talks = createDraftTalks(courseId, client, journal, page, memory)
  const { known, keep, recogniseStored, wouldLose } = memory
  const { saveSoon, saveNow, saveWaiting, whenSaved, askBetweenSaves } = talks
  /** The latest submit, as other windows know it. */
  let noted: SentSubmit | null = null

  /**
   * Before it leaves, and again with its answer: once a new draft was begun, the server no longer shows other windows
   * what went in.
   */
  function note(submit: SentSubmit, madeRevision: string | null) {
    noted = submit
    return journal
      .noteSubmit({ submit, madeRevision, ...(madeRevision && { endedAt: Date.now() }) })
      .catch(error => {
        const why = failureText(error, String(error))
        console.warn(`[draft] a submit of course ${courseId} is not noted: ${why}`)
      })
  }

  return {
    /** The draft is open, and this is what the server has of it. An earlier page may have left more on the disk. */
    begin(read: KnownDraft<SubmitAttempt>, readAt: number, hadRecord: boolean) {
      memory.foundRecord(hadRecord)
      memory.learn({ ...read, askedAt: readAt, heardAt: Date.now() })
    },
    recogniseStored,
    keep,
    wouldLose,

    /** The course's revision, as far as the draft knows. */
    revision: () => known().revision,

    /** Before the page shows what it has read of the course. `submits` are those noted by now. */
    async courseWasRead(submits: readonly SubmitElsewhere[]) {
      const isUnsure = () => {
        const { submit, revision, askedAt } = known()
        return (
          (submit && !submit.neverArrived) || mayHaveMissedAny(submits, revision ?? '0', askedAt)
        )
      }
      for (let tries = 0; tries < mostCatchUps && isUnsure(); tries++) {
        if (page.isSubmitting()) {
          // Nothing has gone in so far. A submit may take minutes to say so.
          const { revision } = await withAnswerTimeout(client.getEditorDraft(courseId))
          if (revision === known().revision) return
          await page.whenSubmitted()
        }
        if (await askBetweenSaves()) return
      }
    },

    /** After each edit, and after the browser has shown a left page again. */
    saveSoon,
    saveNow,
    saveWaiting,
    whenSaved,
    /** Whether nothing would be lost without this page. */
    isAtRest: () => !memory.isKeeping() && talks.isAtRest(),

    /** The player comes back to this window, perhaps from another one. */
    comeBack() {
      if (!page.mine()) return
      memory.learn({ ...known(), heardAt: null })
      saveNow()
    },
    /** The page may end any moment now. */
    endPage() {
      talks.saveLast()
      memory.keepAtOnce()
    },
    close() {
      talks.stop()
      memory.close()
    },

    // Submitting

    inTurn: journal.inTurn,

    /**
     * Resolves when the server has the draft and all that was done elsewhere is in it: a submit
     * empties the server's draft, and an answer that gets lost is later told by that. Tells whether
     * an earlier submit of unknown outcome is known not to have gone in.
     */
    async whenCaughtUp(): Promise<{ isEarlierOut: boolean }> {
      if (!page.mine()) return { isEarlierOut: false }
      for (let tries = 0; tries < mostCatchUps; tries++) {
        saveNow()
        await whenSaved()
        if ((await askBetweenSaves()) === null) continue
        // What changes nothing is left out, and the page only guesses what went in from another window. With the
        // course, the draft may also say the same in other words, which are to be saved first: a hole that somebody
        // else has added is no new one.
        await atMost(mostCourseReadMs, talks.whenCourseRead())
        const mine = page.mine()
        const { heardAt, submit } = known()
        // Edits made meanwhile may be on their way.
        if (heardAt !== null && mine && isStoredAt(known(), mine)) {
          return { isEarlierOut: submit?.hadDraft === true }
        }
      }
      throw new Error(page.failure() ?? 'your latest edits are not saved yet')
    },

    /** Of unknown outcome, until it is settled. */
    pendingSubmit: () => known().submit,

    /** Resolves once it may leave, for the first time or again. */
    async submitting(submit: NewSubmit | SubmitAttempt): Promise<SubmitAttempt> {
      const draft = page.mine()?.lists ?? []
      const { lists, baseRevision, server, revision } = known()
      const updatedAt = stampOf(server)
      const stored = updatedAt && sameLists(lists, draft) ? { baseRevision, updatedAt } : null
      const hadDraft = stored !== null && draft.length > 0
      const at = Date.now()
      const now = { draft, hadDraft, stored, revision: revision ?? '0', at, neverArrived: false }
      // For this window, what counts of a submit that is sent again is the draft at the first try. The others are
      // told how the server's draft is now.
      const sent = { ...now, ...submit, at, neverArrived: false }
      await Promise.all([
        memory.learnAndKeep({ ...known(), submit: sent }),
        note({ ...sent, ...now }, null),
      ])
      return sent
    },

    /**
     * The submit is part of the course. The answer to a `repeated` one is as old as the first try, and says nothing
     * of the server as it is now.
     */
    settleSubmit(submit: SubmitAttempt, revision: string, how: 'new' | 'repeated') {
      const before = known()
      const mine = page.mine()
      // Found out already by reading the draft.
      if (!mine || before.submit?.id !== submit.id) return
      const result = applyArrivedSubmit(before, submit, mine, revision)
      // A draft that was read with the new version, or a later one, was begun after the submit had taken the old one.
      const isReadSince = Number(before.revision) >= Number(revision)
      const heardAt = how === 'new' ? Date.now() : null
      memory.learn({ ...(isReadSince ? { ...before, submit: null } : result.known), heardAt })
      page.applyNews({ ...result, published: [submit] })
      void keep()
      void note(noted?.id === submit.id ? noted : submit, revision)
    },

    /** It did not go in, or no longer matters. */
    forgetSubmit: () => memory.learnAndKeep({ ...known(), submit: null }),

    /** The player has thrown the draft away. */
    forgetDraft: () => void memory.learnAndKeep(thrownAway(known())),
  }
}
