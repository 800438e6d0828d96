import { rememberedOf } from './remembered-of'

/** The same lists come again with each edit, and each is gone through once. */
export const byId = rememberedOf(
  <Item extends { id: string }>(records: readonly Item[]): ReadonlyMap<string, Item> =>
    new Map(records.map(record => [record.id, record])),
)
