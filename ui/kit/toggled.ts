/** The set with the entry in it or not; without `isIn`, the other way round than before. */
export function toggled<T>(set: ReadonlySet<T>, entry: T, isIn = !set.has(entry)): ReadonlySet<T> {
  const next = new Set(set)
  if (isIn) next.add(entry)
  else next.delete(entry)
  return next
}
