/** Keeps the latest answer, and gives it again while the arguments are the very same. */
export function memoizeLatest<Args extends unknown[], Result>(
  make: (...args: Args) => Result,
): (...args: Args) => Result {
  let last: { args: Args; result: Result } | undefined
  return (...args) => {
    const isSame = last?.args.every((arg, index) => arg === args[index])
    if (!last || !isSame) last = { args, result: make(...args) }
    return last.result
  }
}
