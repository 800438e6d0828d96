/**
 * Keeps the server's copy of one course's draft. It remembers what the server holds, and so sends
 * only the lists that differ.
 */

import { canonicalJson } from '../../course/draft/canonical-json'
import { commonListPrefix, type DraftList } from '../../course/draft/draft-lists'
import { batchJsonLength } from '../../course/draft/map-history'
import { mergeDraftLists } from '../../course/draft/merge-drafts'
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

type StoredDraft = { baseRevision: string; batches: Lists; updatedAt: string }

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
  /** What the server had in place of the others, when that was last certain. */
  before: Lists
  /** The same of a submit that may have gone in, and the course's revision before it. */
  submitted: Lists | null
  revision: string | null
}

/** The player may have changed the draft elsewhere since. */
const certainForMs = 30_000
/** The same for a first save: the server takes it whatever was saved meanwhile. */
const replaceableForMs = 2_000

/** A page may send no more than this with its last breath. */
const mostKeepaliveBytes = 60_000
const mostUnanswered = 20

/** A server may not take a change that keeps nothing of what it has. */
const refusesPatch = [400, 404, 405, 422]

const statusOf = (error: unknown) => (error as { status?: number } | null)?.status

export function draftSaver(client: DraftClient, courseId: string) {
  /** What the server holds; null when that is uncertain. */
  let remembered: ServerDraft | null = null
  let lastCertain: ServerDraft = { baseRevision: '', lists: [], updatedAt: null }
  let unanswered: Lists[] = []
  /** What an earlier page sent. It may arrive even after this page's first saves. */
  let sentBefore: readonly string[] = []
  let heardAt = 0

  function know(draft: ServerDraft, earlier: readonly string[] = []) {
    remembered = earlier.length > 0 ? null : draft
    lastCertain = draft
    unanswered = []
    if (earlier.length > 0) sentBefore = earlier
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
    (remembered.baseRevision === baseRevision || remembered.updatedAt === null) &&
    remembered.lists.length === lists.length &&
    commonListPrefix(remembered.lists, lists) === lists.length

  async function save(baseRevision: string, lists: Lists) {
    if (hasAll(baseRevision, lists)) return
    const before = remembered
    if (before?.updatedAt) {
      // Also where nothing stays: a save of everything would undo what another window has saved.
      const since = before.updatedAt
      const keep = commonListPrefix(before.lists, lists)
      const patch = { baseRevision, since, keep, append: lists.slice(keep) }
      try {
        const updatedAt = await send(lists, () => client.patchEditorDraft(courseId, patch))
        if (updatedAt) know({ baseRevision, lists, updatedAt })
        return
      } catch (error) {
        // With 409 the draft was changed elsewhere, or a save arrived whose answer did not.
        if (statusOf(error) !== 409) remembered ??= before
        if (keep > 0 || !refusesPatch.includes(statusOf(error) ?? 0)) throw error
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
    couldReplace: () =>
      remembered === null ||
      (remembered.updatedAt === null && Date.now() - heardAt > replaceableForMs),
    doubt() {
      heardAt = 0
    },
    /** A submit empties the server's draft, or takes it away. */
    forget() {
      remembered = null
    },
    lastCertain: () => lastCertain,

    /** What the player did elsewhere; null for what this page knows of, or may have sent itself. */
    foreignLists(stored: StoredDraft | null): Lists | null {
      heardAt = Date.now()
      const batches = stored?.batches ?? []
      const sent = [...sentBefore, ...unanswered.map(markOf)]
      const updatedAt = stored?.updatedAt ?? null
      if (updatedAt === lastCertain.updatedAt) remembered ??= lastCertain
      else if (!sent.includes(markOf(batches))) return batches
      else {
        remembered = { baseRevision: stored?.baseRevision ?? '', lists: batches, updatedAt }
        lastCertain = remembered
      }
      return null
    },

    /** Null when the server has everything for certain. */
    unsent(
      baseRevision: string,
      lists: Lists,
      { submitted, revision }: { submitted: Lists | null; revision: string | null },
    ): UnsentDraft | null {
      // A submit that goes in empties the server's draft, whatever was saved there since.
      if (!submitted && hasAll(baseRevision, lists)) return null
      const possible = [lastCertain.lists, ...unanswered, ...(submitted ? [submitted] : [])]
      const keep = Math.min(...possible.map(other => commonListPrefix(other, lists)))
      return {
        since: lastCertain.updatedAt,
        sent: [...sentBefore, ...[...unanswered, lists].map(markOf)].slice(-mostUnanswered),
        baseRevision,
        keep,
        append: lists.slice(keep),
        before: lastCertain.lists.slice(keep),
        submitted: submitted?.slice(keep) ?? null,
        revision,
      }
    },

    /** For a page that is closing: sends what is small enough, and waits for nothing. */
    sendLast(baseRevision: string, lists: Lists) {
      // What another window has saved may be there, and nobody can ask any more.
      if (!remembered) return
      const since = remembered.updatedAt
      const keep = since ? commonListPrefix(remembered.lists, lists) : 0
      const append = lists.slice(keep)
      if (charactersIn(append) > mostKeepaliveBytes) return
      const options = { keepalive: true }
      const sent = send(lists, () =>
        since
          ? client.patchEditorDraft(courseId, { baseRevision, since, keep, append }, options)
          : client.saveEditorDraft(courseId, { baseRevision, batches: lists }, options),
      )
      sent.catch(() => {})
    },
  }
}

const charactersIn = (lists: Lists) => lists.reduce((sum, list) => sum + batchJsonLength(list), 0)

const sums = new WeakMap<DraftList, number>()

/** The same for the same changes: a server gives the members of a record in an order of its own. */
function sumOf(list: DraftList): number {
  let sum = sums.get(list)
  if (sum === undefined) {
    sum = 0
    for (const character of JSON.stringify(list)) sum += character.charCodeAt(0) ** 2
    sums.set(list, sum)
  }
  return sum
}

/** Tells a draft from other drafts of the same course without holding it. */
function markOf(lists: Lists): string {
  const sum = lists.reduce((total, list, index) => total + sumOf(list) * (index + 1), 0)
  return `${lists.length} ${sum} ${canonicalJson(lists.at(-1)?.at(-1) ?? null)}`
}

/** The revision that edits start from which were made on the player's own submit. */
export const baseAfterOwn = (base: string, revision: string) =>
  Number(revision) === Number(base) + 1 ? revision : base

/** The player's draft, with what the closed page could not save. */
export function withUnsent(
  stored: StoredDraft | null,
  revision: string,
  left: UnsentDraft,
): { lists: Lists; baseRevision: string } {
  const { since, sent, keep, append, before = [], submitted } = left
  const batches = stored?.batches ?? []
  // Only a submit of this player takes a draft away and makes a version.
  if (!stored && since !== null && revision !== left.revision) {
    const lists = mergeDraftLists(submitted ?? before, append, [])
    return { lists, baseRevision: baseAfterOwn(left.baseRevision, revision) }
  }
  const isOwn = (stored?.updatedAt ?? null) === since || sent.includes(markOf(batches))
  const lists =
    isOwn && keep <= batches.length
      ? [...batches.slice(0, keep), ...append]
      : mergeDraftLists(before, append, batches)
  return { lists, baseRevision: left.baseRevision }
}
