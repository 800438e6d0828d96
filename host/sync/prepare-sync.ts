import { join } from 'node:path'
import { type ContentManifest, type ManifestFile, staysInside } from './content-manifest'
import { hasChunkFile } from './download/fetch-missing-chunks'
import { foldedPath } from './folded-path'
import { hashFile } from './hash'
import {
  readInstalledManifest,
  readStoppedManifest,
  readSyncProgressFile,
  scratchFolderName,
} from './install-folder'
import { installedPath } from './installed-path'
import { playersFilesKeeper } from './keep-players-files'
import { findDamagedFiles, sweepTemporaryFiles } from './look-over-files'
import { findPathConflicts } from './path-conflicts'
import { PlacedRecord } from './placed-record'
import { reuseScratchFolder } from './reuse-scratch-folder'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

/** What a run has to do, and which content on disk serves it. */
export type SyncPlan = {
  record: PlacedRecord
  /** What stopped runs for other versions have put in place. */
  leftoverFiles: ManifestFile[]
  toAssemble: ManifestFile[]
  wholeFiles: ManifestFile[]
  /** Files of earlier versions that this one no longer has. */
  stale: Set<string>
  /** The stale files that stand where a wanted path needs a folder or a file, by that path. */
  conflicts: Map<string, string[]>
  /** Paths relative to the install folder of files that hold a content, by its hash. */
  localCopies: Map<string, string>
  /** Installed files to copy aside before anything is overwritten, by hash. */
  movedContent: Map<string, string>
  movePlayersFilesAside: ReturnType<typeof playersFilesKeeper>
}

const filesHashedAtOnce = 8

export async function prepareSync(run: SyncRun, manifest: ContentManifest): Promise<SyncPlan> {
  const files = [...byPath(manifest.files).values()]
  const wanted = new Map(files.map(file => [file.path, file.sha256]))
  const before = await readInstalledManifest(run.installDir)
  const installedFiles = before?.files ?? []
  const installed = byPath(installedFiles.filter(file => staysInside(file.path, run.installDir)))
  const installedPaths = before && [...installed.keys()]
  const stale = new Set([...installed.keys()].filter(path => !wanted.has(path)))

  const earlier = await readSyncProgressFile(run.installDir)
  const isWanted = (path: string, sha256: string) => wanted.get(path) === sha256
  const record = new PlacedRecord(run.installDir, manifest.version, earlier, isWanted)
  const { placed, added, changed } = record
  const touched = [placed, installed, added, changed].flatMap(paths => [...paths.keys()])
  await sweepTemporaryFiles(run.installDir, [...wanted.keys(), ...touched])
  const leftoverFiles = await settle(run, record, { installed, wanted, stale })

  const inPlace = (file: ManifestFile) =>
    placed.get(file.path) === file.sha256 || installed.get(file.path)?.sha256 === file.sha256
  for (const path of await findDamagedFiles(run.installDir, files.filter(inPlace))) {
    record.distrust(path)
    installed.delete(path)
  }

  const isInstalled = (file: ManifestFile) => installed.get(file.path)?.sha256 === file.sha256
  const isPlaced = (file: ManifestFile) => placed.get(file.path) === file.sha256
  const toPlace = files.filter(file => !isInstalled(file) && !isPlaced(file))

  const localCopies = await reuseScratchFolder(run, files)
  for (const file of files) if (isInstalled(file)) localCopies.set(file.sha256, file.path)
  for (const [path, sha256] of placed) localCopies.set(sha256, path)

  const movedContent = new Map<string, string>()
  const hashesToPlace = new Set(toPlace.map(file => file.sha256))
  for (const { path, sha256 } of installed.values()) {
    if (placed.has(path) || localCopies.has(sha256) || !hashesToPlace.has(sha256)) continue
    movedContent.set(sha256, path)
    localCopies.set(sha256, join(scratchFolderName, `moved-${sha256}`))
  }

  for (const file of installed.values()) if (!placed.has(file.path)) run.index.setFile(file)
  for (const file of files) if (isPlaced(file)) run.index.setFile(file)

  const assembled = new Set(
    toPlace.filter(file => !localCopies.has(file.sha256) && run.index.shouldAssemble(file)),
  )
  const plan = {
    record,
    leftoverFiles,
    toAssemble: [...assembled],
    wholeFiles: toPlace.filter(file => !assembled.has(file)),
    stale,
    conflicts: findPathConflicts(stale, new Set(wanted.keys())),
    localCopies,
    movedContent,
    movePlayersFilesAside: playersFilesKeeper(run, installedPaths, manifest, record, localCopies),
  }
  run.filesTotal = toPlace.length
  const toFetch = await expectedBytes(run, plan)
  // A first install that was stopped goes on from where its progress stood.
  run.bytesBefore = before ? 0 : distinctBytes(files) - toFetch
  run.bytesTotal = run.bytesBefore + toFetch
  return plan
}

/** The last entry of a path counts. */
const byPath = (files: ManifestFile[]) =>
  new Map(
    files.map(file => {
      const path = installedPath(file.path)
      return [path, { ...file, path }]
    }),
  )

/**
 * An unfinished run may have replaced files that the installed manifest still describes, or added
 * files that no manifest lists any more. Whatever the disk does not bear out is taken from the
 * installed map, and left-over additions become stale. Answers what stopped runs have put in place and
 * this version doesn't list: it is mostly what a file there is rebuilt from.
 */
async function settle(
  run: SyncRun,
  record: PlacedRecord,
  plan: {
    installed: Map<string, ManifestFile>
    wanted: Map<string, string>
    stale: Set<string>
  },
): Promise<ManifestFile[]> {
  const { placed, added, changed } = record
  const stopped = await readStoppedManifest(run.installDir)
  const known = new Map(stopped?.files.map(file => [file.sha256, file]))
  const leftoverFiles: ManifestFile[] = []
  // Where the disk ignores case, a new `a.pak` has replaced the installed `A.pak`.
  const folded = new Set([...added.keys(), ...changed].map(foldedPath))
  for (const path of folded.size > 0 ? plan.installed.keys() : []) {
    if (!added.has(path) && folded.has(foldedPath(path))) changed.add(path)
  }
  const doubtful = [...added.keys(), ...changed].filter(path => !placed.has(path))
  await runParallel(doubtful, filesHashedAtOnce, run.signal, async path => {
    if (run.signal.aborted) return
    const before = plan.installed.get(path)
    if (!staysInside(path, run.installDir)) {
      record.forget(path)
      return
    }
    const onDisk = await hashFile(join(run.installDir, path)).catch(() => '')
    const found = known.get(onDisk)
    if (found) {
      const file = { ...found, path }
      leftoverFiles.push(file)
      run.index.setFile(file)
    }
    // An added file that is wanted gets written anyway.
    if (!before && plan.wanted.has(path)) return
    if (!before) {
      // Anything but the exact content of an earlier run is the player's.
      if (added.get(path)?.has(onDisk)) plan.stale.add(path)
      else record.forget(path)
    } else if (onDisk === before.sha256) {
      record.forget(path)
    } else {
      plan.installed.delete(path)
    }
  })
  return leftoverFiles
}

function distinctBytes(files: ManifestFile[]) {
  const sizes = new Map(files.map(file => [file.sha256, file.size]))
  return [...sizes.values()].reduce((sum, size) => sum + size, 0)
}

async function expectedBytes(run: SyncRun, plan: SyncPlan): Promise<number> {
  let bytes = 0
  const counted = new Set<string>()
  for (const file of plan.toAssemble) {
    for (const chunk of file.chunks ?? []) {
      if (counted.has(chunk.sha256) || run.index.get(chunk.sha256)) continue
      counted.add(chunk.sha256)
      if (!(await hasChunkFile(run, chunk))) bytes += chunk.size
    }
  }
  for (const { sha256, size } of plan.wholeFiles) {
    if (counted.has(sha256) || plan.localCopies.has(sha256)) continue
    counted.add(sha256)
    bytes += size
  }
  return bytes
}
