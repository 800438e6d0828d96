/**
 * A copy of the set, with the entry if `isIn` and else without it. If `isIn` is left out, the entry changes
 * sides.
 */
export function toggled<T>(set: ReadonlySet<T>, entry: T, isIn = !set.has(entry)): ReadonlySet<T> {
  const next = new Set(set)
  if (isIn) next.add(entry)
  else next.delete(entry)
  return next
}
