import { promisify } from 'node:util'
import { Worker } from 'node:worker_threads'
import { deflate } from 'node:zlib'
// As text, so that no build of the host has to know about a second entry file.
import threadProgram from './compressor-thread.cjs?raw'

const deflateHere = promisify(deflate)

export interface CompressorPool {
  /** Makes a zlib stream at level 9. */
  compress(payload: Uint8Array): Promise<Uint8Array>
  close(): void
}

interface Job {
  payload: Uint8Array
  resolve: (compressed: Uint8Array | Promise<Uint8Array>) => void
  reject: (error: unknown) => void
}

/** Up to so many threads; whichever is idle takes the job that has waited longest. */
export function createCompressorPool(
  size: number,
  startThread = () => new Worker(threadProgram, { eval: true }),
): CompressorPool {
  const queue: Job[] = []
  const idle: Worker[] = []
  const busy = new Map<Worker, Job>()
  const threads = new Set<Worker>()
  /** Threads that failed are not replaced. */
  let unstarted = size
  let failure: unknown

  /** One at a time, as jobs come: each start holds up the event loop. */
  const start = () => {
    unstarted--
    const thread = startThread()
    threads.add(thread)
    idle.push(thread)
    thread.on('message', (compressed: Uint8Array) => {
      busy.get(thread)?.resolve(compressed)
      busy.delete(thread)
      idle.push(thread)
      giveWork()
    })
    thread.on('error', error => retire(thread, error))
    thread.on('exit', () => retire(thread, new Error('a compression thread ended')))
  }
  const retire = (thread: Worker, error: unknown) => {
    if (!threads.delete(thread)) return
    failure = error
    busy.get(thread)?.reject(error)
    busy.delete(thread)
    if (idle.includes(thread)) idle.splice(idle.indexOf(thread), 1)
    giveWork()
  }

  const giveWork = () => {
    if (queue.length > 0 && idle.length === 0 && unstarted > 0) {
      try {
        start()
      } catch {
        // The threads there are will do; without any, the runtime's own few compress.
        unstarted = 0
      }
    }
    while (idle.length > 0 && queue.length > 0) {
      const [thread, job] = [idle.pop()!, queue.shift()!]
      busy.set(thread, job)
      thread.postMessage(job.payload)
    }
    if (threads.size > 0) return
    for (const { payload, resolve, reject } of queue.splice(0)) {
      if (failure) reject(failure)
      else resolve(deflateHere(payload, { level: 9 }))
    }
  }

  return {
    compress: payload =>
      new Promise((resolve, reject) => {
        queue.push({ payload, resolve, reject })
        giveWork()
      }),
    close() {
      unstarted = 0
      const closed = new Error('the compression was closed')
      for (const thread of threads) {
        retire(thread, closed)
        void thread.terminate()
      }
    },
  }
}
