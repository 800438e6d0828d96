import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstallState } from '../../bridge/types/sync'
import { writeFileAtomically } from '../files/atomic-write'
import type { ContentManifest } from './content-manifest'

/** What the sync keeps in an install folder beside the content. */

const installedManifestName = '.qzmanifest.json'
const progressFileName = '.qzsync-progress.json'
export const scratchFolderName = '.qzchunks'

export type SyncProgressFile = {
  /** The version being installed. */
  version: string
  /** The hash of every file that the unfinished run has put in place, by path. */
  placed: Record<string, string>
  /**
   * Paths where the disk may hold something else than the installed manifest says, with the hashes
   * of what unfinished runs have added or were about to. Empty where something stood before.
   */
  unsettled?: Record<string, string>
}

export async function readInstalledManifest(installDir: string): Promise<ContentManifest | null> {
  const manifest = await readJson<ContentManifest>(join(installDir, installedManifestName))
  return Array.isArray(manifest?.files) ? manifest : null
}

export function writeInstalledManifest(installDir: string, manifest: ContentManifest) {
  return writeJsonAtomically(join(installDir, installedManifestName), manifest)
}

export async function readSyncProgressFile(installDir: string): Promise<SyncProgressFile | null> {
  const record = await readJson<SyncProgressFile>(join(installDir, progressFileName))
  return record && typeof record.placed === 'object' && record.placed ? record : null
}

export function writeSyncProgressFile(installDir: string, record: SyncProgressFile) {
  return writeJsonAtomically(join(installDir, progressFileName), record)
}

export async function removeSyncProgressFile(installDir: string) {
  await rm(join(installDir, progressFileName)).catch(() => {})
}

function writeJsonAtomically(path: string, value: unknown) {
  return writeFileAtomically(path, JSON.stringify(value), `${path}.tmp-${process.pid}`)
}

export async function readInstallState(installDir: string): Promise<InstallState> {
  const manifest = await readInstalledManifest(installDir)
  return {
    installed: manifest !== null,
    installedVersion: manifest?.version ?? null,
    fileCount: manifest?.files.length ?? 0,
  }
}

async function readJson<T>(path: string): Promise<T | null> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return null
  }
}
