import { chmodSync, readdirSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as letOthersWork } from 'node:timers/promises'
import type { ManifestFile } from './content-manifest'
import { setAside } from './download/download'
import { scratchFolderName } from './install-folder'
import { findUnfinishedName, isTemporaryName } from './place-file'

/** Plain file calls take far less time than waits for each; these many hold nothing up. */
const atOnce = 500

/**
 * Finds files that should be in place but are missing or of another size. What is only wrong in
 * its permission bits is set right on the way.
 */
export async function findDamagedFiles(
  installDir: string,
  files: readonly ManifestFile[],
): Promise<Set<string>> {
  const damaged = new Set<string>()
  for (const [index, { path, size, mode }] of files.entries()) {
    if (index % atOnce === 0) await letOthersWork()
    const target = join(installDir, path)
    try {
      const found = statSync(target)
      if (!found.isFile() || found.size !== size) damaged.add(path)
      else if (typeof mode === 'number' && ((found.mode ^ mode) & 0o777) !== 0)
        setMode(target, mode)
    } catch {
      damaged.add(path)
    }
  }
  return damaged
}

function setMode(target: string, mode: number) {
  if (process.platform === 'win32') return
  try {
    chmodSync(target, mode)
  } catch {
    // Some volumes have no permission bits.
  }
}

/** Deletes what killed runs were writing beside these paths, but for downloads that can go on. */
export async function sweepTemporaryFiles(installDir: string, paths: Iterable<string>) {
  const folders = new Set(['.', scratchFolderName, ...Array.from(paths, dirname)])
  let swept = 0
  for (const folder of folders) {
    if (swept++ % atOnce === 0) await letOthersWork()
    try {
      for (const entry of readdirSync(join(installDir, folder), { withFileTypes: true })) {
        if (!entry.isFile() || !isTemporaryName(entry.name)) continue
        const path = join(installDir, folder, entry.name)
        const unfinished = findUnfinishedName(entry.name)
        if (unfinished) await setAside(path, join(installDir, scratchFolderName, unfinished))
        else rmSync(path, { force: true })
      }
    } catch {
      // Not there yet, or in use: the next run tries again.
    }
  }
}
