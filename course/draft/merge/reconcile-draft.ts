/**
 * Works out from a freshly read draft what became of the requests sent for it. An answer may be lost although
 * its request was carried out, so each is remembered until its outcome is known.
 */

import { arrivesWithinMs } from '../../arrives-within'
import { type EditsSince, editsSinceSubmit, type SubmittedEdits } from './edits-since-submit'
import {
  type DraftLists,
  haveThingsInCommon,
  holdsAll,
  marksOf,
  mergeDraftLists,
  sameLists,
} from './merge-drafts'

export type StoredDraft = { baseRevision: string; batches: DraftLists; updatedAt: string }

/** What the server answers when it is asked for the draft. */
export type ReadDraft = { draft: StoredDraft | null; revision: string }

export type SentSubmit = SubmittedEdits & {
  id: string
  /** The course's revision as it was sent. */
  revision: string
  /** Whether the server had all of the draft then, which a submit takes away. */
  hadDraft: boolean
  /** Of the server's draft at that moment. */
  stored: Omit<StoredDraft, 'batches'> | null
  /** When it was last sent. */
  at: number
  /** It did not arrive in time, and never will. */
  neverArrived: boolean
}

export type SentSave = {
  lists: DraftLists
  at: number
  /** The stamp of the draft that it changes; one without replaces whatever there is. */
  since: string | null
}

/** What the server has, as far as this page knows. */
export type ServerDraft =
  | { state: 'missing' }
  /** A submit takes the draft away, which had the stamp `was`. An empty one is to be saved in its place. */
  | { state: 'submitted'; was?: string | null }
  /** Thrown away by the player, it is there until the next save. Whatever of it has gone in stays on the course. */
  | { state: 'stored' | 'thrownAway'; updatedAt: string }
  /** By this page, which has yet to look whether another machine has begun one, too. */
  | { state: 'begun'; updatedAt: string; at: number }

export const stampOf = (server: ServerDraft): string | null =>
  'updatedAt' in server ? server.updatedAt : null

export type KnownDraft<Submit extends SentSubmit = SentSubmit> = {
  /** What the server had when that was last certain. */
  baseRevision: string
  lists: DraftLists
  server: ServerDraft
  /** The course's revision then. */
  revision: string | null
  /** Saves whose outcome nobody knows. */
  saves: readonly SentSave[]
  /** A submit whose outcome nobody knows. */
  submit: Submit | null
  /** When the server was last asked for the draft. */
  askedAt: number
  /** When it last said what it has; null when something was sent since without an answer. */
  heardAt: number | null
}

export const nothingKnown: KnownDraft<never> = {
  baseRevision: '0',
  lists: [],
  server: { state: 'missing' },
  revision: null,
  saves: [],
  submit: null,
  askedAt: 0,
  heardAt: null,
}

const mostSaves = 20
/** In less time, nobody throws a draft away on another machine and begins a new one. */
const begunTogetherMs = 10_000

export const withSaveSent = <S extends SentSubmit>(
  known: KnownDraft<S>,
  lists: DraftLists,
  at: number,
): KnownDraft<S> => ({
  ...known,
  saves: [...known.saves.slice(1 - mostSaves), { lists, at, since: stampOf(known.server) }],
  heardAt: null,
})

/** The server has not taken it. */
export const withSaveRefused = <S extends SentSubmit>(
  known: KnownDraft<S>,
  lists: DraftLists,
): KnownDraft<S> => ({ ...known, saves: known.saves.filter(save => save.lists !== lists) })

/** One from just before may still arrive, and is then not somebody else's. */
const stillUnderWay = (saves: readonly SentSave[], updatedAt: string | null, now: number) =>
  saves.filter(
    ({ at, since }) => now - at < arrivesWithinMs && (since === null || since === updatedAt),
  )

export const withSaveAnswered = <S extends SentSubmit>(
  known: KnownDraft<S>,
  { updatedAt, ...saved }: Mine & { updatedAt: string },
  now: number,
): KnownDraft<S> => {
  const isFirst = stampOf(known.server) === null && saved.lists.length > 0
  return {
    ...known,
    ...saved,
    server: isFirst ? { state: 'begun', updatedAt, at: now } : { state: 'stored', updatedAt },
    saves: stillUnderWay(known.saves, updatedAt, now).filter(({ lists }) => lists !== saved.lists),
    heardAt: now,
  }
}

/** By the player. */
export function thrownAway<S extends SentSubmit>(known: KnownDraft<S>): KnownDraft<S> {
  const updatedAt = stampOf(known.server)
  const server = updatedAt === null ? known.server : ({ state: 'thrownAway', updatedAt } as const)
  return { ...known, server, submit: null }
}

export type Mine = { lists: DraftLists; baseRevision: string }

/** The revision that edits start from which were made on the player's own submit. */
export const baseAfterOwn = (base: string, revision: string) =>
  Number(revision) === Number(base) + 1 ? revision : base

/** A submit went in: the server has emptied its draft, and only what was done since is left. */
export function applyArrivedSubmit<S extends SentSubmit>(
  known: KnownDraft<S>,
  submit: SubmittedEdits,
  mine: Mine,
  revision: string,
): { known: KnownDraft<S>; mine: Mine; submittedDespiteUndo: EditsSince['submittedDespiteUndo'] } {
  const isThrownAway = known.server.state === 'thrownAway'
  const sent = isThrownAway ? { ...submit, draft: [] } : submit
  const { lists, submittedDespiteUndo } = editsSinceSubmit(sent, mine.lists)
  return {
    known: {
      ...known,
      lists: [],
      server: { state: 'submitted', was: stampOf(known.server) },
      revision,
      submit: null,
    },
    mine: { lists, baseRevision: baseAfterOwn(mine.baseRevision, revision) },
    submittedDespiteUndo,
  }
}

/** What the draft had beside the part that was submitted. The window that sent it saves the rest again. */
export const leftOut = (submit: SubmittedEdits): DraftLists =>
  editsSinceSubmit(submit, submit.draft).lists

/** Whether the server's draft has any of these. */
function isPartlyIn(lists: DraftLists, stored: DraftLists): boolean {
  // Usually so, and marks of a long draft take their time.
  if (lists.length === 0) return false
  const marks = new Set(marksOf(stored).flat())
  return marksOf(lists).some(list => list.some(mark => marks.has(mark)))
}

export type Reconciled<S extends SentSubmit> = {
  known: KnownDraft<S>
  /** The very same lists where nothing is to change. */
  mine: Mine
  /** Edits that are part of the course now, of this page or of another. */
  published: SubmittedEdits | null
  submittedDespiteUndo: EditsSince['submittedDespiteUndo']
}

/** `mine` is the draft as the player sees it, or as they left it. */
export function reconcileDraft<S extends SentSubmit>(
  before: KnownDraft<S>,
  mine: Mine,
  { draft, revision }: ReadDraft,
  now: number,
): Reconciled<S> {
  const known = withoutLateSubmit(before, revision, now)
  const published = publishedSince(known, { draft, revision })
  const after = published
    ? applyArrivedSubmit(known, published, mine, revision)
    : { known, mine, submittedDespiteUndo: [] }
  const batches = draft?.batches ?? []
  const updatedAt = draft?.updatedAt ?? null
  const isSameDraft = updatedAt === stampOf(known.server)
  const isThrownAway = isSameDraft && after.known.server.state === 'thrownAway'
  const next: KnownDraft<S> = {
    ...after.known,
    saves: stillUnderWay(known.saves, updatedAt, now),
    revision,
    baseRevision: draft?.baseRevision ?? revision,
    server:
      updatedAt === null
        ? { state: 'missing' }
        : { state: isThrownAway ? 'thrownAway' : 'stored', updatedAt },
    heardAt: now,
  }
  const answer = (lists: DraftLists, merged = after.mine) => ({
    known: { ...next, lists },
    mine: merged,
    published,
    submittedDespiteUndo: after.submittedDespiteUndo,
  })
  if (!published && isSameDraft) return answer(known.lists)
  // One that went away without a new version was not submitted: this page's is all there is.
  if (!draft) return answer([])
  if (!published) {
    const own = [mine.lists, ...known.saves.map(({ lists }) => lists)]
    const sent = own.find(lists => sameLists(lists, batches))
    if (sent) {
      // From now on, another window may bring the draft back to the same state.
      next.saves = next.saves.filter(({ lists }) => !sameLists(lists, sent))
      return answer(sent)
    }
    // Another window has gone on from it, and may take that back again.
    const arrived = known.saves.findLast(
      ({ lists }) => holdsAll(batches, lists) && !holdsAll(known.lists, lists),
    )
    next.saves = next.saves.filter(save => save !== arrived)
  }
  // What the server has now was begun after a submit, or put back then.
  const rest = published ? leftOut(published) : []
  const isBack = isPartlyIn(rest, batches)
  const earlier = published
    ? [rest]
    : known.saves.filter(save => save.since === stampOf(known.server)).map(({ lists }) => lists)
  // Of two drafts that are begun at the same moment, the server keeps the later one.
  const isReplaced =
    known.server.state === 'begun' &&
    now - known.server.at < begunTogetherMs &&
    !haveThingsInCommon(known.lists, batches)
  const merged = mergeDraftLists(
    isReplaced ? [] : isBack ? rest : after.known.lists,
    after.mine.lists,
    batches,
    earlier,
  )
  const isSame = sameLists(merged, after.mine.lists)
  const isTheirs = !isSame && sameLists(merged, batches)
  const lists = isSame ? after.mine.lists : isTheirs ? batches : merged
  // Edits that were all made elsewhere start from where they were made.
  const baseRevision = isTheirs ? draft.baseRevision : after.mine.baseRevision
  return answer(isSame && sameLists(lists, batches) ? lists : batches, { lists, baseRevision })
}

/** While the course stays at its revision, a submit that was sent long ago has not gone in. */
function withoutLateSubmit<S extends SentSubmit>(
  known: KnownDraft<S>,
  revision: string,
  now: number,
): KnownDraft<S> {
  const { submit } = known
  const neverArrived = submit?.revision === revision && now - submit.at > arrivesWithinMs
  return neverArrived ? { ...known, submit: { ...submit, neverArrived } } : known
}

/** Only a submit of this player takes a draft away and makes a version. A new one may have been begun. */
function publishedSince<S extends SentSubmit>(
  known: KnownDraft<S>,
  { draft, revision }: ReadDraft,
): SubmittedEdits | null {
  const { submit, lists } = known
  const updatedAt = stampOf(known.server)
  if (!submit || submit.neverArrived) {
    const isGone = updatedAt !== null && revision !== known.revision && !isStillThere(draft, lists)
    // What was taken back here meanwhile may have been meant to go in there.
    return isGone && lists.length > 0 ? { lists, draft: lists, mapOpposites: [] } : null
  }
  if (!submit.hadDraft || revision === submit.revision) return null
  if (!draft) return submit
  // Somebody else gave the course its new version, or another window has begun a new draft.
  const isOwn =
    draft.updatedAt === updatedAt ||
    known.saves.some(({ lists }) => sameLists(lists, draft.batches))
  return isOwn || isStillThere(draft, submit.draft) ? null : submit
}

/** A new draft may hold an edit that was made again, and one that goes on may have lost a few. */
function isStillThere(draft: StoredDraft | null, lists: DraftLists): boolean {
  const stored = new Set(marksOf(draft?.batches ?? []).flat())
  const marks = marksOf(lists).flat()
  const kept = marks.filter(mark => stored.has(mark)).length
  return kept > 0 && 2 * kept >= marks.length
}
