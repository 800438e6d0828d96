const sliceMs = 12

/** Runs long sums between the page's other work; they pause wherever they yield. */
export async function runInSlices<Result>(work: Generator<void, Result>): Promise<Result> {
  let until = performance.now() + sliceMs
  for (let next = work.next(); ; next = work.next()) {
    if (next.done) return next.value
    if (performance.now() < until) continue
    await new Promise(resolve => setTimeout(resolve))
    until = performance.now() + sliceMs
  }
}
