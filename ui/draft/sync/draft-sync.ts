/**
 * Sees to it that this machine has a draft at once and the server soon after. `draft-memory.ts` knows what the
 * server may have, `save-schedule.ts` when to send, `catch-up.ts` what an answer means, and `sent-submits.ts` what
 * other windows are told.
 */

import { type KnownDraft, thrownAway } from '../../../course/draft/exchange/reconcile-draft'
import {
  mayHaveMissedAny,
  type SubmitElsewhere,
} from '../../../course/draft/exchange/reconcile-reads'
import type { Publish } from '../draft-state'
import { answered, atMost } from './answered'
import { createCatchUp, mostCatchUps } from './catch-up'
import type { DraftJournal } from './draft-journal'
import { createDraftMemory } from './draft-memory'
import { type DraftClient, isStoredAt } from './draft-saver'
import { createSaveSchedule } from './save-schedule'
import { createSentSubmits } from './sent-submits'
import type { DraftAtPage } from './synced-draft'

const mostCourseReadMs = 15_000

export type DraftSync = ReturnType<typeof createDraftSync>

export function createDraftSync(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  page: DraftAtPage,
) {
  const draft = { courseId, client, journal, page }
  const memory = createDraftMemory(draft)
  const catchUp = createCatchUp(draft, memory)
  const saves = createSaveSchedule(draft, memory, catchUp)
  const { saveNow, saveSoon, saveWaiting, whenSaved } = saves
  const { known, keep, recogniseStored, wouldLose } = memory

  return {
    /** The draft is open, and this is what the server has of it. An earlier page may have left more on the disk. */
    begin(read: KnownDraft<Publish>, readAt: number, hadRecord: boolean) {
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
        return (submit && !submit.isOut) || mayHaveMissedAny(submits, revision ?? '0', askedAt)
      }
      for (let tries = 0; tries < mostCatchUps && isUnsure(); tries++) {
        if (page.isSubmitting()) {
          // Nothing has gone in so far. A submit may take minutes to say so.
          const { revision } = await answered(client.getEditorDraft(courseId))
          if (revision === known().revision) return
          await page.whenSubmitted()
        }
        if (await saves.askBetweenSaves()) return
      }
    },

    /** After each edit, and after the browser has shown a left page again. */
    saveSoon,
    saveNow,
    /** Does not let the latest edits wait for others to follow. */
    saveWaiting,
    whenSaved,
    /** Whether nothing would be lost without this page. */
    isAtRest: () => !memory.isKeeping() && saves.isAtRest(),

    /** The player comes back to this window, perhaps from another one. */
    comeBack() {
      if (!page.mine()) return
      memory.learn({ ...known(), heardAt: null })
      saveNow()
    },
    /** The page may end any moment now. */
    endPage() {
      saves.saveLast()
      memory.keepAtOnce()
    },
    close() {
      saves.stop()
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
        if ((await saves.askBetweenSaves()) === null) continue
        // What changes nothing is left out, and the page only guesses what went in from another window. With the
        // course, the draft may also say the same in other words, which are to be saved first: a hole that somebody
        // else has added is no new one.
        await atMost(mostCourseReadMs, catchUp.whenCourseRead())
        const mine = page.mine()
        const { heardAt, submit } = known()
        // Edits made meanwhile may be on their way.
        if (heardAt !== null && mine && isStoredAt(known(), mine)) {
          return { isEarlierOut: submit?.hadDraft === true }
        }
      }
      throw new Error(page.failure() ?? 'your latest edits are not saved yet')
    },

    ...createSentSubmits(draft, memory),

    /** The player has thrown the draft away. */
    forgetDraft: () => void memory.learnAndKeep(thrownAway(known())),
  }
}
