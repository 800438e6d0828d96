// The work on long content that would hold up the host's event loop. Plain file calls serve best
// here: nothing else waits for this thread. transfer-threads.ts loads this file as text.
const { createHash } = require('node:crypto')
const fs = require('node:fs')
const { parentPort } = require('node:worker_threads')

const blockSize = 1024 * 1024

/** The files that are being put together from chunks. */
const joins = new Map()
const downloads = new Map()

const jobs = {
  async hashFile({ path }) {
    const hash = createHash('sha256')
    const block = Buffer.allocUnsafeSlow(blockSize)
    const file = fs.openSync(path, 'r')
    try {
      for (let length = fs.readSync(file, block); length > 0; length = fs.readSync(file, block)) {
        hash.update(block.subarray(0, length))
        await letOthersWork()
      }
    } finally {
      fs.closeSync(file)
    }
    return hash.digest('hex')
  },

  async startJoining({ joined, path }) {
    joins.set(joined, { file: await fs.promises.open(path, 'w'), hash: createHash('sha256') })
  },

  /** Answers how many chunks it added: up to the first that none of its places holds. */
  async addChunks({ joined, chunks, verify }) {
    const { file, hash } = joins.get(joined)
    const largest = Math.max(...chunks.map(chunk => chunk.size))
    const buffer = Buffer.allocUnsafeSlow(largest)
    const source = { path: '', file: -1 }
    let added = 0
    try {
      for (const { sha256, size, places } of chunks) {
        const bytes = buffer.subarray(0, size)
        const held = places.some(
          place => readAt(source, place, bytes) && (!verify || hashOf(bytes) === sha256),
        )
        if (!held) break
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
    const { file, hash } = joins.get(joined)
    joins.delete(joined)
    await file.close()
    return hash.digest('hex')
  },

  /** Streams a blob into a file; answers its hash, or only the status of a refusal. */
  async download({ url, path }, id) {
    const abort = new AbortController()
    downloads.set(id, abort)
    try {
      // Blobs gain nothing from compression on the way.
      const headers = { 'Accept-Encoding': 'identity' }
      const answer = await fetch(url, { headers, signal: abort.signal })
      if (!answer.ok || !answer.body) {
        await answer.body?.cancel()
        return { status: answer.status }
      }
      return { status: answer.status, digest: await writeBody(answer.body, path, id, abort.signal) }
    } finally {
      downloads.delete(id)
    }
  },

  /** Writes files out of a bundle and answers which of them hashed right. */
  cut({ bundle, files }) {
    const source = fs.openSync(bundle, 'r')
    try {
      return files.map(({ offset, size, sha256, path }) => {
        const bytes = Buffer.allocUnsafe(size)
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

const hashOf = bytes => createHash('sha256').update(bytes).digest('hex')

/** Downloads that share this thread go on between two blocks of a long job. */
const letOthersWork = () => new Promise(resolve => setImmediate(resolve))

/** Fills the buffer from a stretch of a file, which stays open for the next one. */
function readAt(source, { path, offset }, buffer) {
  try {
    if (source.path !== path) {
      if (source.file >= 0) fs.closeSync(source.file)
      source.file = -1
      source.path = path
      source.file = fs.openSync(path, 'r')
    }
    return fs.readSync(source.file, buffer, 0, buffer.length, offset) === buffer.length
  } catch {
    return false
  }
}

function writeFully(file, bytes) {
  for (let written = 0; written < bytes.length; ) {
    written += fs.writeSync(file, bytes, written)
  }
}

async function writeMeanwhile(file, bytes) {
  for (let written = 0; written < bytes.length; ) {
    written += (await file.write(bytes, written, bytes.length - written)).bytesWritten
  }
}

/** As in http-request.ts: an abort may leave a read of a compressed answer waiting for ever. */
async function* piecesOf(body, signal) {
  const reader = body.getReader()
  const stop = () => void reader.cancel().catch(() => {})
  signal.addEventListener('abort', stop)
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) yield next.value
    signal.throwIfAborted()
  } finally {
    stop()
  }
}

async function writeBody(body, path, id, signal) {
  const hash = createHash('sha256')
  const file = fs.openSync(path, 'w')
  let unreported = 0
  try {
    for await (const piece of piecesOf(body, signal)) {
      hash.update(piece)
      writeFully(file, piece)
      unreported += piece.length
      if (unreported >= blockSize) {
        parentPort.postMessage({ id, received: unreported })
        unreported = 0
      }
    }
  } finally {
    fs.closeSync(file)
  }
  parentPort.postMessage({ id, received: unreported })
  return hash.digest('hex')
}

/** Errors lose their codes and causes on the way between threads. */
function plainError(error) {
  const { message, code, cause } = error
  return {
    message,
    code,
    // Only a request without a complete answer fails like this.
    transport: error instanceof TypeError && cause !== undefined,
    cause: cause && { message: cause.message, code: cause.code, name: cause.name },
  }
}

parentPort.on('message', async ({ id, job, abort, ...details }) => {
  if (abort) {
    downloads.get(id)?.abort()
    return
  }
  try {
    parentPort.postMessage({ id, answer: await jobs[job](details, id) })
  } catch (error) {
    parentPort.postMessage({ id, error: plainError(error) })
  }
})
