/** Has models converted beside the page, in one worker that starts with the first of them. */
import { AssetConvertError } from './asset-convert-error'
import type {
  ConvertJob,
  ConvertOptions,
  ConvertProgress,
  ConvertReply,
  ConvertResult,
  ModelFile,
} from './convert-types'

type Pending = {
  resolve(result: ConvertResult): void
  reject(error: AssetConvertError): void
  progress?: ConvertProgress
}

/**
 * Undefined before the first job and again after a crash; either way the next call starts a new
 * one.
 */
let worker: Worker | undefined
/**
 * Not set back when a worker dies, so no two jobs of a page share an id.
 */
let lastId = 0
const pending = new Map<number, Pending>()

export function convertModel(
  files: ModelFile[],
  options: ConvertOptions,
  progress?: ConvertProgress,
): Promise<ConvertResult> {
  const id = ++lastId
  return new Promise((resolve, reject) => {
    // Entered before the message goes out, and taken back below if starting or posting throws, so
    // that only this job fails.
    pending.set(id, { resolve, reject, progress })
    try {
      worker ??= startConverter()
      worker.postMessage({ id, files, options } satisfies ConvertJob)
    } catch (error) {
      pending.delete(id)
      reject(stopped(error))
    }
  })
}

/** One converter, and a few workers that pack its pictures, since each picture takes seconds. */
function startConverter(): Worker {
  const converter = new Worker(new URL('../../../workers/convert-model.ts', import.meta.url), {
    type: 'module',
  })
  // Half the cores, but at least one and at most four: 1 core gives 1, 6 give 3, 16 give 4.
  const count = Math.max(1, Math.min(4, Math.floor(navigator.hardwareConcurrency / 2)))
  const encoders = Array.from(
    { length: count },
    () =>
      new Worker(new URL('../../../workers/encode-texture.ts', import.meta.url), {
        type: 'module',
      }),
  )
  const lines = encoders.map(encoder => {
    const { port1, port2 } = new MessageChannel()
    // The encoder gets one end of the channel and the converter the other, so the two can talk
    // without the page between them.
    encoder.postMessage(null, [port1])
    return port2
  })
  converter.postMessage('encoders', lines)
  converter.onmessage = ({ data }: MessageEvent<ConvertReply>) => receive(data)

  const all = [converter, ...encoders]
  for (const one of all) {
    // Without one of them the others might wait for ever.
    one.onerror = event => {
      for (const other of all) other.terminate()
      // An error from a group that was already replaced must not fail the jobs of its successor.
      if (worker !== converter) return
      worker = undefined
      // Copied out first, since clearing the map would lose the jobs that still have to be
      // rejected.
      const waiting = [...pending.values()]
      pending.clear()
      for (const { reject } of waiting) reject(stopped(event))
    }
  }
  return converter
}

function stopped(failure: unknown): AssetConvertError {
  // An empty message falls back to the general reason as well, hence no ?? here.
  const why = (failure as { message?: string }).message || 'it ran out of memory or crashed'
  return new AssetConvertError([`The converter stopped: ${why}`])
}

function receive(reply: ConvertReply): void {
  const job = pending.get(reply.id)
  // Replies for a job that has ended find no entry and are dropped.
  if (!job) return
  if (reply.type === 'progress') {
    job.progress?.(reply.step, reply.fraction)
    return
  }
  pending.delete(reply.id)
  if (reply.type === 'done') job.resolve(reply.result)
  else job.reject(new AssetConvertError(reply.reasons))
}
