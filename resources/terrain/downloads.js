/** Fetches survey files into the launcher's cache, where a next build finds them. */
import { createHash } from 'node:crypto'
import { createWriteStream, existsSync, mkdirSync, renameSync, rmSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { Refusal } from './messages.js'

const tries = 4

export async function download(address, folder, onBytes, options) {
  // With one ending, and not two: those would have GDAL read some files as lists of others.
  const name = new URL(address).pathname
    .split('/')
    .at(-1)
    .replace(/[^\w.-]|\.(?=.*\.)/g, '_')
  // Whole: GDAL takes files whose names begin alike for parts of one survey, and addresses can be made whose
  // digests do.
  const digest = createHash('sha256').update(address).digest('hex')
  const path = join(folder, `${digest}-${name.slice(-40)}`)
  if (existsSync(path)) {
    // The sweep of the cache goes by the time of the last use.
    utimesSync(path, new Date(), new Date())
    return path
  }
  mkdirSync(folder, { recursive: true })
  const part = `${path}.${process.pid}.part`
  for (let attempt = 1; ; attempt++) {
    try {
      await fetchTo(address, part, onBytes, options)
      await keep(part, path)
      return path
    } catch (error) {
      rmSync(part, { force: true })
      const isFinal = error instanceof Refusal || error.code === 'ENOSPC' || attempt === tries
      if (isFinal) throw new Refusal(`${name} could not be downloaded: ${error.message}`)
      await wait(1000 * 2 ** attempt)
    }
  }
}

/** On Windows a virus scanner may still read what has just been written: up to gigabytes. */
async function keep(part, path) {
  for (let attempt = 1; ; attempt++) {
    try {
      return renameSync(part, path)
    } catch (error) {
      if (process.platform !== 'win32' || attempt === 60) throw error
      await wait(1000)
    }
  }
}

/** What can't be read is fetched anew the next time. */
export function dropDownload(path) {
  try {
    rmSync(path, { force: true })
  } catch {
    // Another tool may still hold it open.
  }
}

async function fetchTo(address, path, onBytes, options) {
  const answer = await fetch(address, options)
  if (!answer.ok) {
    await answer.body?.cancel()
    const message = `the server answered ${answer.status}`
    throw answer.status < 500 && answer.status !== 429 ? new Refusal(message) : new Error(message)
  }
  const size = Number(answer.headers.get('content-length')) || undefined
  let received = 0
  const body = Readable.fromWeb(/** @type {any} */ (answer.body))
  body.on('data', piece => {
    received += piece.length
    onBytes(received, size)
  })
  await pipeline(body, createWriteStream(path))
}
