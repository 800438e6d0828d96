/**
 * Keeps a draft on this machine while the server may not have all of it: a page that is reloaded or
 * killed finds its edits again, and what became of its requests.
 */
import type { DraftContent } from '../../course/draft/draft-content'
import type { DraftList } from '../../course/draft/draft-lists'
import type { DraftLists } from '../../course/draft/merge-drafts'
import type { KnownDraft } from '../../course/draft/reconcile-draft'
import { databaseOpener, ended, resultOf } from '../frame/page-database'
import type { DraftToSave } from './draft-saver'
import type { Publish } from './draft-state'

export type KeptDraft = {
  mine: DraftToSave
  known: KnownDraft<Publish>
  /** Tees without a name are in no list. */
  unnamed: Pick<DraftContent, 'drafts' | 'addedRows'> | null
}

export type DraftJournal = {
  /** Also what windows have left behind that are gone. */
  read(): Promise<KeptDraft[]>
  /** Null once the server has everything. */
  write(kept: KeptDraft | null): Promise<void>
  /** The draft is left, and belongs to whoever opens it next. */
  close(): void
}

const [records, lists] = ['records', 'lists']
const openDatabase = databaseOpener('teskgolf-drafts', [records, lists])
const windowKey = 'teskgolf.draftWindow'

/** The same after a reload. */
function thisWindow(): string {
  try {
    const known = sessionStorage.getItem(windowKey)
    if (known) return known
    const id = crypto.randomUUID()
    sessionStorage.setItem(windowKey, id)
    return id
  } catch {
    return 'window'
  }
}

export function draftJournalOf(userId: string, courseId: string): DraftJournal {
  if (typeof indexedDB === 'undefined') return forgetfulJournal
  const course = `${userId} ${courseId.toLowerCase()} `
  const own = course + thisWindow()
  /** Each list is written once: a long draft has hundreds, and an edit changes one. */
  const numbers = new Map<DraftList, number>()
  let next = 0
  let leave = () => {}
  /** Some of it may not be there. */
  let isBroken = false
  let taken: string[] = []

  const rangeOf = (key: string) => IDBKeyRange.bound([key], [key, []])

  async function readOne(database: IDBDatabase, key: string): Promise<KeptDraft | null> {
    const transaction = database.transaction([records, lists])
    const [record, keys, values] = await Promise.all([
      resultOf<KeptWith<number[]> | undefined>(transaction.objectStore(records).get(key)),
      resultOf(transaction.objectStore(lists).getAllKeys(rangeOf(key))),
      resultOf<DraftList[]>(transaction.objectStore(lists).getAll(rangeOf(key))),
    ])
    if (!record) return null
    const stored = new Map(keys.map((one, index) => [(one as [string, number])[1], values[index]!]))
    if (key === own) {
      for (const [number, list] of stored) {
        numbers.set(list, number)
        next = Math.max(next, number + 1)
      }
    }
    return withLists(record, (kept): DraftLists => kept.map(number => stored.get(number) ?? []))
  }

  /** Held for as long as the window has the draft open. */
  function holdOwn() {
    void navigator.locks?.request(own, () => new Promise<void>(resolve => (leave = resolve)))
  }

  const isLeft = async (key: string) =>
    !navigator.locks ||
    navigator.locks.request(key, { ifAvailable: true }, async lock => lock !== null)

  return {
    async read() {
      const database = await openDatabase()
      const all = await resultOf(
        database
          .transaction(records)
          .objectStore(records)
          .getAllKeys(IDBKeyRange.bound(course, `${course}\uffff`)),
      )
      holdOwn()
      const found: KeptDraft[] = []
      for (const key of [own, ...all.map(String).filter(key => key !== own)]) {
        if (key !== own && !(await isLeft(key))) continue
        const kept = await readOne(database, key)
        if (kept) found.push(kept)
        if (kept && key !== own) taken.push(key)
      }
      return found
    },

    async write(kept) {
      const database = await openDatabase()
      const transaction = database.transaction([records, lists], 'readwrite', {
        durability: 'strict',
      })
      const [toRecords, toLists] = [
        transaction.objectStore(records),
        transaction.objectStore(lists),
      ]
      if (isBroken) {
        numbers.clear()
        toLists.delete(rangeOf(own))
      }
      isBroken = true
      const used = new Set<DraftList>()
      if (kept) {
        const numberOf = (list: DraftList) => {
          used.add(list)
          let number = numbers.get(list)
          if (number === undefined) {
            number = next++
            numbers.set(list, number)
            toLists.put(list, [own, number])
          }
          return number
        }
        toRecords.put(
          withLists(kept, (given: DraftLists) => given.map(numberOf)),
          own,
        )
      } else {
        toRecords.delete(own)
      }
      for (const [list, number] of numbers) {
        if (used.has(list)) continue
        numbers.delete(list)
        toLists.delete([own, number])
      }
      for (const key of taken) {
        toRecords.delete(key)
        toLists.delete(rangeOf(key))
      }
      taken = []
      // The page may end before it would be done by itself.
      transaction.commit()
      await ended(transaction)
      isBroken = false
    },

    close: () => leave(),
  }
}

/** For a browser that keeps nothing. */
export const forgetfulJournal: DraftJournal = {
  read: async () => [],
  write: async () => {},
  close() {},
}

type With<Record, Lists> = Omit<Record, 'lists' | 'draft'> & { lists: Lists }

type KeptWith<Lists> = {
  unnamed: KeptDraft['unnamed']
  mine: With<DraftToSave, Lists>
  known: Omit<With<KnownDraft, Lists>, 'saves' | 'submit'> & {
    saves: readonly { lists: Lists; at: number }[]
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
