/** Drafts in this browser's database. A transaction is on the disk once it is done. */

import type { UnnamedTees } from '../../../course/draft/content/unnamed-tees'
import type { DraftLists } from '../../../course/draft/merge/merge-drafts'
import type { KnownDraft, ServerDraft } from '../../../course/draft/merge/reconcile-draft'
import { databaseOpener, ended, resultOf } from '../../frame/page-database'
import type { SubmitAttempt } from '../draft-state'
import type { DraftToSave } from './draft-saver'

export type KeptDraft = {
  mine: DraftToSave
  known: KnownDraft<SubmitAttempt>
  /** Tees without a name are in no list. */
  unnamed: UnnamedTees | null
}

const [records, lists] = ['records', 'lists'] as const
const openDatabase = databaseOpener('teskgolf-drafts', [records, lists])

const listsOf = (key: string) => IDBKeyRange.bound([key], [key, []])

export async function recordKeys(beginning: string): Promise<string[]> {
  const store = (await openDatabase()).transaction(records).objectStore(records)
  const keys = await resultOf(store.getAllKeys(IDBKeyRange.bound(beginning, `${beginning}\uffff`)))
  return keys.map(String)
}

export async function readRecord(key: string): Promise<KeptDraft | null> {
  const transaction = (await openDatabase()).transaction([records, lists])
  const [record, keys, values] = await Promise.all([
    resultOf<KeptDraft | null | undefined>(transaction.objectStore(records).get(key)),
    resultOf(transaction.objectStore(lists).getAllKeys(listsOf(key))),
    resultOf(transaction.objectStore(lists).getAll(listsOf(key))),
  ])
  if (!record) return null
  const known = withServerDraft(withArrival(record.known))
  const stored = new Map(keys.map((one, index) => [(one as [string, number])[1], values[index]]))
  // Records of earlier versions hold some of these parts themselves.
  return withLongParts({ ...record, known }, part =>
    typeof part === 'number' ? (stored.get(part) ?? []) : part,
  )
}

/** That a submit never arrived was once called `isOut`. */
function withArrival(known: KeptDraft['known']): KeptDraft['known'] {
  if (!known.submit) return known
  const { isOut = false, ...submit }: SubmitAttempt & { isOut?: boolean } = known.submit
  return { ...known, submit: { ...submit, neverArrived: submit.neverArrived ?? isOut } }
}

/** What the server has of the draft was once told in four fields. */
type EarlierFields = {
  updatedAt: string | null
  isTakenAway: boolean
  begunAt?: number
  isThrownAway?: boolean
}

function withServerDraft(known: KeptDraft['known']): KeptDraft['known'] {
  if (known.server) return known
  const { updatedAt, isTakenAway, begunAt, isThrownAway, ...others } = known as typeof known &
    EarlierFields
  if (updatedAt === null) {
    return { ...others, server: { state: isTakenAway ? 'submitted' : 'missing' } }
  }
  const server: ServerDraft =
    begunAt === undefined || isThrownAway
      ? { state: isThrownAway ? 'thrownAway' : 'stored', updatedAt }
      : { state: 'begun', updatedAt, at: begunAt }
  return { ...others, server }
}

/**
 * Nobody else may write under this key. Whatever is written takes the place of the `replaced` records. Null stands
 * for nothing to read; unless it is the last, the next edit finds on the disk what it has not changed.
 */
export function recordWriter(key: string) {
  /** Each long part is written once: a draft may have hundreds of lists, and an edit changes one. */
  const numbers = new Map<unknown, number>()
  let next = 0
  /** Some of it may not be there. */
  let isBroken = false

  return async (
    kept: KeptDraft | null,
    isLast: boolean,
    replaced: readonly string[],
  ): Promise<void> => {
    const transaction = (await openDatabase()).transaction([records, lists], 'readwrite', {
      durability: 'strict',
    })
    const toRecords = transaction.objectStore(records)
    const toLists = transaction.objectStore(lists)
    if (isBroken) {
      numbers.clear()
      toLists.delete(listsOf(key))
    }
    isBroken = true
    const used = new Set<unknown>()
    const numberOf = (part: unknown) => {
      used.add(part)
      let number = numbers.get(part)
      if (number === undefined) {
        number = next++
        numbers.set(part, number)
        toLists.put(part, [key, number])
      }
      return number
    }
    if (kept || (!isLast && numbers.size > 0)) {
      toRecords.put(kept && withLongParts(kept, numberOf), key)
    } else {
      toRecords.delete(key)
    }
    for (const [part, number] of numbers) {
      if (used.has(part) || (!kept && !isLast)) continue
      numbers.delete(part)
      toLists.delete([key, number])
    }
    for (const other of replaced) {
      toRecords.delete(other)
      toLists.delete(listsOf(other))
    }
    // The page may end before it would be done by itself.
    transaction.commit()
    await ended(transaction)
    isBroken = false
  }
}

/** Those parts of a draft are stored beside it, and their numbers stand in their places. */
function withLongParts(kept: KeptDraft, convert: (part: unknown) => unknown): KeptDraft {
  const { mine, known } = kept
  const { saves, submit } = known
  const inPlace = convert as <Part>(part: Part) => Part
  const each = (given: DraftLists): DraftLists => given.map(list => inPlace(list))
  return {
    ...kept,
    mine: { ...mine, lists: each(mine.lists) },
    known: {
      ...known,
      lists: each(known.lists),
      saves: saves.map(save => ({ ...save, lists: each(save.lists) })),
      submit: submit && {
        ...submit,
        lists: each(submit.lists),
        draft: each(submit.draft),
        text: inPlace(submit.text),
        changeset: inPlace(submit.changeset),
        mapOpposites: inPlace(submit.mapOpposites),
      },
    },
  }
}
