import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { blobsOf, type ManifestFile } from './content-manifest'
import { hashFile } from './hash'
import { scratchFolderName, stoppedManifestName } from './install-folder'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

const filesAtOnce = 8

/**
 * Deletes what the scratch folder holds for other versions only. Answers where whole files are, by
 * their hashes, that a stopped run had made there and not yet put in place.
 */
export async function reuseScratchFolder(
  { scratchDir, signal }: SyncRun,
  files: readonly ManifestFile[],
): Promise<Map<string, string>> {
  const whole = new Map<string, string>()
  const names = await readdir(scratchDir).catch(() => [])
  if (names.length === 0) return whole
  const blobs = new Set(files.flatMap(blobsOf))
  await runParallel(names, filesAtOnce, signal, async name => {
    if (signal.aborted || name === stoppedManifestName) return
    const [, kind, sha256 = ''] = /^(?:(\w+)-)?(.+)$/.exec(name) ?? []
    const path = join(scratchDir, name)
    if (!blobs.has(sha256)) {
      await rm(path, { force: true }).catch(() => {})
    } else if (kind === 'file' || kind === 'moved') {
      const onDisk = await hashFile(path).catch(() => '')
      if (onDisk === sha256) whole.set(sha256, join(scratchFolderName, name))
    }
  })
  return whole
}
