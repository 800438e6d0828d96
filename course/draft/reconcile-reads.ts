/** What became of a draft since a window last heard of it, when it may have missed something in between. */
import type { EditsSince, SubmittedEdits } from './edits-since-submit'
import {
  type KnownDraft,
  type Mine,
  type ReadDraft,
  type Reconciled,
  reconcileDraft,
  type SentSubmit,
  submitArrived,
} from './reconcile-draft'

/** A submit that another window of this player has sent, or has had an answer to. */
export type SubmitElsewhere = {
  submit: SentSubmit
  /** The revision that it made; null while nobody knows whether it did. */
  arrivedAt: string | null
}

type CaughtUp<S extends SentSubmit> = Omit<Reconciled<S>, 'published'> & {
  published: readonly SubmittedEdits[]
}

/** Whether the server may have said nothing since. */
function isSentAfter({ revision, stored }: SentSubmit, known: KnownDraft<SentSubmit>): boolean {
  if (revision !== known.revision) return Number(revision) > Number(known.revision)
  return stored !== null && Date.parse(stored.updatedAt) >= Date.parse(known.updatedAt ?? '1970')
}

const asItWasSent = ({ stored, draft, revision }: SentSubmit): ReadDraft => ({
  draft: stored && { ...stored, batches: draft },
  revision,
})

/**
 * What one read after another means. A later one may no longer show what became of a request, which the
 * submits that were sent elsewhere meanwhile can tell.
 */
export function reconcileReads<S extends SentSubmit>(
  left: { known: KnownDraft<S>; mine: Mine },
  reads: readonly ReadDraft[],
  elsewhere: readonly SubmitElsewhere[],
  now: number,
): CaughtUp<S> {
  const published: SubmittedEdits[] = []
  const stuck: EditsSince['stuck'][number][] = []
  let known: KnownDraft<SentSubmit> = left.known
  let { mine } = left
  /** The page's own one, while nobody knows what became of it. */
  let { submit: pending } = left.known
  const own = pending?.id
  const take = (result: Omit<Reconciled<SentSubmit>, 'published'>) => {
    ;({ known, mine } = result)
    stuck.push(...result.stuck)
    if (!known.submit || known.submit.id === own) pending = known.submit as S | null
  }
  const look = (read: ReadDraft) => {
    const result = reconcileDraft(known, mine, read, now)
    take(result)
    if (result.published) published.push(result.published)
  }
  for (const read of reads) {
    for (const { submit, arrivedAt } of elsewhere) {
      if (Number(submit.revision) >= Number(read.revision)) continue
      if (submit.id === own) {
        known = { ...known, submit: pending }
        continue
      }
      const isLater = isSentAfter(submit, known)
      if (isLater) look(asItWasSent(submit))
      if (Number(arrivedAt) > Number(known.revision)) {
        published.push(submit)
        take(submitArrived(known, submit, mine, arrivedAt!))
      } else if (isLater) {
        // Where either may have gone in, it was the later one, which was sent with the other's edits.
        known = { ...known, submit }
      }
    }
    look(read)
  }
  return { known: { ...known, submit: pending }, mine, published, stuck }
}
