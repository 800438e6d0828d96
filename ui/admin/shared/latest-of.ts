/**
 * The record as it stands in a list that was read just now. Edits are laid over that when they are saved,
 * so that colleagues' changes stay. One that they deleted stays as it was.
 */
export const latestOf = <Item extends { id: string }>(now: readonly Item[], known: Item): Item =>
  now.find(({ id }) => id === known.id) ?? known
