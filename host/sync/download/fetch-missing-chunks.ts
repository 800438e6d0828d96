import { rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ManifestChunk, ManifestFile } from '../content-manifest'
import { renameWithLockRetry, temporaryName } from '../place-file'
import { runParallel } from '../run-parallel'
import type { BlobUrls, SyncRun } from '../sync-run'
import { fetchChunk } from './download'
import { groupChunkRanges, type RangeGroup, splitByChunk, splitBySegment } from './range-groups'
import { wrapNetworkError } from './retry'
import { nextThread } from './transfer-threads'

const groupsAtOnce = 8

export const chunkFile = (run: SyncRun, sha256: string) => join(run.scratchDir, sha256)

export async function hasChunkFile(run: SyncRun, { sha256, size }: ManifestChunk) {
  const found = await stat(chunkFile(run, sha256)).catch(() => undefined)
  return found?.isFile() === true && found.size === size
}

/** The chunks of a file that neither the install folder nor the scratch folder holds. */
export async function findMissingChunks(run: SyncRun, file: ManifestFile): Promise<Set<string>> {
  const missing = new Set<string>()
  for (const chunk of file.chunks ?? []) {
    if (missing.has(chunk.sha256) || run.index.get(chunk.sha256)) continue
    if (!(await hasChunkFile(run, chunk))) missing.add(chunk.sha256)
  }
  return missing
}

/** One file's fetching of chunks; `onChunk` hears of each one that is in the scratch folder. */
export type ChunkFetch = {
  run: SyncRun
  file: ManifestFile
  signal: AbortSignal
  onChunk: (sha256: string) => void
}

/**
 * Brings missing chunks into the scratch folder, mostly as ranges of the file's own blob. Stores
 * differ in what they serve, so one request tries it out: several ranges, else one range a
 * request, else chunk by chunk.
 */
export async function fetchMissingChunks(fetch: ChunkFetch, missing: ReadonlySet<string>) {
  const { run, file } = fetch
  let groups = groupChunkRanges(file.chunks ?? [], missing)
  const asked = groups.filter(group => !hasSeveral(group)).map(chunkHash)
  const firstProbe = groups.find(hasSeveral)
  const urls = await run.blobUrls(firstProbe ? [...asked, file.sha256] : asked)

  if (firstProbe) groups = await probeRanges(fetch, groups, firstProbe, urls)

  const unknown = groups.filter(group => !hasSeveral(group) && !urls.has(chunkHash(group)))
  for (const [hash, url] of await run.blobUrls(unknown.map(chunkHash))) urls.set(hash, url)

  await runParallel(groups, groupsAtOnce, fetch.signal, async (group, signal) => {
    if (signal.aborted) return
    const part = { ...fetch, signal }
    if (!hasSeveral(group)) {
      await fetchSingleChunk(part, group.chunks[0]!, urls)
    } else if (!(await fetchRanges(part, group, urls))) {
      throw new Error(`${file.path}: a later range was refused after the first was served`)
    }
  })
}

const hasSeveral = (group: RangeGroup) => group.chunks.length > 1
const chunkHash = (group: RangeGroup) => group.chunks[0]!.sha256

/** Fetches one group and answers the groups that remain, cut to what the blob serves. */
async function probeRanges(
  fetch: ChunkFetch,
  groups: RangeGroup[],
  probe: RangeGroup,
  urls: BlobUrls,
): Promise<RangeGroup[]> {
  const served = (group: RangeGroup) => fetchRanges(fetch, group, urls)
  if (await served(probe)) return groups.filter(group => group !== probe)
  if (probe.segments.length > 1) {
    const split = splitBySegment(groups)
    const secondProbe = split.find(hasSeveral)
    if (secondProbe && (await served(secondProbe))) {
      return split.filter(group => group !== secondProbe)
    }
  }
  console.warn(
    `[sync] ${fetch.file.path}: its blob serves no usable range; fetching its chunks one by one`,
  )
  return splitByChunk(groups)
}

export async function fetchSingleChunk(fetch: ChunkFetch, chunk: ManifestChunk, urls?: BlobUrls) {
  const { run, file, signal } = fetch
  await run.retry(`chunk ${chunk.sha256} of ${file.path}`, signal, async tryNumber => {
    const url = await run.urlFor(chunk.sha256, tryNumber, urls)
    const temporary = temporaryName(chunkFile(run, chunk.sha256))
    try {
      await writeFile(temporary, await fetchChunk(url, chunk, signal))
    } catch (error) {
      await rm(temporary, { force: true }).catch(() => {})
      throw error
    }
    await keepChunk(fetch, chunk)
  })
}

/** Answers false when the blob refuses the ranges. */
async function fetchRanges(fetch: ChunkFetch, group: RangeGroup, urls: BlobUrls): Promise<boolean> {
  const { run, file, signal } = fetch
  const { chunks, bytes, segments } = group
  const missing = new Set(chunks.map(chunk => chunk.sha256))
  return run.retry(
    `${chunks.length} chunks (${bytes} bytes in ${segments.length} range(s)) of ${file.path}`,
    signal,
    async tryNumber => {
      // Without the chunks that an earlier try has brought.
      const [rest] = groupChunkRanges(file.chunks ?? [], missing)
      if (!rest) return true
      const url = await run.urlFor(file.sha256, tryNumber, urls)
      const paths = rest.chunks.map(chunk => temporaryName(chunkFile(run, chunk.sha256)))
      const kept: Promise<unknown>[] = []
      const onChunk = (place: number) => {
        const chunk = rest.chunks[place]!
        const moved = keepChunk(fetch, chunk).then(() => missing.delete(chunk.sha256))
        // Looked at below, once the transfer has ended.
        moved.catch(() => {})
        kept.push(moved)
      }
      try {
        const details = { url, group: rest, paths }
        const { refusal } = await nextThread().run('downloadRanges', details, { signal, onChunk })
        if (refusal) console.warn(`[sync] ${file.path}: ${refusal}`)
        await Promise.all(kept)
        return refusal === undefined
      } catch (error) {
        await Promise.allSettled(kept)
        throw wrapNetworkError(error, url)
      }
    },
  )
}

/** Takes a chunk that was written under its temporary name. */
async function keepChunk({ run, file, onChunk }: ChunkFetch, chunk: ManifestChunk) {
  const path = chunkFile(run, chunk.sha256)
  await renameWithLockRetry(temporaryName(path), path)
  onChunk(chunk.sha256)
  run.bytesDownloaded += chunk.size
  run.emitProgress('downloading', { currentFile: file.path })
}
