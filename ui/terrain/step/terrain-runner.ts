/** Runs the long work of a course's Terrain step, one piece at a time, and tells how it goes. */
import { failureText, showFailure } from '../../frame/failure-text'
import { showEndToSamePlayer } from '../../frame/host-job'
import { createValueStore, type ValueStore } from '../../frame/value-store'
import type { JobProgress } from '../../kit/job-progress'
import { showToast } from '../../kit/toast'
import type { TerrainJobWatcher } from '../generation/build-terrain'

export type Ended =
  { kind: 'idle' } | { kind: 'done'; message: string } | { kind: 'failed'; error: string }
type Running = { kind: 'running'; message: string; percent?: number }

export type TerrainPageStatus = Ended | Running

/** The latest work. The progress dialog shows its `job`, while it is open. */
export type TerrainWork = { job?: JobProgress; isOpen: boolean } & (
  | Ended
  | (Running & { action: TerrainAction; canceller: AbortController })
)
type TerrainAction = 'build' | 'imagery' | 'import' | 'refresh' | 'measure'

export type Watcher = Required<TerrainJobWatcher>

const firstStepMs = 1000
const unexpected = 'Something went wrong'
export const idle = { kind: 'idle' } as const
export const failed = (error: unknown) =>
  ({ kind: 'failed', error: failureText(error, unexpected) }) as const

export class TerrainRunner {
  readonly work: ValueStore<TerrainWork> = createValueStore<TerrainWork>({ ...idle, isOpen: false })
  #isShown = false

  /** For the page that shows the work; the answer is for when it closes. */
  enter() {
    // What ended while nobody looked has been told.
    this.tell(idle)
    this.#isShown = true
    return () => {
      this.#isShown = false
    }
  }

  open = () => this.work.set({ ...this.work.get(), isOpen: true })
  close = () => this.work.set({ ...this.work.get(), isOpen: false })
  cancel = () => {
    const work = this.work.get()
    if (work.kind !== 'running') return
    work.canceller.abort()
    // Tiles that are being cut are finished first.
    this.work.set({ ...work, message: 'Canceling job...', percent: undefined })
  }

  /** Work that runs has the word until its end. */
  tell(status: Ended) {
    const { kind, job, isOpen } = this.work.get()
    if (kind !== 'running') this.work.set({ ...status, job, isOpen: isOpen && status !== idle })
  }

  /** Takes the place of what runs. Whoever begins says how it ends. */
  begin(action: TerrainAction, message: string, percent?: number): Watcher {
    this.cancel()
    const canceller = new AbortController()
    const { signal } = canceller
    this.work.set({ kind: 'running', action, canceller, message, percent, isOpen: true })
    const hear = (news: Partial<Running> & { job?: JobProgress }) => {
      const work = this.#workOf(signal)
      if (work && !signal.aborted) this.work.set({ ...work, ...news })
    }
    return {
      signal,
      report: (message, percent) => hear({ message, percent }),
      onJob: job => hear({ job }),
    }
  }

  end({ signal }: Watcher, ended: Ended) {
    const work = this.#workOf(signal)
    if (!work) return
    // Whoever cancelled need not be told in a dialog that it was, nor of work that had no steps.
    const isTold = ended.kind === 'idle' || signal.aborted || !work.job?.steps
    this.work.set({ ...ended, job: work.job, isOpen: work.isOpen && !isTold })
  }

  #workOf(signal: AbortSignal) {
    const work = this.work.get()
    return work.kind === 'running' && work.canceller.signal === signal ? work : null
  }

  /** The task resolves with what to tell the player, or null. Its failure is shown and told. */
  async run(
    action: TerrainAction,
    message: string,
    task: (watcher: Watcher) => Promise<string | null>,
  ): Promise<void> {
    // A second press must not start it twice.
    if (this.work.get().kind === 'running') return
    const watcher = this.begin(action, message)
    const ended = await showEndToSamePlayer(task(watcher), async answer => {
      try {
        const message = await answer
        if (message && !this.#isShown) showToast(message, 'success')
        return message === null ? idle : ({ kind: 'done', message } as const)
      } catch (error) {
        showFailure(error, unexpected)
        return failed(error)
      }
    })
    this.end(watcher, ended ?? idle)
  }

  runWithSteps(action: TerrainAction, task: (watcher: Watcher) => Promise<string>) {
    return this.run(action, 'Starting', async watcher => {
      // On a slow line the first step is long in coming, and only the dialog has a way to cancel.
      const slow = setTimeout(() => this.work.get().job ?? watcher.onJob({}), firstStepMs)
      try {
        const message = await task(watcher)
        return watcher.signal.aborted ? `It was too late to cancel. ${message}` : message
      } finally {
        clearTimeout(slow)
      }
    })
  }
}
