/** For what takes a while and is often not asked for: made at the first call, then kept. */
export function once<Result>(make: () => Result): () => Result {
  let made: { result: Result } | undefined
  return () => (made ??= { result: make() }).result
}
