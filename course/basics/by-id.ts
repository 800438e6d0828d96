import { memoizePerRecord } from './memoize-per-record'

/** The same lists come again with each edit, and each is gone through once. */
export const byId = memoizePerRecord(
  <Item extends { id: string }>(records: readonly Item[]): ReadonlyMap<string, Item> =>
    new Map(records.map(record => [record.id, record])),
)
