/**
 * Remembers what the player submits, and notes it for their other windows: once a new draft was begun, the server no
 * longer shows them what went in.
 */

import { sameLists } from '../../../course/draft/exchange/merge-drafts'
import {
  type SentSubmit,
  stampOf,
  submitArrived,
} from '../../../course/draft/exchange/reconcile-draft'
import { failureText } from '../../frame/failure-text'
import type { Publish } from '../draft-state'
import type { DraftMemory } from './draft-memory'
import type { SyncedDraft } from './synced-draft'

type NewPublish = Pick<
  Publish,
  'id' | 'text' | 'changeset' | 'lists' | 'mapOpposites' | 'gameEdits'
>

export function createSentSubmits({ courseId, journal, page }: SyncedDraft, memory: DraftMemory) {
  /** The latest, as other windows know it. */
  let noted: SentSubmit | null = null

  /** Before it leaves, and again with its answer. */
  function note(submit: SentSubmit, arrivedAt: string | null) {
    noted = submit
    return journal
      .noteSubmit({ submit, arrivedAt, ...(arrivedAt && { endedAt: Date.now() }) })
      .catch(error => {
        const why = failureText(error, String(error))
        console.warn(`[draft] a submit of course ${courseId} is not noted: ${why}`)
      })
  }

  return {
    /** Of unknown outcome, until it is settled. */
    pendingSubmit: () => memory.known().submit,

    /** Resolves once it may leave, for the first time or again. */
    async submitting(submit: NewPublish | Publish): Promise<Publish> {
      const known = memory.known()
      const draft = page.mine()?.lists ?? []
      const { baseRevision } = known
      const updatedAt = stampOf(known.server)
      const stored = updatedAt && sameLists(known.lists, draft) ? { baseRevision, updatedAt } : null
      const hadDraft = stored !== null && draft.length > 0
      const revision = known.revision ?? '0'
      const now = { draft, hadDraft, stored, revision, at: Date.now(), isOut: false }
      // For this window, what counts of a submit that is sent again is the draft at the first try. The others are
      // told how the server's draft is now.
      const sent = { ...now, ...submit, at: now.at, isOut: false }
      await Promise.all([
        memory.learnAndKeep({ ...known, submit: sent }),
        note({ ...sent, ...now }, null),
      ])
      return sent
    },

    /**
     * The submit is part of the course. The answer to a `repeated` one is as old as the first try, and says nothing
     * of the server as it is now.
     */
    submitted(submit: Publish, revision: string, how: 'new' | 'repeated') {
      const known = memory.known()
      const mine = page.mine()
      // Found out already by reading the draft.
      if (!mine || known.submit?.id !== submit.id) return
      const result = submitArrived(known, submit, mine, revision)
      // A draft that was read with the new version, or a later one, was begun after the submit had taken the old one.
      const isReadSince = Number(known.revision) >= Number(revision)
      const heardAt = how === 'new' ? Date.now() : null
      memory.learn({ ...(isReadSince ? { ...known, submit: null } : result.known), heardAt })
      page.applyNews({ ...result, published: [submit] })
      void memory.keep()
      void note(noted?.id === submit.id ? noted : submit, revision)
    },

    /** It did not go in, or no longer matters. */
    forgetSubmit: () => memory.learnAndKeep({ ...memory.known(), submit: null }),
  }
}
