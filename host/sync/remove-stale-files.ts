import { lstat, rm } from 'node:fs/promises'
import { resolve } from 'node:path'
import { foldedPath } from './folded-path'

/**
 * Deletes files that the new version no longer lists. Where the disk ignores case, a file whose
 * name changed only in case is still the new version's.
 */
export async function removeStaleFiles(
  installDir: string,
  stale: Iterable<string>,
  wanted: Iterable<string>,
): Promise<number> {
  const wantedByName = new Map([...wanted].map(path => [foldedPath(path), path]))
  let deleted = 0
  for (const path of stale) {
    const target = resolve(installDir, path)
    const twin = wantedByName.get(foldedPath(path))
    if (twin !== undefined && (await isSameFile(target, resolve(installDir, twin)))) continue
    await rm(target, { force: true }).catch(() => {})
    deleted++
  }
  return deleted
}

async function isSameFile(a: string, b: string) {
  try {
    const [one, other] = await Promise.all([lstat(a, { bigint: true }), lstat(b, { bigint: true })])
    return one.ino === other.ino && one.dev === other.dev
  } catch {
    return false
  }
}
