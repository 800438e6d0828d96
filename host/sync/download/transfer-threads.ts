import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { TransportFailure } from '../../network/http-request'
import type { JobMessage, Jobs, ThreadMessage } from './transfer-jobs'
import threadProgram from './transfer-thread?thread'

type JobOptions = {
  signal?: AbortSignal
  onLength?: (length: number) => void
  onChunk?: (place: number) => void
}

type RunningJob = {
  resolve: (answer: never) => void
  reject: (error: unknown) => void
  onLength?: (length: number) => void
  onChunk?: (place: number) => void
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
    { signal, onLength, onChunk }: JobOptions = {},
  ): Promise<Jobs[K]['answer']> {
    signal?.throwIfAborted()
    if (this.ended) throw new Error('a transfer thread ended')
    const id = ++this.#lastId
    const post = (message: JobMessage) => this.#worker.postMessage(message)
    const abort = () => post({ id, abort: true })
    signal?.addEventListener('abort', abort)
    // A thread with nothing to do must not keep the process alive.
    if (this.#running.size === 0) this.#worker.ref()
    try {
      return await new Promise((resolve, reject) => {
        this.#running.set(id, { resolve, reject, onLength, onChunk })
        post({ id, job, details } as JobMessage)
      })
    } finally {
      signal?.removeEventListener('abort', abort)
      this.#running.delete(id)
      if (this.#running.size === 0) this.#worker.unref()
    }
  }

  #receive({ id, answer, length, written, error }: ThreadMessage) {
    const job = this.#running.get(id)
    if (length !== undefined) job?.onLength?.(length)
    else if (written !== undefined) job?.onChunk?.(written)
    else if (error) job?.reject(revive(error))
    else job?.resolve(answer as never)
  }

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
const mostThreads = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
let turn = 0

/** The threads take jobs in turn; each starts with its first. */
export function nextThread(): TransferThread {
  const place = turn++ % mostThreads
  const thread = threads[place]
  if (thread && !thread.ended) return thread
  threads[place] = new TransferThread()
  return threads[place]
}
