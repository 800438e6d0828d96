/**
 * Keeps the server's copy of one course's draft. It remembers what the server holds, and so sends
 * only the lists that differ.
 */

import { canonicalJson } from '../../course/draft/canonical-json'
import { commonListPrefix, type DraftList } from '../../course/draft/draft-lists'
import { batchJsonLength } from '../../course/draft/map-history'
import type { directoryEndpoints } from '../../server/directory'

type Lists = readonly DraftList[]

export type DraftClient = Pick<
  ReturnType<typeof directoryEndpoints>,
  'getEditorDraft' | 'saveEditorDraft' | 'patchEditorDraft'
>

export type ServerDraft = {
  baseRevision: string
  lists: Lists
  /** The server's stamp; null while it has no draft. */
  updatedAt: string | null
}

/** What a page leaves behind when it ends before the server has its edits. */
export type UnsentDraft = {
  /** The last stamp that the page knew. */
  since: string | null
  /** Marks of what the page sent without an answer: the server may have taken any of it. */
  sent: string[]
  baseRevision: string
  /** These lists of the server's draft stay; the others follow them. */
  keep: number
  append: Lists
}

/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000
/** The same for a save that replaces all there is: the server takes it whatever was changed. */
const replaceableForMs = 2_000

/** A page may send no more than this with its last breath. */
const mostKeepaliveBytes = 60_000
const mostUnanswered = 20

const statusOf = (error: unknown) => (error as { status?: number } | null)?.status

export function draftSaver(client: DraftClient, courseId: string) {
  /** What the server holds; null when that is uncertain. */
  let remembered: ServerDraft | null = null
  let lastCertain: ServerDraft = { baseRevision: '', lists: [], updatedAt: null }
  let unanswered: Lists[] = []
  /** What an earlier page sent. It may arrive even now, so that the first save sends everything. */
  let sentBefore: readonly string[] = []
  let heardAt = 0

  function know(draft: ServerDraft, earlier: readonly string[] = []) {
    remembered = earlier.length > 0 ? null : draft
    lastCertain = draft
    unanswered = []
    sentBefore = earlier
    heardAt = Date.now()
  }

  /** Null when the answer does not say what the server has now. */
  async function send(lists: Lists, request: () => Promise<{ updatedAt?: string }>) {
    remembered = null
    unanswered = [...unanswered.slice(1 - mostUnanswered), lists]
    try {
      return (await request()).updatedAt ?? null
    } catch (error) {
      const status = statusOf(error)
      // Refused, so that it did not arrive.
      if (status !== undefined && status < 500) {
        unanswered = unanswered.filter(other => other !== lists)
      }
      throw error
    }
  }

  const hasAll = (baseRevision: string, lists: Lists) =>
    remembered !== null &&
    unanswered.length === 0 &&
    remembered.baseRevision === baseRevision &&
    remembered.lists.length === lists.length &&
    commonListPrefix(remembered.lists, lists) === lists.length

  /** How many lists of the server's draft stay; with none, a save replaces it. */
  const keptOf = (lists: Lists) =>
    remembered?.updatedAt ? commonListPrefix(remembered.lists, lists) : 0

  async function save(baseRevision: string, lists: Lists) {
    if (hasAll(baseRevision, lists)) return
    const before = remembered
    const keep = keptOf(lists)
    if (before?.updatedAt && keep > 0) {
      const since = before.updatedAt
      const patch = { baseRevision, since, keep, append: lists.slice(keep) }
      try {
        const updatedAt = await send(lists, () => client.patchEditorDraft(courseId, patch))
        if (updatedAt) know({ baseRevision, lists, updatedAt })
        return
      } catch (error) {
        // With 409 the draft was changed elsewhere, or a save arrived whose answer did not.
        if (statusOf(error) !== 409) remembered ??= before
        throw error
      }
    }
    const updatedAt = await send(lists, () =>
      client.saveEditorDraft(courseId, { baseRevision, batches: lists }),
    )
    if (updatedAt) know({ baseRevision, lists, updatedAt })
  }

  return {
    know,
    save,

    /** Whether the server's draft may have been changed by another window or machine. */
    isDoubtful: () => Date.now() - heardAt > certainForMs,
    /** Whether a save could undo what was changed there. */
    couldReplace: (lists: Lists) => keptOf(lists) === 0 && Date.now() - heardAt > replaceableForMs,
    doubt() {
      heardAt = 0
    },
    lastCertain: () => lastCertain,

    /** What the player did elsewhere; null for what this page knows of, or may have sent itself. */
    foreignLists(stored: { batches: Lists; updatedAt: string } | null): Lists | null {
      heardAt = Date.now()
      const batches = stored?.batches ?? []
      const sent = [...sentBefore, ...unanswered.map(markOf)]
      const isOwn =
        (stored?.updatedAt ?? null) === lastCertain.updatedAt || sent.includes(markOf(batches))
      return isOwn ? null : batches
    },

    /** Null when the server has everything for certain. */
    unsent(baseRevision: string, lists: Lists): UnsentDraft | null {
      if (hasAll(baseRevision, lists)) return null
      const possible = [lastCertain.lists, ...unanswered]
      const keep = Math.min(...possible.map(other => commonListPrefix(other, lists)))
      return {
        since: lastCertain.updatedAt,
        sent: [...sentBefore, ...[...unanswered, lists].map(markOf)].slice(-mostUnanswered),
        baseRevision,
        keep,
        append: lists.slice(keep),
      }
    },

    /** For a page that is closing: sends what is small enough, and waits for nothing. */
    sendLast(baseRevision: string, lists: Lists) {
      const since = remembered?.updatedAt
      const keep = remembered && since ? commonListPrefix(remembered.lists, lists) : 0
      const append = lists.slice(keep)
      if (charactersIn(append) > mostKeepaliveBytes) return
      const options = { keepalive: true }
      const sent = send(lists, () =>
        since && keep > 0
          ? client.patchEditorDraft(courseId, { baseRevision, since, keep, append }, options)
          : client.saveEditorDraft(courseId, { baseRevision, batches: lists }, options),
      )
      sent.catch(() => {})
    },
  }
}

const charactersIn = (lists: Lists) => lists.reduce((sum, list) => sum + batchJsonLength(list), 0)

/** Tells a draft from other drafts of the same course without holding it. */
const markOf = (lists: Lists) =>
  `${lists.length} ${charactersIn(lists)} ${canonicalJson(lists.at(-1)?.at(-1) ?? null)}`

/** The player's draft, when the server's is one that the closed page knew or sent. */
export function withUnsent(
  stored: { batches: Lists; updatedAt: string } | null,
  { since, sent, keep, append }: UnsentDraft,
): Lists | null {
  const batches = stored?.batches ?? []
  const isOwn = (stored?.updatedAt ?? null) === since || sent.includes(markOf(batches))
  return isOwn && keep <= batches.length ? [...batches.slice(0, keep), ...append] : null
}
