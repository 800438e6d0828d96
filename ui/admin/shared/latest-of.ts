/**
 * Finds the newest known version of a record, for edits to be saved over: so colleagues' changes stay. A record
 * that they deleted stays as it was.
 */
export const latestOf = <Item extends { id: string }>(now: readonly Item[], known: Item): Item =>
  now.find(({ id }) => id === known.id) ?? known
