/**
 * Works out what became of a draft since this window last read it. In another window, the player may have
 * submitted it and begun a new one, and the server shows only that. But the windows of a browser note their
 * submits for each other. This goes through the notes in turn, as if the server had been asked whenever one was
 * sent.
 */

import { arrivesWithinMs } from '../../arrives-within'
import type { DraftList } from '../content/draft-lists'
import type { EditsSince, SubmittedEdits } from './edits-since-submit'
import type { DraftLists } from './merge-drafts'
import {
  applyArrivedSubmit,
  type KnownDraft,
  leftOut,
  type Mine,
  type ReadDraft,
  type Reconciled,
  reconcileDraft,
  type SentSubmit,
  stampOf,
} from './reconcile-draft'

/** A submit that another window of this player has sent, or has had an answer to. */
export type SubmitElsewhere = {
  submit: SentSubmit
  /** The revision that it made; null while nobody knows whether it did. */
  madeRevision: string | null
  /** When that was known. */
  endedAt?: number
}

/** Whether something that was read after this moment may still lack what one of them changed. */
export const mayLackAny = (submits: readonly SubmitElsewhere[], moment: number): boolean =>
  submits.some(({ submit, endedAt }) => (endedAt ?? submit.at + arrivesWithinMs) >= moment)

/** Whether the course may have one that a look at the draft didn't show, which was asked for then and saw this revision. */
export const mayHaveMissedAny = (
  submits: readonly SubmitElsewhere[],
  revision: string,
  askedAt: number,
): boolean =>
  submits.some(({ submit, madeRevision }) =>
    madeRevision === null
      ? Number(submit.revision) >= Number(revision) && askedAt - submit.at < arrivesWithinMs
      : Number(madeRevision) > Number(revision),
  )

type CaughtUp<S extends SentSubmit> = Omit<Reconciled<S>, 'published'> & {
  published: readonly SubmittedEdits[]
}

/** Whether it tells of the server's draft as it was later than what this window knows. */
function isSentAfter({ revision, stored }: SentSubmit, known: KnownDraft<SentSubmit>): boolean {
  if (revision !== known.revision) return Number(revision) > Number(known.revision)
  const stamp = stampOf(known.server) ?? '1970'
  return stored !== null && Date.parse(stored.updatedAt) >= Date.parse(stamp)
}

const asItWasSent = ({ stored, draft, revision }: SentSubmit): ReadDraft => ({
  draft: stored && { ...stored, batches: draft },
  revision,
})

/**
 * `reads` are the server's answers since, and `elsewhere` the submits noted by now, the oldest first. `mine` is in the
 * words of its page, as `reworded` puts everything else.
 */
export function reconcileReads<S extends SentSubmit>(
  kept: { known: KnownDraft<S>; mine: Mine },
  reads: readonly ReadDraft[],
  elsewhere: readonly SubmitElsewhere[],
  now: number,
  reworded = (lists: DraftLists) => lists,
): CaughtUp<S> {
  const published: SubmittedEdits[] = []
  const submittedDespiteUndo: EditsSince['submittedDespiteUndo'][number][] = []
  /** What the server has is told by identity, and the words are for comparing alone. */
  const originals = new Map<DraftList, DraftList>()
  const inWords = (lists: DraftLists) => {
    const said = reworded(lists)
    for (const [index, list] of said.entries()) originals.set(list, lists[index]!)
    return said
  }
  const asItWas = <Had extends { lists: DraftLists }>(had: Had): Had => ({
    ...had,
    lists: had.lists.map(list => originals.get(list) ?? list),
  })
  const submitInWords = (submit: SentSubmit): SentSubmit => ({
    ...submit,
    lists: inWords(submit.lists),
    draft: inWords(submit.draft),
  })
  let known: KnownDraft<SentSubmit> = {
    ...kept.known,
    lists: inWords(kept.known.lists),
    saves: kept.known.saves.map(save => ({ ...save, lists: inWords(save.lists) })),
    submit: kept.known.submit && submitInWords(kept.known.submit),
  }
  let { mine } = kept
  /**
   * This window's own submit, while nobody knows what became of it. `known` may hold another window's in its
   * place, until the next read tells whether that went in.
   */
  let { submit: pending } = kept.known
  const own = pending?.id
  const apply = (result: Omit<Reconciled<SentSubmit>, 'published'>) => {
    ;({ known, mine } = result)
    submittedDespiteUndo.push(...result.submittedDespiteUndo)
    if (!known.submit || known.submit.id === own) pending = known.submit as S | null
  }
  const look = (read: ReadDraft) => {
    const result = reconcileDraft(known, mine, read, now)
    apply(result)
    if (result.published) published.push(result.published)
  }
  const submits = elsewhere.map(one => ({ ...one, submit: submitInWords(one.submit) }))
  for (const { draft, revision } of reads) {
    const read = { revision, draft: draft && { ...draft, batches: inWords(draft.batches) } }
    for (const { submit, madeRevision } of submits) {
      const isAfterRead =
        Number(submit.revision) >= Number(read.revision) ||
        Number(madeRevision) > Number(read.revision)
      if (isAfterRead) continue
      if (submit.id === own) {
        // From here on, it may have gone in.
        known = { ...known, submit: pending }
        continue
      }
      const isLater = isSentAfter(submit, known)
      // The other window had asked the server just before.
      if (isLater) look(asItWasSent(submit))
      if (Number(madeRevision) > Number(known.revision)) {
        published.push(submit)
        apply(applyArrivedSubmit(known, submit, mine, madeRevision!))
        // Whoever sent it still has the rest, and puts it back.
        known = { ...known, lists: leftOut(submit) }
      } else if (isLater) {
        // Where either may have gone in, it was the later one, which was sent with the other's edits.
        known = { ...known, submit }
      }
    }
    look(read)
  }
  const saves = known.saves.map(asItWas)
  return {
    known: { ...asItWas(known), saves, submit: pending },
    mine,
    published,
    submittedDespiteUndo,
  }
}
