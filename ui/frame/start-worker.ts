/**
 * Null where workers cannot start; the work is then done in the page. The caller writes out
 * `new Worker(new URL(…))`, because the build finds the worker's program by that expression.
 */
export function startWorker(start: () => Worker): Worker | null {
  if (typeof Worker === 'undefined') return null
  try {
    return start()
  } catch {
    // Some settings of the browser forbid workers.
    return null
  }
}
