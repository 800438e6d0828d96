/** Ids of layers and features while a layout is being built. */
export const newLayerId = idSource('layer')
export const newSplineId = idSource('spline')

const mostSteps = 1_000_001

// A build makes thousands of ids within one millisecond, and random numbers alone would repeat.
function idSource(kind: string): () => string {
  let millisecond = 0
  const given = new Set<number>()
  return () => {
    const now = Date.now()
    if (now !== millisecond) {
      millisecond = now
      given.clear()
    }
    let number = Math.round(Math.random() * 1_000_000)
    while (given.has(number)) number = (number + 1) % mostSteps
    given.add(number)
    return `${kind}-${now}-${number}`
  }
}
