import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { UpdateCheck } from '../../bridge/types/sync'
import { ChunkIndex } from './chunk-index'
import { requireConfinedManifest } from './content-manifest'
import type { ContentSource } from './content-source'
import { readInstalledManifest, readSyncProgressFile } from './install-folder'
import { installedPath } from './installed-path'

/** Compares an install folder with the latest version and estimates the download. */
export async function checkContentUpdate(
  source: ContentSource,
  installDir: string,
  signal?: AbortSignal,
): Promise<UpdateCheck> {
  const manifest = await source.fetchManifest(signal)
  requireConfinedManifest(manifest, installDir)
  const installed = await readInstalledManifest(installDir)
  // What a stopped run has replaced is neither the old version nor the new one.
  const isHalfUpdated = (await readSyncProgressFile(installDir)) !== null
  const installedFiles = new Map(installed?.files.map(file => [installedPath(file.path), file]))
  // Virus scanners take it away, and players clear folders. An update brings back whatever is gone.
  const program = installed?.entrypoint
  if (program && !existsSync(join(installDir, program)))
    installedFiles.delete(installedPath(program))
  const latestPaths = new Set(manifest.files.map(file => installedPath(file.path)))
  const changed = manifest.files.filter(
    file => installedFiles.get(installedPath(file.path))?.sha256 !== file.sha256,
  )
  const removedFiles = [...installedFiles.keys()].filter(path => !latestPaths.has(path)).length

  const onDisk = new Set<string>()
  const index = new ChunkIndex()
  for (const file of installedFiles.values()) {
    onDisk.add(file.sha256)
    index.setFile(file)
  }

  let downloadBytes = 0
  const counted = new Set<string>()
  const countOnce = ({ sha256, size }: { sha256: string; size: number }) => {
    if (!counted.has(sha256)) downloadBytes += size
    counted.add(sha256)
  }
  for (const file of changed) {
    if (onDisk.has(file.sha256) || counted.has(file.sha256)) continue
    if (index.shouldAssemble(file)) {
      counted.add(file.sha256)
      for (const chunk of file.chunks ?? []) if (!index.get(chunk.sha256)) countOnce(chunk)
    } else {
      countOnce(file)
    }
  }

  const installedVersion = installed?.version ?? null
  return {
    installedVersion,
    latestVersion: manifest.version,
    hasUpdate:
      isHalfUpdated ||
      installedVersion !== manifest.version ||
      changed.length > 0 ||
      removedFiles > 0,
    changedFiles: changed.length,
    removedFiles,
    downloadBytes,
  }
}
