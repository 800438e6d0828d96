/** Says when a draft is saved: soon after an edit, at once when somebody waits for it, and again after a failure. */

import { arrivesWithinMs } from '../../../course/arrives-within'
import { saveAnswered, saveRefused, saveSent } from '../../../course/draft/exchange/reconcile-draft'
import { failureText } from '../../frame/failure-text'
import { answered } from './answered'
import type { CatchUp } from './catch-up'
import type { DraftMemory } from './draft-memory'
import { isStoredAt, sendDraft, sendDraftLast } from './draft-saver'
import { latestOnlyRunner } from './latest-only-runner'
import { createRetry } from './retry'
import type { SyncedDraft } from './synced-draft'

const saveDelayMs = 600
/** A player who closes the window shall know that the server does not have everything. */
const silenceMs = 10_000

export function createSaveSchedule(
  { courseId, client, journal, page }: SyncedDraft,
  memory: DraftMemory,
  catchUp: CatchUp,
) {
  const talks = latestOnlyRunner()
  const retry = createRetry()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function send() {
    await catchUp.askBeforeSave()
    const mine = page.mine()
    const before = memory.known()
    if (!mine || page.isSubmitting() || isStoredAt(before, mine)) return
    await memory.learnAndKeep(saveSent(before, mine.lists, Date.now()))
    try {
      const updatedAt = await answered(sendDraft(client, courseId, before, mine))
      if (!updatedAt) return
      void memory.learnAndKeep(saveAnswered(memory.known(), { ...mine, updatedAt }, Date.now()))
    } catch (error) {
      const { status } = error as { status?: number }
      const isRefused = status !== undefined && status < 500
      if (isRefused) void memory.learnAndKeep(saveRefused(memory.known(), mine.lists))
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

  function saveNow(isRetry = false) {
    clearTimeout(timer)
    timer = undefined
    retry.cancel()
    void talks.run(() => save(isRetry))
  }

  return {
    saveSoon() {
      if (!page.mine()) return
      clearTimeout(timer)
      timer = setTimeout(() => saveNow(), saveDelayMs)
    },
    saveNow,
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
      if (isSent) memory.learn(saveSent(known, mine.lists, Date.now()))
    },
    whenSaved: talks.whenIdle,
    /** Resolves to null where a save took its place. */
    async askBetweenSaves(): Promise<boolean | null> {
      let asked = null as Promise<boolean> | null
      await talks.run(() => (asked = catchUp.ask()))
      return asked
    },
    isAtRest: () =>
      !talks.isRunning() && timer === undefined && (!retry.isWaiting() || memory.isSaved()),
    stop() {
      clearTimeout(timer)
      retry.cancel()
    },
  }
}
