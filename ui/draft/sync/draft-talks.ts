/**
 * Speaks with the server about a draft: saves it soon after an edit, and asks before that what was done elsewhere. The
 * player may have changed or submitted it in another window or on another machine, and a save would undo that.
 */

import { arrivesWithinMs } from '../../../course/arrives-within'
import {
  withSaveAnswered,
  withSaveRefused,
  withSaveSent,
} from '../../../course/draft/merge/reconcile-draft'
import { reconcileReads } from '../../../course/draft/merge/reconcile-reads'
import { failureText } from '../../frame/failure-text'
import { withAnswerTimeout } from './answer-timeout'
import type { DraftJournal } from './draft-journal'
import type { DraftAtPage, DraftMemory } from './draft-memory'
import { type DraftClient, isStoredAt, sendDraft, sendDraftLast } from './draft-saver'
import { latestOnlyRunner } from './latest-only-runner'
import { createRetry } from './retry'

const saveDelayMs = 600
/** A player who closes the window shall know that the server does not have everything. */
const silenceMs = 10_000
/** Edits and submits may go on while the server is asked. */
export const mostCatchUps = 5
/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000

export function createDraftTalks(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  page: DraftAtPage,
  memory: DraftMemory,
) {
  const talks = latestOnlyRunner()
  const retry = createRetry()
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The latest read of a new version of the course. */
  let courseRead = Promise.resolve()

  /** Takes in what was done elsewhere. Resolves to whether the answer still held when it came. */
  async function ask(): Promise<boolean> {
    const { submit } = memory.known()
    const askedAt = Date.now()
    const reply = await withAnswerTimeout(client.getEditorDraft(courseId))
    const isNewVersion = reply.revision !== memory.known().revision
    const elsewhere = isNewVersion ? await journal.submits().catch(() => []) : []
    const known = memory.known()
    // A submit was sent or answered meanwhile, which this may not know of.
    if (page.isSubmitting() || known.submit !== submit) return false
    if (known.server.state === 'submitted' && !submit && !isNewVersion) {
      const isBegunAnew = reply.draft !== null && reply.draft.updatedAt !== known.server.was
      if (!isBegunAnew) {
        memory.learn({ ...known, askedAt, heardAt: Date.now() })
        return true
      }
    }
    const mine = page.mine()
    if (!mine || Number(reply.revision) < Number(known.revision)) return false
    const result = reconcileReads({ known, mine }, [reply], elsewhere, Date.now(), page.reworded)
    memory.learn({ ...result.known, askedAt })
    if (result.published.length > 0 || result.mine.lists !== mine.lists) page.applyNews(result)
    memory.recogniseStored()
    void memory.keep()
    if (isNewVersion) courseRead = page.rereadCourse(reply.revision)
    return true
  }

  /** Whether a save could undo what was changed elsewhere, or bring a submitted draft back. */
  function hasToAsk() {
    const { submit, heardAt, server } = memory.known()
    return (
      submit !== null ||
      Date.now() - (heardAt ?? 0) > certainForMs ||
      // The server takes a first save whatever was saved meanwhile. So it does after a submit, and this machine may
      // have slept over the answer while the player went on at another one.
      ['missing', 'begun', 'submitted'].includes(server.state)
    )
  }

  async function send() {
    // A server that only has older answers can't be waited for.
    for (let tries = 0; tries < mostCatchUps && hasToAsk(); tries++) {
      if ((await ask()) || !page.mine() || page.isSubmitting()) break
    }
    const mine = page.mine()
    const before = memory.known()
    if (!mine || page.isSubmitting() || isStoredAt(before, mine)) return
    await memory.learnAndKeep(withSaveSent(before, mine.lists, Date.now()))
    try {
      const updatedAt = await withAnswerTimeout(sendDraft(client, courseId, before, mine))
      if (!updatedAt) return
      void memory.learnAndKeep(withSaveAnswered(memory.known(), { ...mine, updatedAt }, Date.now()))
    } catch (error) {
      const { status } = error as { status?: number }
      const isRefused = status !== undefined && status < 500
      if (isRefused) void memory.learnAndKeep(withSaveRefused(memory.known(), mine.lists))
      throw error
    }
  }

  const saveLater = () => retry.later(() => talks.run(() => save(true)))

  async function save(isRetry = false) {
    if (!page.mine() || page.isSubmitting()) return
    // The server may be away for long.
    memory.keepIfFailed()
    const silence = setInterval(() => {
      if (!memory.isSaved()) page.setFailure('the server has not answered yet')
    }, silenceMs)
    try {
      await journal.inTurn(send).catch(error => {
        // The draft was changed elsewhere, or a save arrived whose answer did not.
        if (error?.status !== 409) throw error
        return journal.inTurn(send)
      })
      page.setFailure(null)
      // Nothing else tells an idle player that it went in after all, or what another machine has begun.
      const { submit, server } = memory.known()
      const isUnsure = submit && Date.now() - submit.at < arrivesWithinMs
      if (isUnsure || server.state === 'begun') saveLater()
      else retry.reset()
    } catch (error) {
      // Only the question failed whether the draft was changed elsewhere.
      if (memory.isSaved()) return page.setFailure(null)
      const why = failureText(error, String(error))
      if (!isRetry) console.warn(`[draft] save of course ${courseId} failed: ${why}`)
      page.setFailure(why)
      saveLater()
    } finally {
      clearInterval(silence)
    }
  }

  function stop() {
    clearTimeout(timer)
    timer = undefined
    retry.cancel()
  }

  function saveNow(isRetry = false) {
    stop()
    void talks.run(() => save(isRetry))
  }

  return {
    saveSoon() {
      if (!page.mine()) return
      clearTimeout(timer)
      timer = setTimeout(() => saveNow(), saveDelayMs)
    },
    saveNow,
    /** Does not let the latest edits wait for others to follow. */
    saveWaiting() {
      if (timer !== undefined) saveNow()
    },
    /** For a page that may end any moment now. */
    saveLast() {
      const mine = page.mine()
      const known = memory.known()
      if (!mine || known.submit || known.heardAt === null || isStoredAt(known, mine)) return
      // It may arrive after the next page has asked for the draft.
      const isSent = sendDraftLast(client, courseId, known, mine)
      if (isSent) memory.learn(withSaveSent(known, mine.lists, Date.now()))
    },
    whenSaved: talks.whenIdle,
    /** Resolves to null where a save took its place. */
    async askBetweenSaves(): Promise<boolean | null> {
      let asked = null as Promise<boolean> | null
      await talks.run(() => (asked = ask()))
      return asked
    },
    whenCourseRead: () => courseRead,
    isAtRest: () =>
      !talks.isRunning() && timer === undefined && (!retry.isWaiting() || memory.isSaved()),
    stop,
  }
}
