import { type FileHandle, mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ManifestChunk, ManifestFile } from './content-manifest'
import { fetchChunk } from './download'
import { chunkFile, fetchMissingChunks } from './fetch-missing-chunks'
import { hashBytes, readFully } from './hash'
import { HashingWriter } from './hashing-writer'
import { renameWithLockRetry, setMode, temporaryName } from './place-file'
import type { SyncRun } from './sync-run'

/** Chunks read ahead of the one being written. */
const readAheadBytes = 16 * 1024 * 1024
const mostOpenFiles = 128

/**
 * Rebuilds a file from the chunks on disk and those it fetches. The file being replaced may be a
 * source itself: it is renamed over only after the last read.
 */
export async function assembleChunkedFile(run: SyncRun, file: ManifestFile, target: string) {
  await mkdir(run.scratchDir, { recursive: true })
  await fetchMissingChunks(run, file)
  requireRunning(run)

  const temporary = temporaryName(target)
  let digest: string
  try {
    digest = await writeChunks(run, file, temporary)
    if (digest !== file.sha256) {
      throw new Error(`assembled ${file.path} hashes to ${digest}, expected ${file.sha256}`)
    }
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
  await renameWithLockRetry(temporary, target)
  await setMode(target, file.mode)
}

function requireRunning(run: SyncRun) {
  if (run.signal.aborted) throw new Error('cancelled')
}

async function writeChunks(run: SyncRun, file: ManifestFile, path: string): Promise<string> {
  const chunks = file.chunks ?? []
  const sources = new ChunkSources(run)
  const writer = await HashingWriter.create(path)
  try {
    const ahead: Promise<Uint8Array | undefined>[] = []
    let next = 0
    let aheadBytes = 0
    for (const chunk of chunks) {
      requireRunning(run)
      while (next < chunks.length && (ahead.length === 0 || aheadBytes < readAheadBytes)) {
        const upcoming = chunks[next++]!
        aheadBytes += upcoming.size
        ahead.push(sources.read(upcoming))
      }
      const found = await ahead.shift()
      aheadBytes -= chunk.size
      await writer.write(found ?? (await fetchNow(run, file, chunk)))
      run.emitProgress('downloading', {
        message: 'Rebuilding from installed files',
        currentFile: file.path,
      })
    }
    return await writer.finish()
  } catch (error) {
    await writer.abandon()
    throw error
  } finally {
    await sources.close()
  }
}

function fetchNow(run: SyncRun, file: ManifestFile, chunk: ManifestChunk) {
  run.bytesTotal += chunk.size
  return run.retry(`chunk ${chunk.sha256} of ${file.path}`, run.signal, async tryNumber => {
    const url = await run.urlFor(chunk.sha256, tryNumber)
    const bytes = await fetchChunk(url, chunk, run.signal)
    run.bytesDownloaded += chunk.size
    return bytes
  })
}

/** Reads chunks from installed files and the scratch folder; gives only what hashes right. */
class ChunkSources {
  #open = new Map<string, Promise<FileHandle | undefined>>()
  #reads = new Set<Promise<unknown>>()

  constructor(private run: SyncRun) {}

  read(chunk: ManifestChunk): Promise<Uint8Array | undefined> {
    const read = this.#find(chunk)
    this.#reads.add(read)
    read.finally(() => this.#reads.delete(read))
    return read
  }

  async close() {
    await Promise.all(this.#reads)
    for (const handle of this.#open.values()) await (await handle)?.close()
  }

  async #find(chunk: ManifestChunk) {
    const location = this.run.index.get(chunk.sha256)
    const installed =
      location &&
      (await this.#readInstalled(join(this.run.installDir, location.path), location, chunk))
    return installed ?? (await this.#readOnce(chunkFile(this.run, chunk.sha256), 0, chunk))
  }

  async #readInstalled(path: string, location: { offset: number }, chunk: ManifestChunk) {
    if (!this.#open.has(path)) {
      if (this.#open.size >= mostOpenFiles) return this.#readOnce(path, location.offset, chunk)
      this.#open.set(
        path,
        open(path).catch(() => undefined),
      )
    }
    const handle = await this.#open.get(path)
    return handle && readVerified(handle, location.offset, chunk)
  }

  /** A file may have thousands of chunk files, more than a process can hold open. */
  async #readOnce(path: string, offset: number, chunk: ManifestChunk) {
    const handle = await open(path).catch(() => undefined)
    if (!handle) return
    try {
      return await readVerified(handle, offset, chunk)
    } finally {
      await handle.close()
    }
  }
}

async function readVerified(handle: FileHandle, offset: number, { sha256, size }: ManifestChunk) {
  try {
    const bytes = new Uint8Array(size)
    const complete = (await readFully(handle, bytes, offset)) === size
    return complete && (await hashBytes(bytes)) === sha256 ? bytes : undefined
  } catch {
    return undefined
  }
}
