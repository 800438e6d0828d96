/** What two machines have made of one record or list since both read it as it was `before`. */

/** Each value is the one that was changed here, or else as it stands now. */
export function joinValues<Item extends object>(mine: Item, before: Item, now: Item): Item {
  const names = Object.keys(mine) as (keyof Item)[]
  const unchanged = names.filter(name => mine[name] === before[name])
  return { ...mine, ...Object.fromEntries(unchanged.map(name => [name, now[name]])) }
}

/** What was removed on either side is gone, what was added on either side is there. */
export function joinLists<Item extends object>(
  mine: readonly Item[],
  before: readonly Item[],
  now: readonly Item[],
  keyOf: (item: Item) => string,
): Item[] {
  const find = (list: readonly Item[], item: Item) => list.find(one => keyOf(one) === keyOf(item))
  const kept = mine.flatMap(item => {
    const was = find(before, item)
    const is = find(now, item)
    if (!was) return [item]
    return is ? [joinValues(item, was, is)] : []
  })
  return [...kept, ...now.filter(item => !find(before, item) && !find(mine, item))]
}
