/** Runs at most so many tasks at once; the others wait in the order they came. */
export function createTaskSlots(count: number) {
  let free = count
  const queue: (() => void)[] = []
  return async function inSlot<T>(task: () => Promise<T>): Promise<T> {
    if (free > 0) free--
    else await new Promise<void>(resolve => queue.push(resolve))
    try {
      return await task()
    } finally {
      const next = queue.shift()
      if (next) next()
      else free++
    }
  }
}
