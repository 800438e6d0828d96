/**
 * The work on long content that would hold up the host's event loop. Plain file calls serve best
 * here: nothing else waits for this thread.
 */
import { createHash, type Hash } from 'node:crypto'
import fs from 'node:fs'
import { parentPort } from 'node:worker_threads'
import { TransportFailure } from '../../network/http-request'
import { downloadRangeGroup, RangeRefusedError } from './download-range-group'
import { hashToEnd } from './hash-to-end'
import { resumeDownload } from './resume-download'
import type { ChunkPlace, JobMessage, Jobs, ThreadMessage } from './transfer-jobs'

/**
 * Mapped over all of Jobs, so a job added there without a handler here does not compile.
 */
type Answers = {
  [K in keyof Jobs]: (
    details: Jobs[K]['details'],
    id: number,
  ) => Jobs[K]['answer'] | Promise<Jobs[K]['answer']>
}

/** The files that are being put together from chunks. */
const joins = new Map<number, { file: fs.promises.FileHandle; hash: Hash }>()
/**
 * Keyed by message id and filled only while a transfer runs; both download jobs register here.
 */
const downloads = new Map<number, AbortController>()

const jobs: Answers = {
  async hashFile({ path }) {
    const hash = createHash('sha256')
    const file = fs.openSync(path, 'r')
    try {
      await hashToEnd(file, hash)
    } finally {
      fs.closeSync(file)
    }
    return hash.digest('hex')
  },

  async startJoining({ joined, path }) {
    // The entry appears only once the file is open, and only in this thread. Later jobs for the
    // same number must therefore come to this thread, after this one has answered.
    joins.set(joined, { file: await fs.promises.open(path, 'w'), hash: createHash('sha256') })
  },

  async addChunks({ joined, chunks, verify }) {
    const { file, hash } = joins.get(joined)!
    // One buffer of the largest size serves all chunks in turn. The list must not be empty, as the
    // maximum of nothing is -Infinity.
    const largest = Math.max(...chunks.map(chunk => chunk.size))
    const buffer = Buffer.allocUnsafeSlow(largest)
    const source: OpenSource = { path: '', file: -1 }
    let added = 0
    try {
      for (const { sha256, size, places } of chunks) {
        const bytes = buffer.subarray(0, size)
        // Tries the places in order and stops at the first that fits. Without verify, a read of
        // full length is enough and the content goes unchecked.
        const held = places.some(
          place => readAt(source, place, bytes) && (!verify || hashOf(bytes) === sha256),
        )
        if (!held) break
        // The write runs in the background while this thread hashes the same bytes. It must be
        // awaited before the next round, which reads into the same buffer.
        const writing = writeMeanwhile(file, bytes)
        hash.update(bytes)
        await writing
        added++
      }
    } finally {
      if (source.file >= 0) fs.closeSync(source.file)
    }
    return added
  },

  async finishJoining({ joined }) {
    const { file, hash } = joins.get(joined)!
    // Removed before closing, so a failing close leaves no stale entry behind.
    joins.delete(joined)
    await file.close()
    return hash.digest('hex')
  },

  download: (details, id) =>
    transfer(id, signal => resumeDownload(details, signal, length => post({ id, length }))),

  downloadRanges: ({ url, group, paths }, id) =>
    transfer(id, async signal => {
      let written = 0
      try {
        await downloadRangeGroup(url, group, signal, (_chunk, bytes) => {
          // The counter picks the path, so chunks must arrive in the order of the group. The file
          // is written before the message goes out, because the host renames it on hearing of it.
          fs.writeFileSync(paths[written]!, bytes)
          post({ id, written: written++ })
        })
        return {}
      } catch (error) {
        // A refusal travels as an answer, not an error, so the host can turn to smaller ranges
        // instead of repeating the request.
        if (error instanceof RangeRefusedError) return { refusal: error.message }
        throw error
      }
    }),

  cut({ bundle, files }) {
    const source = fs.openSync(bundle, 'r')
    try {
      return files.map(({ offset, size, sha256, path }) => {
        const bytes = Buffer.allocUnsafe(size)
        // A short read or a wrong hash marks only this file as false; the others are still cut.
        if (fs.readSync(source, bytes, 0, size, offset) !== size) return false
        if (hashOf(bytes) !== sha256) return false
        // Made anew by every run that needs it, so half a file harms nobody.
        fs.writeFileSync(path, bytes)
        return true
      })
    } finally {
      fs.closeSync(source)
    }
  },
}

/** Lets an abort message reach a running transfer. */
async function transfer<T>(id: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const abort = new AbortController()
  downloads.set(id, abort)
  try {
    return await work(abort.signal)
  } finally {
    // An abort that comes after the end finds no entry and does nothing.
    downloads.delete(id)
  }
}

const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

/** Stays open for the next chunk, which often follows in the same file. */
type OpenSource = { path: string; file: number }

function readAt(source: OpenSource, { path, offset }: ChunkPlace, buffer: Buffer): boolean {
  try {
    if (source.path !== path) {
      if (source.file >= 0) fs.closeSync(source.file)
      // Reset before opening, so a failed open cannot leave a closed descriptor to be read or
      // closed again.
      source.file = -1
      source.path = path
      source.file = fs.openSync(path, 'r')
    }
    // A file that ends too early gives a short read, which counts as not holding the chunk.
    return fs.readSync(source.file, buffer, 0, buffer.length, offset) === buffer.length
  } catch {
    return false
  }
}

async function writeMeanwhile(file: fs.promises.FileHandle, bytes: Uint8Array) {
  // A write may take fewer bytes than offered. No position is given, so the rest continues where
  // the handle stands.
  for (let written = 0; written < bytes.length; ) {
    written += (await file.write(bytes, written, bytes.length - written)).bytesWritten
  }
}

/** Errors lose their codes and causes on the way between threads. */
function plainError(error: NodeJS.ErrnoException): ThreadMessage['error'] {
  const { message, code } = error
  const cause = error.cause as NodeJS.ErrnoException | undefined
  return {
    message,
    code,
    transport: error instanceof TransportFailure,
    cause: cause && { message: cause.message, code: cause.code, name: cause.name },
  }
}

const post = (message: ThreadMessage) => parentPort?.postMessage(message)

// Other messages are handled whenever a job awaits, which is how an abort gets through to a
// running transfer. The abort itself gets no reply; the stopped job reports its own end under the
// same id.
parentPort?.on('message', async ({ id, ...message }: JobMessage) => {
  if ('abort' in message) {
    downloads.get(id)?.abort()
    return
  }
  try {
    const answer = await jobs[message.job](message.details as never, id)
    post({ id, answer })
  } catch (error) {
    post({ id, error: plainError(error as NodeJS.ErrnoException) })
  }
})
