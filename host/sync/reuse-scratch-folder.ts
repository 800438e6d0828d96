import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { blobsOf, type ManifestFile } from './content-manifest'
import { hashFile } from './hash'
import { scratchFolderName } from './install-folder'
import { runParallel } from './run-parallel'
import type { SyncRun } from './sync-run'

const filesAtOnce = 8

/**
 * Deletes what the scratch folder holds for other versions, and answers which whole files an
 * earlier run has left there, by their hashes.
 */
export async function reuseScratchFolder(
  { installDir, scratchDir, signal }: SyncRun,
  files: readonly ManifestFile[],
): Promise<Map<string, string>> {
  const whole = new Map<string, string>()
  const names = await readdir(scratchDir).catch(() => [])
  if (names.length === 0) return whole
  const blobs = new Set(files.flatMap(blobsOf))
  await runParallel(names, filesAtOnce, signal, async name => {
    if (signal.aborted) return
    const [, kind, sha256 = ''] = /^(?:(\w+)-)?(.+)$/.exec(name) ?? []
    const path = join(scratchFolderName, name)
    if (!blobs.has(sha256)) {
      await rm(join(installDir, path), { force: true }).catch(() => {})
    } else if (kind === 'file' || kind === 'moved') {
      if ((await hashFile(join(installDir, path)).catch(() => '')) === sha256)
        whole.set(sha256, path)
    }
  })
  return whole
}
