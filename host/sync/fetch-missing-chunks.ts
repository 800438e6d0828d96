import { rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ManifestChunk, ManifestFile } from './content-manifest'
import { fetchChunk } from './download'
import { downloadRangeGroup, RangeRefusedError } from './download-range-group'
import { renameWithLockRetry, temporaryName } from './place-file'
import { groupChunkRanges, type RangeGroup, splitByChunk, splitBySegment } from './range-groups'
import { runParallel } from './run-parallel'
import type { BlobUrls, SyncRun } from './sync-run'

const groupsAtOnce = 8

export const chunkFile = (run: SyncRun, sha256: string) => join(run.scratchDir, sha256)

export async function hasChunkFile(run: SyncRun, { sha256, size }: ManifestChunk) {
  const found = await stat(chunkFile(run, sha256)).catch(() => undefined)
  return found?.isFile() === true && found.size === size
}

/**
 * Brings the chunks that the install folder lacks into the scratch folder, mostly as ranges of the
 * file's own blob. Stores differ in what they serve, so one request tries it out: several ranges,
 * else one range a request, else chunk by chunk.
 */
export async function fetchMissingChunks(run: SyncRun, file: ManifestFile) {
  const chunks = file.chunks ?? []
  const needed = new Set<string>()
  for (const chunk of chunks) {
    if (needed.has(chunk.sha256) || run.index.get(chunk.sha256)) continue
    if (!(await hasChunkFile(run, chunk))) needed.add(chunk.sha256)
  }

  let groups = groupChunkRanges(chunks, needed)
  const asked = groups.filter(group => !hasSeveral(group)).map(chunkHash)
  const firstProbe = groups.find(hasSeveral)
  const urls = await run.blobUrls(firstProbe ? [...asked, file.sha256] : asked)

  if (firstProbe) groups = await probeRanges(run, file, groups, firstProbe, urls)

  const unknown = groups.filter(group => !hasSeveral(group) && !urls.has(chunkHash(group)))
  for (const [hash, url] of await run.blobUrls(unknown.map(chunkHash))) urls.set(hash, url)

  await runParallel(groups, groupsAtOnce, run.signal, async (group, signal) => {
    if (signal.aborted) return
    if (!hasSeveral(group)) {
      await fetchSingleChunk(run, file, group.chunks[0]!, urls, signal)
    } else if (!(await fetchRanges(run, file, group, urls, signal))) {
      throw new Error(`${file.path}: a later range was refused after the first was served`)
    }
  })
}

const hasSeveral = (group: RangeGroup) => group.chunks.length > 1
const chunkHash = (group: RangeGroup) => group.chunks[0]!.sha256

/** Fetches one group and answers the groups that remain, cut to what the blob serves. */
async function probeRanges(
  run: SyncRun,
  file: ManifestFile,
  groups: RangeGroup[],
  probe: RangeGroup,
  urls: BlobUrls,
): Promise<RangeGroup[]> {
  const served = (group: RangeGroup) => fetchRanges(run, file, group, urls, run.signal)
  if (await served(probe)) return groups.filter(group => group !== probe)
  if (probe.segments.length > 1) {
    const split = splitBySegment(groups)
    const secondProbe = split.find(hasSeveral)
    if (secondProbe && (await served(secondProbe))) {
      return split.filter(group => group !== secondProbe)
    }
  }
  console.warn(
    `[sync] ${file.path}: its blob serves no usable range; fetching its chunks one by one`,
  )
  return splitByChunk(groups)
}

async function fetchSingleChunk(
  run: SyncRun,
  file: ManifestFile,
  chunk: ManifestChunk,
  urls: BlobUrls,
  signal: AbortSignal,
) {
  await run.retry(`chunk ${chunk.sha256} of ${file.path}`, signal, async tryNumber => {
    const url = await run.urlFor(chunk.sha256, tryNumber, urls)
    await keepChunk(run, file, chunk, await fetchChunk(url, chunk, signal))
  })
}

/** Answers false when the blob refuses the ranges. */
async function fetchRanges(
  run: SyncRun,
  file: ManifestFile,
  group: RangeGroup,
  urls: BlobUrls,
  signal: AbortSignal,
): Promise<boolean> {
  const { chunks, bytes, segments } = group
  let counted = 0
  return run.retry(
    `${chunks.length} chunks (${bytes} bytes in ${segments.length} range(s)) of ${file.path}`,
    signal,
    async tryNumber => {
      const url = await run.urlFor(file.sha256, tryNumber, urls)
      try {
        await downloadRangeGroup(url, group, signal, async (chunk, content) => {
          await keepChunk(run, file, chunk, content)
          counted += chunk.size
        })
        return true
      } catch (error) {
        if (!(error instanceof RangeRefusedError)) throw error
        console.warn(`[sync] ${file.path}: ${error.message}`)
        return false
      }
    },
    () => {
      run.bytesDownloaded -= counted
      counted = 0
    },
  )
}

async function keepChunk(
  run: SyncRun,
  file: ManifestFile,
  chunk: ManifestChunk,
  bytes: Uint8Array,
) {
  const path = chunkFile(run, chunk.sha256)
  const temporary = temporaryName(path)
  try {
    await writeFile(temporary, bytes)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
  await renameWithLockRetry(temporary, path)
  run.bytesDownloaded += chunk.size
  run.emitProgress('downloading', { currentFile: file.path })
}
