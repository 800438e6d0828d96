import { dirname, join } from 'node:path'
import { errorCode } from '../files/error-code'
import { clearTargetPath } from './clear-target-path'
import type { ManifestFile } from './content-manifest'
import { fetchBlob } from './download/fetch-blob'
import { scratchFolderName } from './install-folder'
import { copyIntoPlace, renameWithLockRetry, setMode } from './place-file'
import type { SyncPlan } from './prepare-sync'
import { runParallel } from './run-parallel'
import type { BlobUrls, SyncRun } from './sync-run'

const batchSize = 256
const filesAtOnce = 8
const filesPerSave = 100
const largeFile = 64 * 1024 * 1024

export async function placeWholeFiles(run: SyncRun, plan: SyncPlan) {
  let placed = 0
  for (let start = 0; start < plan.wholeFiles.length; start += batchSize) {
    if (run.signal.aborted) return
    const batch = plan.wholeFiles.slice(start, start + batchSize)
    const toFetch = batch.filter(file => !plan.localCopies.has(file.sha256))
    const urls = await run.blobUrls(toFetch.map(file => file.sha256))
    await plan.movePlayersFilesAside(batch)
    await plan.record.announce(batch.map(file => [file.path, file.sha256]))

    // Files with the same content go one after another: the first fetches, the others copy.
    const turns = new Map<string, Promise<void>>()
    await runParallel(batch, filesAtOnce, run.signal, async (file, signal) => {
      const place = async () => {
        if (signal.aborted) return
        await placeFile(run, plan, file, urls, signal)
        if (++placed % filesPerSave === 0 || file.size >= largeFile) await plan.record.save()
      }
      const turn = (turns.get(file.sha256) ?? Promise.resolve()).then(place)
      turns.set(
        file.sha256,
        turn.catch(() => {}),
      )
      await turn
    })
    await plan.record.save()
  }
}

async function placeFile(
  run: SyncRun,
  plan: SyncPlan,
  file: ManifestFile,
  urls: BlobUrls,
  signal: AbortSignal,
) {
  const target = await clearTargetPath(run, plan, file.path)
  const copy = plan.localCopies.get(file.sha256)
  if (copy === file.path) {
    // A run was killed before it had noted this file, or its record was lost.
    run.bytesBefore += file.size
  } else if (copy === undefined) {
    await fetchFile(run, file, target, signal, urls)
  } else if (!(await placeLocalCopy(run, copy, file, target))) {
    run.bytesTotal += file.size
    await fetchFile(run, file, target, signal, urls)
  }
  plan.localCopies.set(file.sha256, file.path)
  await setMode(target, file.mode)
  countPlaced(run, plan, file)
}

export function countPlaced(run: SyncRun, plan: SyncPlan, file: ManifestFile) {
  plan.record.add(file.path, file.sha256)
  run.filesDone++
  run.emitProgress('downloading', { currentFile: file.path })
}

/** Answers false when the copy turned out not to hold the content. */
async function placeLocalCopy(run: SyncRun, copy: string, file: ManifestFile, target: string) {
  const source = join(run.installDir, copy)
  if (dirname(copy) === scratchFolderName) {
    // This run made and hashed the copy, and the placed file serves whoever needs it next.
    try {
      await renameWithLockRetry(source, target)
      return true
    } catch (error) {
      // Players put parts of an install on another volume.
      if (errorCode(error) !== 'EXDEV') throw error
    }
  }
  return copyIntoPlace(source, target, file.sha256)
}

export async function fetchFile(
  run: SyncRun,
  file: ManifestFile,
  target: string,
  signal: AbortSignal,
  urls?: BlobUrls,
) {
  await fetchBlob(run, {
    label: `download of ${file.path}`,
    sha256: file.sha256,
    size: file.size,
    target,
    signal,
    urls,
    progress: { currentFile: file.path },
  })
  run.bytesDownloaded += file.size
}
