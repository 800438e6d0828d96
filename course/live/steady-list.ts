/** Gives the earlier list again while the entries are the same, so that nobody takes it for a change. */
export function steadyList<Entry>() {
  let last: readonly Entry[] = []
  return (list: readonly Entry[]) => {
    const isSame =
      list.length === last.length && list.every((entry, index) => entry === last[index])
    if (!isSame) last = list
    return last
  }
}
