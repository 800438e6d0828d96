import { promisify } from 'node:util'
import { Worker } from 'node:worker_threads'
import { deflate } from 'node:zlib'
// As text, so that no build of the host has to know about a second entry file.
import threadProgram from './compressor-thread.cjs?raw'

const deflateHere = promisify(deflate)

export interface CompressorPool {
  compress(payload: Uint8Array): Promise<Uint8Array>
  close(): void
}

interface Job {
  payload: Uint8Array
  resolve: (compressed: Uint8Array) => void
  reject: (error: unknown) => void
}

/** Threads that write zlib streams; whichever is idle takes the job that waited longest. */
export function createCompressorPool(
  size: number,
  startThread = () => new Worker(threadProgram, { eval: true }),
): CompressorPool {
  const queue: Job[] = []
  const idle: Worker[] = []
  const busy = new Map<Worker, Job>()
  const threads = new Set<Worker>()
  let failure: unknown

  const giveWork = () => {
    while (idle.length > 0 && queue.length > 0) {
      const [thread, job] = [idle.pop()!, queue.shift()!]
      busy.set(thread, job)
      thread.postMessage(job.payload)
    }
  }
  const retire = (thread: Worker, error: unknown) => {
    if (!threads.delete(thread)) return
    failure = error
    busy.get(thread)?.reject(error)
    busy.delete(thread)
    if (idle.includes(thread)) idle.splice(idle.indexOf(thread), 1)
    if (threads.size === 0) for (const job of queue.splice(0)) job.reject(error)
  }
  const close = () => {
    const running = [...threads]
    for (const thread of running) retire(thread, new Error('the compression was closed'))
    for (const thread of running) void thread.terminate()
  }

  try {
    for (let count = 0; count < size; count++) {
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
  } catch {
    close()
    // The runtime's own few threads then do it, more slowly.
    return { compress: payload => deflateHere(payload, { level: 9 }), close() {} }
  }

  return {
    compress: payload =>
      new Promise((resolve, reject) => {
        if (threads.size === 0) {
          reject(failure)
          return
        }
        queue.push({ payload, resolve, reject })
        giveWork()
      }),
    close,
  }
}
