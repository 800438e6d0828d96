import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { makeFolder } from '../files/make-folder'
import type { ManifestChunk, ManifestFile } from './content-manifest'
import {
  type ChunkFetch,
  chunkFile,
  fetchMissingChunks,
  fetchSingleChunk,
  findMissingChunks,
} from './download/fetch-missing-chunks'
import type { ChunkPlaces } from './download/transfer-jobs'
import { nextThread } from './download/transfer-threads'
import { renameWithLockRetry, setMode, temporaryName } from './place-file'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

/** Chunks handed to the writing thread at once. */
const batchBytes = 8 * 1024 * 1024

/**
 * Rebuilds a file from the chunks on disk and those it fetches, writing while they arrive. The
 * file being replaced may be a source itself: it is renamed over only after the last read.
 */
export async function assembleChunkedFile(run: SyncRun, file: ManifestFile, target: string) {
  await makeFolder(run.scratchDir)
  const missing = await findMissingChunks(run, file)
  const arrivals = new Arrivals(missing)
  const onChunk = (sha256: string) => arrivals.resolve(sha256)
  const temporary = temporaryName(target)
  let digest = ''
  const fetch = (signal: AbortSignal) =>
    fetchMissingChunks({ run, file, signal, onChunk }, missing).finally(() => arrivals.end())
  const write = async (signal: AbortSignal) => {
    const part = { run, file, signal, onChunk }
    digest = await writeChunks(part, temporary, arrivals, false)
    // Some installed file is no longer what its manifest says: look at every chunk.
    if (digest !== file.sha256) digest = await writeChunks(part, temporary, arrivals, true)
  }
  try {
    await runParallel([fetch, write], 2, run.signal, (step, signal) => step(signal))
    requireRunning(run.signal)
    if (digest !== file.sha256) {
      throw new Error(`assembled ${file.path} hashes to ${digest}, expected ${file.sha256}`)
    }
    await renameWithLockRetry(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
  await setMode(target, file.mode)
}

function requireRunning(signal: AbortSignal) {
  if (signal.aborted) throw new Error('cancelled')
}

/** Lets the writing wait for chunks that are still being fetched. */
class Arrivals {
  #awaited = new Map<string, { arrival: Promise<void>; resolve: () => void }>()

  constructor(hashes: Iterable<string>) {
    for (const hash of hashes) {
      let resolve = () => {}
      const arrival = new Promise<void>(done => {
        resolve = done
      })
      this.#awaited.set(hash, { arrival, resolve })
    }
  }

  async wait(chunks: ManifestChunk[]) {
    await Promise.all(chunks.map(({ sha256 }) => this.#awaited.get(sha256)?.arrival))
  }

  resolve(hash: string) {
    this.#awaited.get(hash)?.resolve()
  }

  /** Nothing more will come, whether all is there or the fetching failed. */
  end() {
    for (const { resolve } of this.#awaited.values()) resolve()
  }
}

let lastFile = 0

/** Writes all chunks in a row and answers the hash of the whole. */
async function writeChunks(
  fetch: ChunkFetch,
  path: string,
  arrivals: Arrivals,
  verify: boolean,
): Promise<string> {
  const { run, file, signal } = fetch
  const chunks = file.chunks ?? []
  const thread = nextThread()
  const joined = ++lastFile
  let fetchedAgain: ManifestChunk | undefined
  await thread.run('startJoining', { joined, path })
  try {
    for (let next = 0; next < chunks.length; ) {
      const batch = takeBatch(chunks, next)
      await arrivals.wait(batch)
      requireRunning(signal)
      const places = batch.map(chunk => placesOf(run, chunk))
      const written = await thread.run('addChunks', { joined, chunks: places, verify })
      next += written
      run.emitProgress('downloading', {
        message: 'Rebuilding from installed files',
        currentFile: file.path,
      })
      const lacking = batch[written]
      if (!lacking) continue
      requireRunning(signal)
      if (lacking === fetchedAgain) {
        throw new Error(`couldn't read ${chunkFile(run, lacking.sha256)}, fetched a moment ago`)
      }
      fetchedAgain = lacking
      run.bytesTotal += lacking.size
      await fetchSingleChunk(fetch, lacking)
    }
  } catch (error) {
    await thread.run('finishJoining', { joined }).catch(() => {})
    throw error
  }
  return thread.run('finishJoining', { joined })
}

function takeBatch(chunks: ManifestChunk[], start: number): ManifestChunk[] {
  let end = start
  for (let bytes = 0; end < chunks.length && bytes < batchBytes; end++) bytes += chunks[end]!.size
  return chunks.slice(start, end)
}

function placesOf(run: SyncRun, { sha256, size }: ManifestChunk): ChunkPlaces {
  const installed = run.index.get(sha256)
  const places = [{ path: chunkFile(run, sha256), offset: 0 }]
  if (installed) {
    places.unshift({ path: join(run.installDir, installed.path), offset: installed.offset })
  }
  return { sha256, size, places }
}
