// The work on long content that would hold up the host's event loop. Plain file calls serve best
// here: nothing else waits for this thread. transfer-threads.ts loads this file as text.
const { createHash } = require('node:crypto')
const fs = require('node:fs')
const { parentPort } = require('node:worker_threads')

const reportedBytes = 1024 * 1024

const hashes = new Map()
const downloads = new Map()

const jobs = {
  /** One block of longer content; the last one brings the digest. */
  hash({ stream, block, length, end }) {
    const hash = hashes.get(stream) ?? createHash('sha256')
    hash.update(block.subarray(0, length))
    if (!end) {
      hashes.set(stream, hash)
      return ''
    }
    hashes.delete(stream)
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
      return { status: answer.status, digest: await writeBody(answer.body, path, id) }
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
        if (createHash('sha256').update(bytes).digest('hex') !== sha256) return false
        // Made anew by every run that needs it, so half a file harms nobody.
        fs.writeFileSync(path, bytes)
        return true
      })
    } finally {
      fs.closeSync(source)
    }
  },
}

async function writeBody(body, path, id) {
  const hash = createHash('sha256')
  const file = fs.openSync(path, 'w')
  let unreported = 0
  try {
    for await (const piece of body) {
      hash.update(piece)
      for (let written = 0; written < piece.length; ) {
        written += fs.writeSync(file, piece, written)
      }
      unreported += piece.length
      if (unreported >= reportedBytes) {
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
