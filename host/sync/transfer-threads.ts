/*
 * Moves long file work and downloads onto at most four worker threads. nextThread picks a thread;
 * run posts a job under a fresh id and keeps its promise in #running until #receive gets a message
 * with that id. The state of a join lives inside one thread, so startJoining, addChunks and
 * finishJoining for the same number must run on the same TransferThread. A thread that ends
 * rejects all it still holds and is replaced when its turn comes round again.
 */
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { TransportFailure } from '../network/http-request'
// As text, so that no build of the host has to know about a second entry file.
import threadProgram from './transfer-thread.cjs?raw'

/** A chunk with the stretches of files that may hold it, best first. */
export type ChunkPlaces = {
  sha256: string
  size: number
  places: { path: string; offset: number }[]
}

export type CutFile = { offset: number; size: number; sha256: string; path: string }

/** What a thread can do, with the job's details and its answer. */
type Jobs = {
  hashFile: { details: { path: string }; answer: string }
  startJoining: { details: { joined: number; path: string }; answer: undefined }
  addChunks: {
    details: { joined: number; chunks: ChunkPlaces[]; verify: boolean }
    answer: number
  }
  finishJoining: { details: { joined: number }; answer: string }
  download: { details: { url: string; path: string }; answer: { status: number; digest?: string } }
  cut: { details: { bundle: string; files: CutFile[] }; answer: boolean[] }
}

type JobOptions = { signal?: AbortSignal; onBytes?: (count: number) => void }

type ThreadMessage = {
  id: number
  answer?: unknown
  received?: number
  error?: { message: string; code?: string; transport: boolean; cause?: object }
}

type RunningJob = {
  resolve: (answer: never) => void
  reject: (error: unknown) => void
  onBytes?: (count: number) => void
}

class TransferThread {
  #worker = new Worker(threadProgram, { eval: true })
  #running = new Map<number, RunningJob>()
  #lastId = 0
  ended = false

  constructor() {
    this.#worker.unref()
    this.#worker.on('message', message => this.#receive(message))
    this.#worker.on('error', error => this.#end(error))
    this.#worker.on('exit', () => this.#end(new Error('a transfer thread ended')))
  }

  async run<K extends keyof Jobs>(
    job: K,
    details: Jobs[K]['details'],
    { signal, onBytes }: JobOptions = {},
  ): Promise<Jobs[K]['answer']> {
    signal?.throwIfAborted()
    if (this.ended) throw new Error('a transfer thread ended')
    const id = ++this.#lastId
    // Only a download reacts to this; for other jobs the thread finds nothing under the id, and
    // the job runs to its end.
    const abort = () => this.#worker.postMessage({ id, abort: true })
    signal?.addEventListener('abort', abort)
    // A thread with nothing to do must not keep the process alive.
    if (this.#running.size === 0) this.#worker.ref()
    try {
      return await new Promise((resolve, reject) => {
        this.#running.set(id, { resolve, reject, onBytes })
        this.#worker.postMessage({ id, job, ...details })
      })
    } finally {
      signal?.removeEventListener('abort', abort)
      this.#running.delete(id)
      if (this.#running.size === 0) this.#worker.unref()
    }
  }

  #receive({ id, answer, received, error }: ThreadMessage) {
    const job = this.#running.get(id)
    // Progress leaves the job open, as a download may report bytes several times before its
    // answer. An undefined answer, as from startJoining, reaches the last branch and still
    // resolves.
    if (received !== undefined) job?.onBytes?.(received)
    else if (error) job?.reject(revive(error))
    else job?.resolve(answer as never)
  }

  /**
   * An error is followed by an exit, so this can run twice; rejecting a settled promise again
   * changes nothing.
   */
  #end(error: Error) {
    this.ended = true
    for (const job of this.#running.values()) job.reject(error)
  }
}

function revive({ message, code, transport, cause }: NonNullable<ThreadMessage['error']>) {
  return transport
    ? new TransportFailure(message, { cause })
    : Object.assign(new Error(message, { cause }), { code })
}

const threads: TransferThread[] = []
/**
 * Half the processors, held between one and four: 1 gives 1, 6 give 3, 16 give 4.
 */
const mostThreads = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
let turn = 0

/** The threads take jobs in turn; each starts with its first. */
export function nextThread(): TransferThread {
  // With three places, turns 0, 1, 2, 3 give places 0, 1, 2, 0.
  const place = turn++ % mostThreads
  const thread = threads[place]
  if (thread && !thread.ended) return thread
  threads[place] = new TransferThread()
  return threads[place]
}
