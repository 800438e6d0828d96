/** The latest submits of each draft, in this browser's database, for the windows that did not send them. */
import type { SentSubmit } from '../../course/draft/reconcile-draft'
import type { SubmitElsewhere } from '../../course/draft/reconcile-reads'
import { databaseOpener, ended, resultOf } from '../frame/page-database'

const submits = 'submits'
const openDatabase = databaseOpener('teskgolf-draft-submits', [submits])

/** A window that has missed more of them than that guesses. */
const mostNoted = 10

const keysOf = (draft: string) => IDBKeyRange.bound([draft], [draft, []])

export async function noteSubmit(draft: string, { submit, arrivedAt }: SubmitElsewhere) {
  const transaction = (await openDatabase()).transaction(submits, 'readwrite')
  const store = transaction.objectStore(submits)
  // What only the sender needs would double its size.
  const { id, revision, at, lists, draft: whole, mapOpposites, hadDraft, stored, isOut } = submit
  const noted = { id, revision, at, lists, draft: whole, mapOpposites, hadDraft, stored, isOut }
  const keys = await resultOf(store.getAllKeys(keysOf(draft)))
  const isSame = (key: IDBValidKey) => (key as unknown[]).at(-1) === id
  const others = keys.filter(key => !isSame(key))
  for (const key of [...keys.filter(isSame), ...others.slice(0, 1 - mostNoted)]) store.delete(key)
  store.put({ submit: noted satisfies SentSubmit, arrivedAt }, [draft, at, id])
  await ended(transaction)
}

export async function readSubmits(draft: string): Promise<SubmitElsewhere[]> {
  const store = (await openDatabase()).transaction(submits).objectStore(submits)
  return resultOf<SubmitElsewhere[]>(store.getAll(keysOf(draft)))
}
