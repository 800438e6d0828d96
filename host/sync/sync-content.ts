import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { SyncResult } from '../../bridge/types/sync'
import { isLoginRefused, isUnanswered } from '../error-message'
import { withFolderInMessage } from '../files/folder-failure'
import { makeFolder } from '../files/make-folder'
import { assembleChunkedFile } from './assemble-chunked-file'
import { clearTargetPath } from './clear-target-path'
import { type ContentManifest, requireConfinedManifest } from './content-manifest'
import type { ContentSource } from './content-source'
import { isHopeless } from './download/retry'
import { extractBundles } from './extract-bundles'
import {
  removeSyncProgressFile,
  writeInstalledManifest,
  writeStoppedManifest,
} from './install-folder'
import { installedPath } from './installed-path'
import { copyVerified, setMode } from './place-file'
import { countPlaced, fetchFile, placeWholeFiles } from './place-whole-files'
import { prepareSync, type SyncPlan } from './prepare-sync'
import { removeStaleFiles } from './remove-stale-files'
import { type SyncOptions, SyncRun } from './sync-run'

/**
 * Brings an install folder to the latest version of a content source. Whatever is on disk already
 * is reused, every file is replaced by a rename of verified content, and the installed manifest
 * changes last, so a run may stop anywhere and the next one picks up from there.
 */
export async function syncContent(
  source: ContentSource,
  options: SyncOptions,
): Promise<SyncResult> {
  try {
    return await syncFolder(source, options)
  } catch (error) {
    throw withFolderInMessage(error, options.installDir)
  }
}

async function syncFolder(source: ContentSource, options: SyncOptions): Promise<SyncResult> {
  requireRuntime()
  const run = new SyncRun(source, options)
  const { installDir, signal } = run

  run.emitProgress('checking', { message: 'Fetching manifest' }, true)
  const request = source.fetchManifest(signal)
  const manifest = await run.unlessCancelled(request).catch(error => {
    if (!signal.aborted) throw error
  })
  if (manifest === undefined) return cancelled(run)
  requireConfinedManifest(manifest, installDir)
  await makeFolder(installDir)
  const plan = await prepareSync(run, manifest)
  // Cancelled while it looked at the files: the notes of earlier runs say more, and stay.
  if (signal.aborted) return cancelled(run)
  run.emitProgress('downloading', { message: `Updating to ${manifest.version}` }, true)

  const { record, leftoverFiles } = plan
  // If this run stops, one for another version can use it. The sync works without it, too.
  const mayStand = { ...manifest, files: [...leftoverFiles, ...manifest.files] }
  if (run.filesTotal > 0) await writeStoppedManifest(installDir, mayStand).catch(() => {})
  const saveUnfinished = async () => {
    if (record.placed.size > 0) await record.save().catch(() => {})
    // Only announced and never begun: the installed version is whole, and can be played.
    else if (!record.carriesOn && run.removals.size === 0) await removeSyncProgressFile(installDir)
  }
  try {
    await copyMovedContent(run, plan)
    await assembleChunkedFiles(run, plan)
    await extractBundles(run, plan, manifest)
    await placeWholeFiles(run, plan)
  } catch (error) {
    await saveUnfinished()
    if (signal.aborted) return cancelled(run)
    throw error
  }
  if (signal.aborted) {
    await saveUnfinished()
    return cancelled(run)
  }
  return finish(run, plan, manifest)
}

/** Decided by the streams and threads that downloads are built on. */
const oldestRuntime = 20

function requireRuntime() {
  const running = process.versions.node
  if (Number.parseInt(running, 10) >= oldestRuntime) return
  throw new Error(
    `Downloading updates needs a newer runtime (Node ${oldestRuntime}) than this launcher's ` +
      `(Node ${running}). Install the latest version of the launcher.`,
  )
}

function cancelled(run: SyncRun): SyncResult {
  run.emitProgress('cancelled', {}, true)
  return resultOf(run, { cancelled: true })
}

function resultOf(run: SyncRun, outcome: Partial<SyncResult>): SyncResult {
  return {
    ok: false,
    version: '',
    filesWritten: run.filesDone,
    filesDeleted: run.filesDeleted,
    bytesDownloaded: run.bytesDownloaded,
    cancelled: false,
    ...outcome,
  }
}

async function finish(run: SyncRun, plan: SyncPlan, manifest: ContentManifest) {
  const { installDir } = run
  run.emitProgress('applying', { message: 'Removing stale files' }, true)
  if (plan.stale.size > 0) await plan.record.announceRemoval(plan.stale)
  const wanted = manifest.files.map(file => installedPath(file.path))
  run.filesDeleted += await removeStaleFiles(installDir, plan.stale, wanted)
  await writeInstalledManifest(installDir, manifest)
  await removeSyncProgressFile(installDir)
  // The version is installed; a scratch file that a scanner holds goes with the next run.
  await rm(run.scratchDir, { recursive: true, force: true }).catch(error => {
    console.warn(`[sync] couldn't remove ${run.scratchDir}:`, error)
  })
  run.emitProgress('done', { message: `Installed ${manifest.version}` }, true)
  return resultOf(run, { ok: true, version: manifest.version })
}

/** Sets content aside that another path needs, before anything is overwritten. */
async function copyMovedContent(run: SyncRun, plan: SyncPlan) {
  if (plan.movedContent.size === 0) return
  await makeFolder(run.scratchDir)
  for (const [sha256, path] of plan.movedContent) {
    if (run.signal.aborted) return
    const copy = join(run.scratchDir, `moved-${sha256}`)
    const held = await copyVerified(join(run.installDir, path), copy, sha256)
    if (held) continue
    plan.localCopies.delete(sha256)
    run.bytesTotal += plan.wholeFiles.find(file => file.sha256 === sha256)?.size ?? 0
  }
}

async function assembleChunkedFiles(run: SyncRun, plan: SyncPlan) {
  for (const file of plan.toAssemble) {
    if (run.signal.aborted) return
    await plan.movePlayersFilesAside([file])
    const target = await clearTargetPath(run, plan, file.path)
    await plan.record.announce([[file.path, file.sha256]])
    try {
      await assembleChunkedFile(run, file, target)
    } catch (error) {
      // The whole file would meet the same, while the chunks that are here serve the next run.
      if (run.signal.aborted || isHopeless(error)) throw error
      if (isUnanswered(error) || isLoginRefused(error)) throw error
      console.warn(`[sync] chunk assembly failed for ${file.path}, fetching it whole:`, error)
      run.bytesTotal += file.size
      await fetchFile(run, file, target, run.signal)
      await setMode(target, file.mode)
    }
    run.index.setFile(file)
    plan.localCopies.set(file.sha256, file.path)
    countPlaced(run, plan, file)
    await plan.record.save()
  }
}
