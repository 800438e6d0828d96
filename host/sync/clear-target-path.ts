import { lstat, readdir, realpath, rm, rmdir } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { makeFolder } from '../files/make-folder'
import type { SyncPlan } from './prepare-sync'
import type { SyncRun } from './sync-run'

/**
 * Makes a target's folder and answers where to write. A path may have been a file in the earlier
 * version and be a folder in this one, or the other way round; what is stale gives way, while
 * anything of the player's stays and fails the run.
 */
export async function clearTargetPath(run: SyncRun, plan: SyncPlan, path: string): Promise<string> {
  const target = resolve(run.installDir, path)
  for (const blocking of plan.conflicts.get(path) ?? []) {
    // Many files may need the same one gone, and the first puts a folder in its place.
    const removal = run.removals.get(blocking) ?? removeStale(run, plan, blocking)
    run.removals.set(blocking, removal)
    await removal
  }
  // Nothing can be in the way in a folder that this run has made.
  if (await makeFolderOnce(run, dirname(target))) return target
  const found = await lstat(target).catch(() => undefined)
  if (found?.isDirectory() && !(await removeEmptyFolders(target))) {
    throw new Error(`Couldn't write ${target}: a folder of that name holds other files`)
  }
  // Players move large files to other disks, and leave links to them.
  return found?.isSymbolicLink() ? realpath(target).catch(() => target) : target
}

async function removeStale(run: SyncRun, plan: SyncPlan, path: string) {
  const target = resolve(run.installDir, path)
  // An earlier run may have made way already.
  const found = await lstat(target).catch(() => undefined)
  if (!found || found.isDirectory()) return
  await plan.record.announceRemoval([path])
  run.index.dropPath(path)
  await rm(target, { force: true })
}

/** Answers whether it was missing before this run. */
function makeFolderOnce(run: SyncRun, folder: string): Promise<boolean> {
  const made = run.folders.get(folder) ?? makeFolder(folder)
  run.folders.set(folder, made)
  return made
}

async function removeEmptyFolders(folder: string): Promise<boolean> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (!entry.isDirectory() || !(await removeEmptyFolders(path))) return false
  }
  await rmdir(folder)
  return true
}
