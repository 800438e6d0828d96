import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { movePatiently } from '../files/move-patiently'
import type { ContentManifest, ManifestFile } from './content-manifest'
import { foldedPath } from './folded-path'
import { hashFile } from './hash'
import { holdsFile } from './holds-file'
import type { PlacedRecord } from './placed-record'

/**
 * Players put mods and notes among the installed files, and a new version may bring a file of the
 * same name. Theirs then stays beside it, under a name that the game doesn't read.
 */
export function playersFilesKeeper(
  installDir: string,
  installedPaths: readonly string[] | null,
  { entrypoint }: ContentManifest,
  record: PlacedRecord,
) {
  // A copy of the game without its manifest: all that lies there is an earlier version.
  const isAllOurs = !installedPaths && entrypoint && existsSync(join(installDir, entrypoint))
  const installed = new Set(installedPaths?.map(foldedPath))

  /** Before the files are announced: whatever stands there then is taken for the game's. */
  return async (files: readonly ManifestFile[]) => {
    if (isAllOurs) return
    for (const { path, sha256 } of files) {
      const target = join(installDir, path)
      if (installed.has(foldedPath(path)) || record.changed.has(path) || !holdsFile(target))
        continue
      const onDisk = await hashFile(target).catch(() => '')
      if (onDisk === sha256 || record.added.get(path)?.has(onDisk)) continue
      const kept = freeName(target)
      await movePatiently(target, kept)
      console.warn(`[sync] ${path} wasn't the game's, and is now ${kept}`)
    }
  }
}

function freeName(target: string): string {
  const name = `${target}.yours`
  let free = name
  for (let count = 2; existsSync(free); count++) free = `${name}-${count}`
  return free
}
