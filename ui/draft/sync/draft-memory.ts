/**
 * Remembers what the server may have of a draft, and writes it into the journal together with the edits.
 * Nothing is sent before it is written down: the page may end before the answer comes.
 */

import { type DraftLists, sameLists } from '../../../course/draft/merge/merge-drafts'
import { type KnownDraft, nothingKnown } from '../../../course/draft/merge/reconcile-draft'
import type { reconcileReads } from '../../../course/draft/merge/reconcile-reads'
import { failureText } from '../../frame/failure-text'
import type { SubmitAttempt } from '../draft-state'
import type { DraftJournal } from './draft-journal'
import type { KeptDraft } from './draft-records'
import { type DraftToSave, isStoredAt } from './draft-saver'
import { latestOnlyRunner } from './latest-only-runner'

/** What is left of the draft after a look at the server, and what is part of the course by now. */
export type DraftNews = Pick<
  ReturnType<typeof reconcileReads>,
  'mine' | 'published' | 'submittedDespiteUndo'
>

/** The draft as its page has it. */
export type DraftAtPage = {
  /** Null while there is none to save. */
  mine(): DraftToSave | null
  unnamed(): KeptDraft['unnamed']
  /** The same edits, as the page says them with the card that it has. */
  reworded(lists: DraftLists): DraftLists
  isSubmitting(): boolean
  /** Resolves when it isn't, or no longer. */
  whenSubmitted(): Promise<void>
  applyNews(news: DraftNews): void
  /** The course has a new version. Resolves when the page has read it. */
  rereadCourse(revision: string): Promise<void>
  /** Why it is not saved; null once it is. */
  failure(): string | null
  setFailure(why: string | null): void
}

export type DraftMemory = ReturnType<typeof createDraftMemory>

export function createDraftMemory(courseId: string, journal: DraftJournal, page: DraftAtPage) {
  let known: KnownDraft<SubmitAttempt> = nothingKnown
  const writes = latestOnlyRunner()
  /** Whether the last write went well. */
  let isKept = true
  /** Whether the disk may have edits that the next start would take for the latest. */
  let hasRecord = false

  const hasServerAll = (mine: DraftToSave) =>
    known.saves.length === 0 && !known.submit && isStoredAt(known, mine)

  /** Null once the server has everything. */
  function unsaved(mine: DraftToSave): KeptDraft | null {
    const unnamed = page.unnamed()
    return unnamed || !hasServerAll(mine) ? { mine, known, unnamed } : null
  }

  async function write(isLast = false) {
    const mine = page.mine()
    if (!mine) return
    try {
      const kept = unsaved(mine)
      await journal.write(kept, isLast || mine.lists.length === 0)
      isKept = true
      hasRecord = kept !== null
    } catch (error) {
      const why = failureText(error, String(error))
      if (isKept) console.warn(`[draft] course ${courseId} is not kept here: ${why}`)
      isKept = false
    }
  }

  /** Writes down what there is when its turn comes. */
  const keep = () => writes.run(() => write())

  return {
    known: () => known,
    /** `keep` has to follow, once the page's edits fit to it. */
    learn(next: KnownDraft<SubmitAttempt>) {
      known = next
    },
    /** Resolves when it is written down. */
    learnAndKeep(next: KnownDraft<SubmitAttempt>): Promise<void> {
      known = next
      return keep()
    },
    /** Lists are compared by identity: equal ones would be sent again. */
    recogniseStored() {
      const mine = page.mine()
      if (mine && sameLists(mine.lists, known.lists)) known = { ...known, lists: mine.lists }
    },

    /** Whether the server has all edits, and no request is open. */
    isSaved() {
      const mine = page.mine()
      return !mine || hasServerAll(mine)
    },
    /** Whether edits are on this page alone: the disk may be full, and the server away. */
    wouldLose() {
      const mine = page.mine()
      return !isKept && mine !== null && (hasRecord || unsaved(mine) !== null)
    },

    /** An earlier page may have left a record. */
    foundRecord(isThere: boolean) {
      hasRecord = isThere
    },
    keep,
    /** The disk may have room again. */
    keepIfFailed() {
      if (!isKept) void keep()
    },
    /** There may be no time to let an earlier write end. */
    keepAtOnce: () => void write(true),
    isKeeping: writes.isRunning,
    close: () => void writes.run(() => write(true)).then(journal.close),
  }
}
