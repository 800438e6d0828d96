import { access, constants, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { makeFolder } from '../../files/make-folder'
import { movePatiently } from '../../files/move-patiently'
import { httpRequest } from '../../network/http-request'
import type { ManifestChunk } from '../content-manifest'
import { hashBytes } from '../hash'
import { renameWithLockRetry, temporaryName } from '../place-file'
import { wrapNetworkError } from './retry'
import { nextThread } from './transfer-threads'

// Blobs are addressed by the hash of their bytes and gain nothing from compression on the way.
const asStored = { 'Accept-Encoding': 'identity' }

export type Download = {
  url: string
  target: string
  sha256: string
  /** What the manifest says; an answer that brings more is cut off. */
  size: number
  /** Where what has arrived of it waits for the next try. */
  unfinished: string
  signal: AbortSignal
  /** Hears how much of the blob is there, with what earlier tries have brought. */
  onLength?: (length: number) => void
}

/**
 * Streams a blob beside its target, and replaces the target only when the hash holds. Goes on with
 * what a failed try has left.
 */
export async function downloadVerified(download: Download) {
  const { url, target, sha256, size, unfinished, signal, onLength } = download
  const temporary = temporaryName(join(dirname(target), basename(unfinished)))
  // What somebody else who shares the game has begun is theirs, and begun anew.
  await access(unfinished, constants.W_OK)
    .then(() => movePatiently(unfinished, temporary))
    .catch(() => {})
  try {
    const details = { url, path: temporary, sha256, size }
    const answer = await nextThread().run('download', details, { signal, onLength })
    if ('status' in answer) throw new Error(`download failed (${answer.status}) for ${sha256}`)
    if (answer.digest !== sha256) {
      throw new Error(`checksum mismatch for ${target}: expected ${sha256}, got ${answer.digest}`)
    }
    await renameWithLockRetry(temporary, target)
  } catch (error) {
    await setAside(temporary, unfinished)
    throw wrapNetworkError(error, url)
  }
}

/** Keeps an unfinished download for the next try, where its disk allows it. */
export async function setAside(temporary: string, unfinished: string) {
  try {
    await makeFolder(dirname(unfinished))
    await movePatiently(temporary, unfinished)
  } catch {
    await rm(temporary, { force: true }).catch(() => {})
  }
}

/** Fetches one chunk into memory. */
export async function fetchChunk(
  url: string,
  chunk: ManifestChunk,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const mismatch = () => new Error(`checksum mismatch for chunk ${chunk.sha256}`)
  try {
    const answer = await httpRequest(url, { headers: asStored, signal })
    if (!answer.ok) {
      answer.discard()
      throw new Error(`chunk download failed (${answer.status}) for ${chunk.sha256}`)
    }
    const bytes = new Uint8Array(chunk.size)
    let filled = 0
    for await (const piece of answer.body) {
      // A longer answer is wrong whatever follows, and must not fill the memory.
      if (filled + piece.length > chunk.size) throw mismatch()
      bytes.set(piece, filled)
      filled += piece.length
    }
    if (filled !== chunk.size || (await hashBytes(bytes)) !== chunk.sha256) throw mismatch()
    return bytes
  } catch (error) {
    throw wrapNetworkError(error, url)
  }
}
