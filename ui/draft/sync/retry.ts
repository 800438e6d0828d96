const firstMs = 5_000
const lastMs = 60_000

/** Does failed work again, after longer and longer. */
export function createRetry() {
  let timer: ReturnType<typeof setTimeout> | undefined
  let restMs = firstMs
  const cancel = () => {
    clearTimeout(timer)
    timer = undefined
  }
  return {
    later(work: () => void) {
      cancel()
      timer = setTimeout(() => {
        timer = undefined
        work()
      }, restMs)
      restMs = Math.min(restMs * 2, lastMs)
    },
    cancel,
    /** It went well. */
    reset() {
      restMs = firstMs
    },
    isWaiting: () => timer !== undefined,
  }
}
