/** Drafts in this browser's database. A transaction is on the disk once it is done. */
import type { DraftContent } from '../../course/draft/draft-content'
import type { DraftList } from '../../course/draft/draft-lists'
import type { DraftLists } from '../../course/draft/merge-drafts'
import type { KnownDraft, SentSave } from '../../course/draft/reconcile-draft'
import { databaseOpener, ended, resultOf } from '../frame/page-database'
import type { DraftToSave } from './draft-saver'
import type { Publish } from './draft-state'

export type KeptDraft = {
  mine: DraftToSave
  known: KnownDraft<Publish>
  /** Tees without a name are in no list. */
  unnamed: Pick<DraftContent, 'drafts' | 'addedRows'> | null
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
    resultOf<KeptWith<number[]> | undefined>(transaction.objectStore(records).get(key)),
    resultOf(transaction.objectStore(lists).getAllKeys(listsOf(key))),
    resultOf<DraftList[]>(transaction.objectStore(lists).getAll(listsOf(key))),
  ])
  if (!record) return null
  const stored = new Map(keys.map((one, index) => [(one as [string, number])[1], values[index]!]))
  return withLists(record, (kept): DraftLists => kept.map(number => stored.get(number) ?? []))
}

/** Nobody else may write under this key. Whatever is written takes the place of the `replaced` records. */
export function recordWriter(key: string) {
  /** Each list is written once: a long draft has hundreds, and an edit changes one. */
  const numbers = new Map<DraftList, number>()
  let next = 0
  /** Some of it may not be there. */
  let isBroken = false

  return async (kept: KeptDraft | null, replaced: readonly string[]): Promise<void> => {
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
    const used = new Set<DraftList>()
    const numberOf = (list: DraftList) => {
      used.add(list)
      let number = numbers.get(list)
      if (number === undefined) {
        number = next++
        numbers.set(list, number)
        toLists.put(list, [key, number])
      }
      return number
    }
    if (kept) {
      toRecords.put(
        withLists(kept, (given: DraftLists) => given.map(numberOf)),
        key,
      )
    } else {
      toRecords.delete(key)
    }
    for (const [list, number] of numbers) {
      if (used.has(list)) continue
      numbers.delete(list)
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

type With<Record, Lists> = Omit<Record, 'lists' | 'draft'> & { lists: Lists }

type KeptWith<Lists> = {
  unnamed: KeptDraft['unnamed']
  mine: With<DraftToSave, Lists>
  known: Omit<With<KnownDraft, Lists>, 'saves' | 'submit'> & {
    saves: readonly With<SentSave, Lists>[]
    submit: (With<Publish, Lists> & { draft: Lists }) | null
  }
}

/** A draft whose lists are stored beside it holds their numbers instead. */
function withLists<From, To>(kept: KeptWith<From>, convert: (lists: From) => To): KeptWith<To> {
  const { mine, known, unnamed } = kept
  const { saves, submit } = known
  return {
    unnamed,
    mine: { ...mine, lists: convert(mine.lists) },
    known: {
      ...known,
      lists: convert(known.lists),
      saves: saves.map(save => ({ ...save, lists: convert(save.lists) })),
      submit: submit && {
        ...submit,
        lists: convert(submit.lists),
        draft: convert(submit.draft),
      },
    },
  }
}
