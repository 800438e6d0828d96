import { lstat, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstallState } from '../../bridge/types/sync'
import { isPlainObject } from '../../course/catalogs/json-value'
import { writeFileAtomically } from '../files/atomic-write'
import { longestText } from '../network/http-request'
import type { ContentManifest } from './content-manifest'

/** What the sync keeps in an install folder beside the content. */

const installedManifestName = '.qzmanifest.json'
const progressFileName = '.qzsync-progress.json'
const markName = '.qzmark'
export const scratchFolderName = '.qzchunks'
export const stoppedManifestName = 'manifest.json'

export const isRecord = (path: string) => path.startsWith('.qz')

export type SyncProgressFile = {
  /** The version being installed. */
  version: string
  /** Until the first complete sync of a folder that somebody else may have filled. */
  isDoubted?: boolean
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
  const manifest = await readJson<ContentManifest>(path)
  if (!Array.isArray(manifest?.files)) return null
  return { ...manifest, files: manifest.files.filter(file => isText(file?.path)) }
}

export function writeInstalledManifest(installDir: string, manifest: ContentManifest) {
  return writeJsonAtomically(join(installDir, installedManifestName), manifest)
}

export const removeInstalledManifest = (installDir: string) =>
  rm(join(installDir, installedManifestName), { recursive: true, force: true })

export function writeStoppedManifest(installDir: string, manifest: ContentManifest) {
  return writeJsonAtomically(join(installDir, scratchFolderName, stoppedManifestName), manifest)
}

export async function readSyncProgressFile(installDir: string): Promise<SyncProgressFile | null> {
  const record = await readJson<SyncProgressFile>(join(installDir, progressFileName))
  if (!isPlainObject(record?.placed)) return null
  const { version, isDoubted, placed, added, changed } = record
  return {
    version,
    isDoubted: isDoubted === true,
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

async function writeJsonAtomically(path: string, value: unknown) {
  const text = JSON.stringify(value)
  // It would not be read again, and what it tells be forgotten.
  if (Buffer.byteLength(text) > longestText) throw new Error(`${path} would be too long.`)
  await writeFileAtomically(path, text, `${path}.tmp-${process.pid}`)
}

/**
 * What tells a folder that this launcher has filled from any other at the same path. Each launcher has a mark of its
 * own there: players carry the game on a disk from one computer to another.
 */
export async function readMarks(installDir: string): Promise<string[]> {
  const path = join(installDir, markName)
  // Somebody else's could be a link to the player's own, or a pipe.
  const found = await lstat(path).catch(() => undefined)
  if (!found?.isFile() || found.size > 1000) return []
  const text = await readFile(path, 'utf8').catch(() => '')
  return text.split('\n')
}

/** Whoever could read it could hand out a folder with the same one. */
export async function addMark(installDir: string, mark: string) {
  const path = join(installDir, markName)
  const marks = [mark, ...(await readMarks(installDir))].slice(0, 20)
  await rm(path, { recursive: true, force: true })
  await writeFile(path, marks.join('\n'), { flag: 'wx', mode: 0o600 })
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
    // A folder that was copied from somebody may hold a pipe or whatever else, and reading that would never end.
    const found = await stat(path)
    if (!found.isFile() || found.size > longestText) return null
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return null
  }
}
