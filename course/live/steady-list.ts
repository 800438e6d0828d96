/** Gives the earlier list while a new one has the same entries. */
export function steadyList<Entry>() {
  let last: readonly Entry[] = []
  return (list: readonly Entry[]) => {
    const isSame =
      list.length === last.length && list.every((entry, index) => entry === last[index])
    if (!isSame) last = list
    return last
  }
}
