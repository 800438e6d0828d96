type Task = () => Promise<unknown>

/** Runs one task at a time; of those that wait, only the newest. What fails is the task's to tell. */
export function latestOnlyRunner() {
  let running = false
  let waiting: Task | null = null
  let idle = Promise.resolve()

  async function runAll(first: Task) {
    running = true
    for (let task: Task | null = first; task; task = waiting) {
      waiting = null
      await task().catch(() => {})
    }
    running = false
  }

  return {
    run(task: Task) {
      if (running) waiting = task
      else idle = runAll(task)
    },
    isRunning: () => running,
    /** Resolves once nothing runs or waits. */
    whenIdle: () => idle,
  }
}
