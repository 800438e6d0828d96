/**
 * A second copy of the logins, which lasts even if the program is killed at once. It is kept until local
 * storage is sure to be on the disk, too.
 */
import { databaseOpener, ended, resultOf } from './page-database'

export type KeptLogins = {
  /** Rises with each change. */
  at: number
  /** By their key in the local storage. */
  values: Record<string, unknown>
}

const store = 'logins'
const openDatabase = databaseOpener('teskgolf-logins', [store])

export async function readKeptLogins(): Promise<KeptLogins | undefined> {
  const database = await openDatabase()
  const all = await resultOf<KeptLogins[]>(database.transaction(store).objectStore(store).getAll())
  return all.at(-1)
}

/** Windows may write at the same time: whichever comes first, the latest change is read. */
export async function keepLogins(logins: KeptLogins): Promise<void> {
  const database = await openDatabase()
  const transaction = database.transaction(store, 'readwrite', { durability: 'strict' })
  const kept = transaction.objectStore(store)
  kept.delete(IDBKeyRange.upperBound(logins.at))
  kept.put(logins, logins.at)
  // The page may end before it would be done by itself.
  transaction.commit()
  await ended(transaction)
}

/** Later changes stay. */
export async function forgetLogins({ at }: KeptLogins): Promise<void> {
  const database = await openDatabase()
  const transaction = database.transaction(store, 'readwrite')
  transaction.objectStore(store).delete(IDBKeyRange.upperBound(at))
  await ended(transaction)
}
