/**
 * Sees to it that this machine has a draft at once and the server soon after, and remembers what the
 * server may hold of it. What its answers mean, and those that never come, is for `reconcileReads` to say.
 */
import { arrivesWithinMs } from '../../../course/arrives-within'
import { type DraftLists, sameLists } from '../../../course/draft/exchange/merge-drafts'
import {
  type KnownDraft,
  nothingKnown,
  type SentSubmit,
  saveAnswered,
  saveRefused,
  saveSent,
  stampOf,
  submitArrived,
  thrownAway,
} from '../../../course/draft/exchange/reconcile-draft'
import {
  mayHaveMissedAny,
  reconcileReads,
  type SubmitElsewhere,
} from '../../../course/draft/exchange/reconcile-reads'
import { failureText } from '../../frame/failure-text'
import type { Publish } from '../draft-state'
import { answered, atMost } from './answered'
import type { DraftJournal } from './draft-journal'
import type { KeptDraft } from './draft-records'
import {
  type DraftClient,
  type DraftToSave,
  isStoredAt,
  sendDraft,
  sendDraftLast,
} from './draft-saver'
import { latestOnlyRunner } from './latest-only-runner'
import { createRetry } from './retry'

const saveDelayMs = 600
/** A player who closes the window shall know that the server does not have everything. */
const silenceMs = 10_000
/** Edits and submits may go on while the server is asked. */
const mostCatchUps = 5
const mostCourseReadMs = 15_000
/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000

const messageOf = (error: unknown) => failureText(error, String(error))

type NewPublish = Pick<
  Publish,
  'id' | 'text' | 'changeset' | 'lists' | 'mapOpposites' | 'gameEdits'
>

/** What is left of the draft after a look at the server, and what is part of the course by now. */
export type DraftNews = Pick<ReturnType<typeof reconcileReads>, 'mine' | 'published' | 'stuck'>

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
  courseChanged(revision: string): Promise<void>
  /** Why it is not saved; null once it is. */
  failure(): string | null
  setFailure(why: string | null): void
}

export type DraftSync = ReturnType<typeof createDraftSync>

export function createDraftSync(
  courseId: string,
  client: DraftClient,
  journal: DraftJournal,
  page: DraftAtPage,
) {
  /** What the server may have. */
  let known: KnownDraft<Publish> = nothingKnown
  /** The latest read of a new version of the course. */
  let courseRead = Promise.resolve()

  /** The latest submit, as other windows know it. */
  let shared: SentSubmit | null = null

  const runner = latestOnlyRunner()
  const keeper = latestOnlyRunner()
  const retry = createRetry()
  let saveTimer: ReturnType<typeof setTimeout> | undefined

  const isSaved = (mine: DraftToSave | null) =>
    !mine || (known.saves.length === 0 && !known.submit && isStoredAt(known, mine))

  // On this machine

  let isKept = true
  /** Whether the disk may have edits that the next start would take for the latest. */
  let hasRecord = false

  /** Null once the server has everything. */
  function unsaved(mine: DraftToSave): KeptDraft | null {
    const unnamed = page.unnamed()
    return unnamed || !isSaved(mine) ? { mine, known, unnamed } : null
  }

  async function writeDown(isLast = false) {
    const mine = page.mine()
    if (!mine) return
    try {
      const kept = unsaved(mine)
      await journal.write(kept, isLast || mine.lists.length === 0)
      isKept = true
      hasRecord = kept !== null
    } catch (error) {
      if (isKept) console.warn(`[draft] course ${courseId} is not kept here: ${messageOf(error)}`)
      isKept = false
    }
  }

  /** Writes down what is there when its turn comes. */
  const keep = () => keeper.run(() => writeDown())

  /** Nothing is sent before it is written down: the page may end before the answer comes. */
  function setKnown(next: KnownDraft<Publish>): Promise<void> {
    known = next
    return keep()
  }

  // What the server says

  /** What is stored is told by identity, and would be sent again otherwise. */
  function recogniseStored() {
    const mine = page.mine()
    if (mine && sameLists(mine.lists, known.lists)) known = { ...known, lists: mine.lists }
  }

  /**
   * Noted before it leaves, and again with its answer: once a new draft was begun, the server no longer shows
   * other windows what went in.
   */
  function shareSubmit(submit: SentSubmit, arrivedAt: string | null) {
    shared = submit
    return journal
      .noteSubmit({ submit, arrivedAt, ...(arrivedAt && { endedAt: Date.now() }) })
      .catch(error => {
        console.warn(`[draft] a submit of course ${courseId} is not noted: ${messageOf(error)}`)
      })
  }

  /**
   * The submit is part of the course. The answer to a `repeated` one is as old as the first try, and says nothing
   * of the server as it is now.
   */
  function submitted(submit: Publish, revision: string, how: 'new' | 'repeated') {
    const mine = page.mine()
    // Found out already by reading the draft.
    if (!mine || known.submit?.id !== submit.id) return
    const result = submitArrived(known, submit, mine, revision)
    // A draft that was read with the new version, or a later one, was begun after the submit had taken the old one.
    const isReadSince = Number(known.revision) >= Number(revision)
    const heardAt = how === 'new' ? Date.now() : null
    known = { ...(isReadSince ? { ...known, submit: null } : result.known), heardAt }
    page.applyNews({ ...result, published: [submit] })
    void keep()
    void shareSubmit(shared?.id === submit.id ? shared : submit, revision)
  }

  /**
   * Another window of the same player, or their other machine, may have changed the draft or made it
   * part of the course. Without this, whoever saves last would undo the other's edits. Resolves to whether
   * the answer still held when it came.
   */
  async function readAgain(): Promise<boolean> {
    const asked = known.submit
    const askedAt = Date.now()
    const reply = await answered(client.getEditorDraft(courseId))
    const isNewVersion = reply.revision !== known.revision
    const elsewhere = isNewVersion ? await journal.submits().catch(() => []) : []
    // A submit was sent or answered meanwhile, which this may not know of.
    if (page.isSubmitting() || known.submit !== asked) return false
    const before = page.mine()
    if (!before || Number(reply.revision) < Number(known.revision)) return false
    const result = reconcileReads(
      { known, mine: before },
      [reply],
      elsewhere,
      Date.now(),
      page.reworded,
    )
    known = { ...result.known, askedAt }
    if (result.published.length > 0 || result.mine.lists !== before.lists) page.applyNews(result)
    recogniseStored()
    void keep()
    if (isNewVersion) courseRead = page.courseChanged(reply.revision)
    return true
  }

  /** The same, once nothing is being saved. Resolves to null where a save took its place. */
  async function readBetweenSaves(): Promise<boolean | null> {
    let asked = null as Promise<boolean> | null
    await runner.run(() => (asked = readAgain()))
    return asked
  }

  /** Whether a save could undo what was changed elsewhere, or bring a submitted draft back. */
  const hasToAsk = () =>
    known.submit !== null ||
    Date.now() - (known.heardAt ?? 0) > certainForMs ||
    // The server takes a first save whatever was saved meanwhile.
    ['missing', 'begun'].includes(known.server.state)

  // Saving

  async function send() {
    // A server that only has older answers can't be waited for.
    for (let tries = 0; tries < mostCatchUps && hasToAsk(); tries++) {
      if (await readAgain()) break
      if (!page.mine() || page.isSubmitting()) return
    }
    const mine = page.mine()
    if (!mine || page.isSubmitting() || isStoredAt(known, mine)) return
    const before = known
    await setKnown(saveSent(known, mine.lists, Date.now()))
    try {
      const updatedAt = await answered(sendDraft(client, courseId, before, mine))
      if (updatedAt) void setKnown(saveAnswered(known, { ...mine, updatedAt }, Date.now()))
    } catch (error) {
      const { status } = error as { status?: number }
      if (status !== undefined && status < 500) void setKnown(saveRefused(known, mine.lists))
      throw error
    }
  }

  const saveLater = () => retry.later(() => runner.run(() => save(true)))

  async function save(isRetry = false) {
    if (!page.mine() || page.isSubmitting()) return
    // The disk may have room again, and the server be away for long.
    if (!isKept) void keep()
    const silence = setInterval(() => {
      if (!isSaved(page.mine())) page.setFailure('the server has not answered yet')
    }, silenceMs)
    try {
      await journal.inTurn(send).catch(error => {
        // The draft was changed elsewhere, or a save arrived whose answer did not.
        if (error?.status !== 409) throw error
        return journal.inTurn(send)
      })
      page.setFailure(null)
      // Nothing else tells an idle player that it went in after all, or what another machine has begun.
      const isUnsure = known.submit && Date.now() - known.submit.at < arrivesWithinMs
      if (isUnsure || known.server.state === 'begun') saveLater()
      else retry.reset()
    } catch (error) {
      // Only the question failed whether the draft was changed elsewhere.
      if (isSaved(page.mine())) return page.setFailure(null)
      if (!isRetry) console.warn(`[draft] save of course ${courseId} failed: ${messageOf(error)}`)
      page.setFailure(messageOf(error))
      saveLater()
    } finally {
      clearInterval(silence)
    }
  }

  function saveSoon() {
    if (!page.mine()) return
    clearTimeout(saveTimer)
    saveTimer = setTimeout(() => saveNow(), saveDelayMs)
  }

  function saveNow(isRetry = false) {
    clearTimeout(saveTimer)
    saveTimer = undefined
    retry.cancel()
    void runner.run(() => save(isRetry))
  }

  return {
    /** The draft is open, and this is what the server has of it. An earlier page may have left more on the disk. */
    begin(read: KnownDraft<Publish>, readAt: number, hadRecord: boolean) {
      hasRecord = hadRecord
      known = { ...read, askedAt: readAt, heardAt: Date.now() }
    },
    recogniseStored,
    keep,

    /** The course's revision, as far as the draft knows. */
    revision: () => known.revision,

    /** Before the page shows what it has read of the course. `submits` are those noted by now. */
    async courseWasRead(submits: readonly SubmitElsewhere[]) {
      const isUnsure = () =>
        (known.submit !== null && !known.submit.isOut) ||
        mayHaveMissedAny(submits, known.revision ?? '0', known.askedAt)
      for (let tries = 0; tries < mostCatchUps && isUnsure(); tries++) {
        if (page.isSubmitting()) {
          // Nothing has gone in so far. A submit may take minutes to say so.
          const { revision } = await answered(client.getEditorDraft(courseId))
          if (revision === known.revision) return
          await page.whenSubmitted()
        }
        if (await readBetweenSaves()) return
      }
    },

    // Saving

    /** After each edit, and after the browser has shown a left page again. */
    saveSoon,
    saveNow,
    /** Does not let the latest edits wait for others to follow. */
    saveWaiting() {
      if (saveTimer !== undefined) saveNow()
    },
    whenSaved: runner.whenIdle,
    /** Whether edits are on this page alone: the disk may be full, and the server away. */
    wouldLose() {
      const mine = page.mine()
      return !isKept && mine !== null && (hasRecord || unsaved(mine) !== null)
    },
    /** Whether nothing would be lost without this page. */
    isAtRest: () =>
      !keeper.isRunning() &&
      !runner.isRunning() &&
      saveTimer === undefined &&
      (!retry.isWaiting() || isSaved(page.mine())),

    /** The player comes back to this window, perhaps from another one. */
    comeBack() {
      if (!page.mine()) return
      known = { ...known, heardAt: null }
      saveNow()
    },
    /** The page may end any moment now. */
    endPage() {
      const mine = page.mine()
      if (!mine) return
      const isToSend = !known.submit && known.heardAt !== null && !isStoredAt(known, mine)
      const isSent = isToSend && sendDraftLast(client, courseId, known, mine)
      // It may arrive after the next page has asked for the draft.
      if (isSent) known = saveSent(known, mine.lists, Date.now())
      // There may be no time to let an earlier write end.
      void writeDown(true)
    },
    close() {
      clearTimeout(saveTimer)
      retry.cancel()
      void keeper.run(() => writeDown(true)).then(journal.close)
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
        await runner.whenIdle()
        if ((await readBetweenSaves()) === null) continue
        // What changes nothing is left out, and the page only guesses what went in from another window. With the
        // course, the draft may also say the same in other words, which are to be saved first: a hole that somebody
        // else has added is no new one.
        await atMost(mostCourseReadMs, courseRead)
        const mine = page.mine()
        // Edits made meanwhile may be on their way.
        if (known.heardAt !== null && mine && isStoredAt(known, mine)) {
          return { isEarlierOut: known.submit?.hadDraft === true }
        }
      }
      throw new Error(page.failure() ?? 'your latest edits are not saved yet')
    },

    /** Of unknown outcome, until it is settled. */
    pendingSubmit: () => known.submit,

    /** Resolves once it may leave, for the first time or again. */
    async submitting(submit: NewPublish | Publish): Promise<Publish> {
      const draft = page.mine()?.lists ?? []
      const { baseRevision } = known
      const updatedAt = stampOf(known.server)
      // For this window, what counts of a submit that is sent again is the draft at the first try. The others are
      // told how the server's draft is now.
      const stored = updatedAt && sameLists(known.lists, draft) ? { baseRevision, updatedAt } : null
      const hadDraft = stored !== null && draft.length > 0
      const revision = known.revision ?? '0'
      const now = { draft, hadDraft, stored, revision, at: Date.now(), isOut: false }
      const sent = { ...now, ...submit, at: now.at, isOut: false }
      await Promise.all([
        setKnown({ ...known, submit: sent }),
        shareSubmit({ ...sent, ...now }, null),
      ])
      return sent
    },

    submitted,

    /** It did not go in, or no longer matters. */
    forgetSubmit: () => setKnown({ ...known, submit: null }),

    /** The player has thrown the draft away. */
    forgetDraft: () => void setKnown(thrownAway(known)),
  }
}
