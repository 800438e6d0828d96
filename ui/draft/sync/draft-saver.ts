/** Sends a draft to the server: only the lists that differ from what the server has. */

import { batchJsonLength } from '../../../course/draft/changes/map-history'
import { commonListPrefix } from '../../../course/draft/content/draft-lists'
import type { DraftLists } from '../../../course/draft/merge/merge-drafts'
import { type KnownDraft, stampOf } from '../../../course/draft/merge/reconcile-draft'
import type { directoryEndpoints } from '../../../server/directory'

export type DraftClient = Pick<
  ReturnType<typeof directoryEndpoints>,
  'getEditorDraft' | 'saveEditorDraft' | 'patchEditorDraft'
>

/** A page may send no more than this with its last breath. */
const mostKeepaliveBytes = 60_000

/** A server may not take a change that keeps nothing of what it has. */
const refusesPatch = [400, 404, 405, 422]

export type DraftToSave = { baseRevision: string; lists: DraftLists }

/** Whether the server has all of it already, when nothing is on its way there. */
export const isStoredAt = (known: KnownDraft, { baseRevision, lists }: DraftToSave) =>
  known.server.state !== 'submitted' &&
  (known.server.state === 'missing' || known.baseRevision === baseRevision) &&
  known.lists.length === lists.length &&
  commonListPrefix(known.lists, lists) === lists.length

/** Resolves to the server's stamp. */
export async function sendDraft(
  client: DraftClient,
  courseId: string,
  known: KnownDraft,
  { baseRevision, lists }: DraftToSave,
): Promise<string | undefined> {
  const since = stampOf(known.server)
  if (since) {
    // Also where nothing stays: a save of everything would undo what another window has saved.
    const keep = commonListPrefix(known.lists, lists)
    const patch = { baseRevision, since, keep, append: lists.slice(keep) }
    try {
      return (await client.patchEditorDraft(courseId, patch)).updatedAt
    } catch (error) {
      if (keep > 0 || !refusesPatch.includes((error as { status?: number }).status ?? 0)) {
        throw error
      }
    }
  }
  return (await client.saveEditorDraft(courseId, { baseRevision, batches: lists })).updatedAt
}

/**
 * For a page that is closing: sends what is small enough, and waits for nothing. A first save would
 * replace whatever another window has saved, so that it is left to the next page. Answers whether it has
 * sent the draft.
 */
export function sendDraftLast(
  client: DraftClient,
  courseId: string,
  { server, lists: stored }: KnownDraft,
  { baseRevision, lists }: DraftToSave,
): boolean {
  const since = stampOf(server)
  if (since === null) return false
  const keep = commonListPrefix(stored, lists)
  const append = lists.slice(keep)
  if (append.reduce((sum, list) => sum + batchJsonLength(list), 0) > mostKeepaliveBytes) {
    return false
  }
  const patch = { baseRevision, since, keep, append }
  client.patchEditorDraft(courseId, patch, { keepalive: true }).catch(() => {})
  return true
}
