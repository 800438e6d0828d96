import { createHash, type Hash } from 'node:crypto'
import fs from 'node:fs'
import { errorCode } from '../../files/error-code'
import { type BlobAnswer, blobRequest } from '../../network/blob-request'
import { hashToEnd } from './hash-to-end'
import type { Jobs } from './transfer-jobs'

type Download = Jobs['download']['details']
type Report = (length: number) => void

const reportPeriodMs = 100
const spareBytes = 16 * 1024 * 1024

/**
 * Downloads a blob into a file and answers its hash. What earlier tries have left there is hashed
 * again and only the rest fetched; what a failed try leaves there is fit for the next one.
 */
export async function resumeDownload(
  download: Download,
  signal: AbortSignal,
  report: Report,
): Promise<Jobs['download']['answer']> {
  // Only its owner can make it executable in the end, so nobody else who shares the game may go on with it.
  const file = fs.openSync(download.path, fs.constants.O_RDWR | fs.constants.O_CREAT, 0o644)
  try {
    const hash = createHash('sha256')
    const kept = fs.fstatSync(file).size
    if (kept > 0) report(kept)
    await hashToEnd(file, hash, signal)

    let usable = 0
    if (kept < download.size) {
      const answer = await requestRest(download, kept, signal)
      const { ok, status } = answer
      if (!ok) {
        answer.discard()
        // The blob ends before this place, so what is here was never a part of it.
        if (status === 416) fs.ftruncateSync(file)
        return { status }
      }
      const length = await writeRest(answer, { file, hash, kept, size: download.size }, report)
      // A whole answer that is too short was something else, such as a network's sign-in page.
      if (length < download.size) usable = status === 206 ? length : kept
    }
    const digest = hash.digest('hex')
    if (digest !== download.sha256) fs.ftruncateSync(file, usable)
    return { digest }
  } catch (error) {
    if (errorCode(error) === 'ENOSPC') {
      // The sync's own record needs a little room, and so does everybody else.
      fs.ftruncateSync(file, Math.max(0, fs.fstatSync(file).size - spareBytes))
    }
    throw error
  } finally {
    fs.closeSync(file)
  }
}

/** Answers with the blob from a place on or, where the store serves no such range, all of it. */
async function requestRest({ url, size }: Download, start: number, signal: AbortSignal) {
  if (start > 0) {
    const headers = { Range: `bytes=${start}-${size - 1}` }
    const answer = await blobRequest(url, { headers, signal })
    const isRest =
      answer.status === 206 &&
      answer.headers.get('content-range')?.startsWith(`bytes ${start}-`) &&
      !answer.headers.has('content-encoding')
    if (isRest || !answer.ok) return answer
    answer.discard()
  }
  return blobRequest(url, { signal })
}

/** Appends what the file does not hold yet, and answers its length. */
async function writeRest(
  answer: BlobAnswer,
  { file, hash, kept, size }: { file: number; hash: Hash; kept: number; size: number },
  report: Report,
): Promise<number> {
  let length = kept
  let place = answer.status === 206 ? kept : 0
  let reportedAt = 0
  for await (const piece of answer.body) {
    const fresh = piece.subarray(length - place)
    place += piece.length
    if (place > size) {
      // Wrong whatever follows, and must not fill the disk.
      fs.ftruncateSync(file, kept)
      throw new Error(`the answer is longer than the ${size} bytes of the manifest`)
    }
    hash.update(fresh)
    for (let written = 0; written < fresh.length; ) {
      written += fs.writeSync(file, fresh, written)
    }
    length += fresh.length
    if (performance.now() - reportedAt >= reportPeriodMs) {
      report(length)
      reportedAt = performance.now()
    }
  }
  report(length)
  return length
}
