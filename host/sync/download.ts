import { rm } from 'node:fs/promises'
import { httpRequest } from '../network/http-request'
import type { ManifestChunk } from './content-manifest'
import { hashBytes } from './hash'
import { renameWithLockRetry, temporaryName } from './place-file'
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
  signal: AbortSignal
  onBytes?: (count: number) => void
}

/** Streams a blob beside its target, and replaces the target only when the hash holds. */
export async function downloadVerified(download: Download) {
  const { target, sha256 } = download
  const temporary = temporaryName(target)
  const digest = await receive(download, temporary)
  if (digest !== sha256) {
    await rm(temporary, { force: true }).catch(() => {})
    throw new Error(`checksum mismatch for ${target}: expected ${sha256}, got ${digest}`)
  }
  await renameWithLockRetry(temporary, target)
}

async function receive({ url, sha256, size, signal, onBytes }: Download, path: string) {
  try {
    const { status, digest } = await nextThread().run(
      'download',
      { url, path, size },
      { signal, onBytes },
    )
    if (digest === undefined) throw new Error(`download failed (${status}) for ${sha256}`)
    return digest
  } catch (error) {
    await rm(path, { force: true }).catch(() => {})
    throw wrapNetworkError(error, url)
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
