type Task = () => Promise<unknown>

/** Runs one task at a time; of those that wait, only the newest. What fails is the task's to tell. */
export function latestOnlyRunner() {
  let newest: Task
  let running: Promise<void> | null = null
  let waiting: Promise<void> | null = null

  function start(): Promise<void> {
    waiting = null
    const end = () => {
      running = null
    }
    running = newest().then(end, end)
    return running
  }

  return {
    /** Resolves once this task has ended, or a newer one in its place. */
    run(task: Task): Promise<void> {
      newest = task
      if (!running && !waiting) return start()
      waiting ??= running!.then(start)
      return waiting
    },
    isRunning: () => running !== null || waiting !== null,
    /** Resolves once nothing runs or waits. */
    async whenIdle(): Promise<void> {
      while (running || waiting) await (waiting ?? running)
    },
  }
}
