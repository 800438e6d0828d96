/**
 * Asks the server for the draft again, and takes in what was done elsewhere: the player may have changed or
 * submitted it in another window or on another machine. A save that didn't ask would undo that.
 */

import { reconcileReads } from '../../../course/draft/exchange/reconcile-reads'
import { answered } from './answered'
import type { DraftMemory } from './draft-memory'
import type { SyncedDraft } from './synced-draft'

/** Edits and submits may go on while the server is asked. */
export const mostCatchUps = 5
/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000

export type CatchUp = ReturnType<typeof createCatchUp>

export function createCatchUp(
  { courseId, client, journal, page }: SyncedDraft,
  memory: DraftMemory,
) {
  /** The latest read of a new version of the course. */
  let courseRead = Promise.resolve()

  /** Resolves to whether the answer still held when it came. */
  async function ask(): Promise<boolean> {
    const { submit } = memory.known()
    const askedAt = Date.now()
    const reply = await answered(client.getEditorDraft(courseId))
    const isNewVersion = reply.revision !== memory.known().revision
    const elsewhere = isNewVersion ? await journal.submits().catch(() => []) : []
    const known = memory.known()
    // A submit was sent or answered meanwhile, which this may not know of.
    if (page.isSubmitting() || known.submit !== submit) return false
    const mine = page.mine()
    if (!mine || Number(reply.revision) < Number(known.revision)) return false
    const result = reconcileReads({ known, mine }, [reply], elsewhere, Date.now(), page.reworded)
    memory.learn({ ...result.known, askedAt })
    if (result.published.length > 0 || result.mine.lists !== mine.lists) page.applyNews(result)
    memory.recogniseStored()
    void memory.keep()
    if (isNewVersion) courseRead = page.courseChanged(reply.revision)
    return true
  }

  /** Whether a save could undo what was changed elsewhere, or bring a submitted draft back. */
  function hasToAsk() {
    const { submit, heardAt, server } = memory.known()
    return (
      submit !== null ||
      Date.now() - (heardAt ?? 0) > certainForMs ||
      // The server takes a first save whatever was saved meanwhile.
      ['missing', 'begun'].includes(server.state)
    )
  }

  return {
    ask,
    /** A server that only has older answers can't be waited for. */
    async askBeforeSave(): Promise<void> {
      for (let tries = 0; tries < mostCatchUps && hasToAsk(); tries++) {
        if ((await ask()) || !page.mine() || page.isSubmitting()) return
      }
    },
    whenCourseRead: () => courseRead,
  }
}
