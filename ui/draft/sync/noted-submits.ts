/**
 * The latest submits of each draft, in this browser's database, for the windows that did not send them.
 * `course/draft/merge/reconcile-reads.ts` tells what they need them for.
 */
import type { SentSubmit } from '../../../course/draft/merge/reconcile-draft'
import type { SubmitElsewhere } from '../../../course/draft/merge/reconcile-reads'
import { databaseOpener, ended, resultOf } from '../../frame/page-database'

const submits = 'submits'
const openDatabase = databaseOpener('teskgolf-draft-submits', [submits])

/** A window that has missed more than that guesses. Each note holds a whole draft. */
const mostNoted = 10
const longestMs = 30 * 24 * 3_600_000

const keysOf = (draft: string) => IDBKeyRange.bound([draft], [draft, []])

export async function noteSubmit(draft: string, { submit, ...outcome }: SubmitElsewhere) {
  const transaction = (await openDatabase()).transaction(submits, 'readwrite')
  const store = transaction.objectStore(submits)
  // What only the sender needs would double its size.
  const {
    id,
    revision,
    at,
    lists,
    draft: whole,
    mapOpposites,
    hadDraft,
    stored,
    neverArrived,
  } = submit
  const noted = {
    id,
    revision,
    at,
    lists,
    draft: whole,
    mapOpposites,
    hadDraft,
    stored,
    neverArrived,
  }
  const keys = (await resultOf(store.getAllKeys())) as [draft: string, at: number, id: string][]
  const isOver = (key: (typeof keys)[number]) => key[2] === id || Date.now() - key[1] > longestMs
  const others = keys.filter(key => key[0] === draft && !isOver(key))
  for (const key of [...keys.filter(isOver), ...others.slice(0, 1 - mostNoted)]) store.delete(key)
  store.put({ submit: noted satisfies SentSubmit, ...outcome }, [draft, at, id])
  await ended(transaction)
}

export async function readSubmits(draft: string): Promise<SubmitElsewhere[]> {
  const store = (await openDatabase()).transaction(submits).objectStore(submits)
  return resultOf<SubmitElsewhere[]>(store.getAll(keysOf(draft)))
}
