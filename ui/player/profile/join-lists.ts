import { rebaseForm } from '../../frame/rebase-form'

/**
 * What two machines have made of one list since both read it as it was `before`: what was removed on either
 * side is gone, what was added on either side is there.
 */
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
    return is ? [rebaseForm(item, was, is)] : []
  })
  return [...kept, ...now.filter(item => !find(before, item) && !find(mine, item))]
}
