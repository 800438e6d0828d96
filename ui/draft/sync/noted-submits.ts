/**
 * The latest submits of each draft, in this browser's database, for the windows that did not send them.
 * `course/draft/merge/reconcile-reads.ts` tells what they need them for.
 */
import type { SubmitElsewhere } from '../../../course/draft/merge/reconcile-reads'
import { databaseOpener, ended, resultOf } from '../../frame/page-database'

const submits = 'submits'
const openDatabase = databaseOpener('teskgolf-draft-submits', [submits])

/** A window that has missed more than that guesses. Each note holds a whole draft. */
const mostNoted = 10
const longestMs = 30 * 24 * 3_600_000

const keysOf = (draftKey: string) => IDBKeyRange.bound([draftKey], [draftKey, []])

/** The revision that a submit made has had this name since the first notes. */
type Note = Omit<SubmitElsewhere, 'madeRevision'> & { arrivedAt: string | null }

export async function noteSubmit(draftKey: string, elsewhere: SubmitElsewhere) {
  const { submit, madeRevision: arrivedAt, ...outcome } = elsewhere
  const transaction = (await openDatabase()).transaction(submits, 'readwrite')
  const store = transaction.objectStore(submits)
  // What only the sender needs would double its size.
  const { id, revision, at, lists, draft, mapOpposites, hadDraft, stored, neverArrived } = submit
  const noted = { id, revision, at, lists, draft, mapOpposites, hadDraft, stored, neverArrived }
  const keys = (await resultOf(store.getAllKeys())) as [draft: string, at: number, id: string][]
  const isOver = (key: (typeof keys)[number]) => key[2] === id || Date.now() - key[1] > longestMs
  const others = keys.filter(key => key[0] === draftKey && !isOver(key))
  for (const key of [...keys.filter(isOver), ...others.slice(0, 1 - mostNoted)]) store.delete(key)
  store.put({ submit: noted, arrivedAt, ...outcome } satisfies Note, [draftKey, at, id])
  await ended(transaction)
}

export async function readSubmits(draftKey: string): Promise<SubmitElsewhere[]> {
  const store = (await openDatabase()).transaction(submits).objectStore(submits)
  const notes = await resultOf<Note[]>(store.getAll(keysOf(draftKey)))
  return notes.map(({ arrivedAt, ...note }) => ({ ...note, madeRevision: arrivedAt }))
}
