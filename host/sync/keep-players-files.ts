import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { movePatiently } from '../files/move-patiently'
import type { ContentManifest, ManifestFile } from './content-manifest'
import { foldedPath } from './folded-path'
import { hashBytes, hashFile } from './hash'
import { holdsFile } from './holds-file'
import type { PlacedRecord } from './placed-record'
import type { SyncRun } from './sync-run'

/**
 * Players put mods and notes among the installed files, and a new version may bring a file of the
 * same name. Theirs then stays beside it, under a name that the game doesn't read.
 */
export function playersFilesKeeper(
  { installDir, signal }: SyncRun,
  installedPaths: readonly string[] | null,
  { entrypoint }: ContentManifest,
  record: PlacedRecord,
  localCopies: Map<string, string>,
) {
  const installed = new Set((installedPaths ?? [entrypoint ?? '']).map(foldedPath))
  /** A copy of the game that lost its manifest has large files of an earlier version. */
  const isEarlierVersion = (file: ManifestFile) =>
    !installedPaths && sharesChunk(file, join(installDir, file.path)).catch(() => false)

  /** Before the files are announced: whatever stands there then is taken for the game's. */
  return async (files: readonly ManifestFile[]) => {
    for (const file of files) {
      signal.throwIfAborted()
      const { path, sha256 } = file
      const target = join(installDir, path)
      if (installed.has(foldedPath(path)) || record.changed.has(path) || !holdsFile(target))
        continue
      const onDisk = await hashFile(target).catch(() => '')
      if (onDisk === sha256 && !localCopies.has(sha256)) localCopies.set(sha256, path)
      if (onDisk === sha256 || record.added.get(path)?.has(onDisk)) continue
      if (await isEarlierVersion(file)) continue
      const kept = freeName(target)
      await movePatiently(target, kept)
      console.warn(`[sync] ${path} wasn't the game's, and is now ${kept}`)
    }
  }
}

async function sharesChunk({ chunks = [] }: ManifestFile, path: string): Promise<boolean> {
  const onDisk = await open(path)
  try {
    const { size: sizeOnDisk } = await onDisk.stat()
    let offset = 0
    for (const { sha256, size } of chunks) {
      if (offset + size > sizeOnDisk) return false
      const bytes = new Uint8Array(size)
      await onDisk.read(bytes, 0, size, offset)
      if ((await hashBytes(bytes)) === sha256) return true
      offset += size
    }
    return false
  } finally {
    await onDisk.close()
  }
}

function freeName(target: string): string {
  const name = `${target}.yours`
  let free = name
  for (let count = 2; existsSync(free); count++) free = `${name}-${count}`
  return free
}
