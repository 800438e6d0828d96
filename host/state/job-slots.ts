/** The long jobs that run one at a time, with what a second start is told. */
const jobSlots = {
  projectSyncJob: { busy: 'A sync is already in progress', abortedAtQuit: true },
  publishJob: { busy: 'A publish is already in progress', abortedAtQuit: true },
  terrainJob: { busy: 'A terrain job is already running', abortedAtQuit: true },
  ue5Job: { busy: 'A UE5 operation is already running', abortedAtQuit: true },
  gameSyncJob: { busy: 'A game sync is already in progress', abortedAtQuit: true },
  recookJob: { busy: 'A re-cook run is already in progress', abortedAtQuit: false },
} as const

export type JobSlot = keyof typeof jobSlots

export interface JobSlots {
  /** Tests and fills the slot without any wait between; empties it when the job ends. */
  runInSlot<T>(slot: JobSlot, job: (signal: AbortSignal) => Promise<T>): Promise<T>
  isRunning(slot: JobSlot): boolean
  cancel(slot: JobSlot): void
  abortAllJobs(): void
}

export function createJobSlots(): JobSlots {
  const running = new Map<JobSlot, AbortController>()
  return {
    async runInSlot(slot, job) {
      if (running.has(slot)) throw new Error(jobSlots[slot].busy)
      const handle = new AbortController()
      running.set(slot, handle)
      try {
        return await job(handle.signal)
      } finally {
        running.delete(slot)
      }
    },
    isRunning: slot => running.has(slot),
    cancel: slot => running.get(slot)?.abort(),
    abortAllJobs() {
      for (const [slot, handle] of running) if (jobSlots[slot].abortedAtQuit) handle.abort()
    },
  }
}
