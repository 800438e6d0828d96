import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstallState } from '../../bridge/types/sync'
import { isPlainObject } from '../../course/catalogs/json-value'
import { writeFileAtomically } from '../files/atomic-write'
import { makeFolder } from '../files/make-folder'
import { readJson } from '../files/read-json'
import type { ContentManifest } from './content-manifest'

/** What the sync keeps in an install folder beside the content. */

export const installedManifestName = '.qzmanifest.json'
const progressFileName = '.qzsync-progress.json'
export const scratchFolderName = '.qzchunks'
export const stoppedManifestName = 'manifest.json'

export type SyncProgressFile = {
  /** The version being installed. */
  version: string
  /** The hash of every file that the unfinished run has put in place, by path. */
  placed: Record<string, string>
  /** What else unfinished runs have done; `PlacedRecord` tells more. */
  added?: Record<string, string[]>
  changed?: string[]
}

export const readInstalledManifest = (installDir: string) =>
  readManifest(join(installDir, installedManifestName))

/** Describes every file that unfinished runs may have put in place. */
export const readStoppedManifest = (installDir: string) =>
  readManifest(join(installDir, scratchFolderName, stoppedManifestName))

async function readManifest(path: string): Promise<ContentManifest | null> {
  const manifest = (await readJson(path)) as ContentManifest | null | undefined
  if (!Array.isArray(manifest?.files)) return null
  return { ...manifest, files: manifest.files.filter(file => isText(file?.path)) }
}

export function writeInstalledManifest(installDir: string, manifest: ContentManifest) {
  return writeJsonAtomically(join(installDir, installedManifestName), manifest)
}

export async function writeStoppedManifest(installDir: string, manifest: ContentManifest) {
  const folder = join(installDir, scratchFolderName)
  await makeFolder(folder)
  await writeJsonAtomically(join(folder, stoppedManifestName), manifest)
}

export async function readSyncProgressFile(installDir: string): Promise<SyncProgressFile | null> {
  const path = join(installDir, progressFileName)
  const record = (await readJson(path)) as SyncProgressFile | null | undefined
  if (!isPlainObject(record?.placed)) return null
  const { version, placed, added, changed } = record
  return {
    version,
    placed: keepWhere(placed, isText),
    added: keepWhere(isPlainObject(added) ? added : {}, isTextList),
    changed: isTextList(changed) ? changed : [],
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'
const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(isText)

function keepWhere<T>(record: Record<string, unknown>, holds: (value: unknown) => value is T) {
  const kept = Object.entries(record).filter((entry): entry is [string, T] => holds(entry[1]))
  return Object.fromEntries(kept)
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
