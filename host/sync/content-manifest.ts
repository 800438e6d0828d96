import { isFileNameComponent, isReservedName } from '../files/file-name-component'
import { resolveInside } from '../files/resolve-inside'

export type ManifestChunk = { sha256: string; size: number }

export type ManifestFile = {
  /** Relative to the install folder; the identity of a file. */
  path: string
  sha256: string
  size: number
  /** Permission bits, set everywhere but on Windows. */
  mode?: number
  /** The file cut into consecutive pieces. */
  chunks?: ManifestChunk[]
  /** Where the file also stands inside a blob of many small files. */
  bundle?: { sha256: string; offset: number }
}

export type BundleInfo = { sha256: string; files: number; size: number }

/** One version of the game or the editor project. Every file, chunk and bundle is a blob. */
export type ContentManifest = {
  version: string
  /** The program to start, relative to the install folder. */
  entrypoint?: string
  files: ManifestFile[]
  bundles?: BundleInfo[]
}

/** Refuses a manifest that can't be read, or would read or write outside the install folder. */
export function requireConfinedManifest(manifest: ContentManifest, installDir: string) {
  const refuse = (what: string) => {
    throw new Error(`The content manifest can't be installed into ${installDir}: ${what}`)
  }
  if (!Array.isArray(manifest?.files)) refuse('it lists no files')
  const { entrypoint } = manifest
  if (typeof (entrypoint ?? '') !== 'string') refuse('it names no program')
  if (!isListOf(manifest.bundles, isBlob)) refuse('its bundles are unreadable')
  for (const [index, file] of manifest.files.entries()) {
    if (!isRecord(file)) refuse(`its file ${index + 1} is unreadable`)
    if (!staysInside(file.path, installDir)) refuse(`"${file.path}" leads out of the folder`)
    if (file.path.split(/[/\\]/).some(isReservedName))
      refuse(`"${file.path}" is no name for a file`)
    if (!isPlainMode(file.mode)) refuse(`"${file.path}" has the mode ${file.mode}`)
    if (!isBlob(file) || !isListOf(file.chunks, isBlob) || !isRecord(file.bundle ?? {})) {
      refuse(`"${file.path}" can't be put together`)
    }
    // Hashes become names in the scratch folder.
    for (const hash of blobsOf(file)) {
      if (typeof hash !== 'string' || !isFileNameComponent(hash)) {
        refuse(`"${file.path}" has the hash "${hash}"`)
      }
    }
  }
}

/** The hashes of all blobs that a file can be made from. */
export function blobsOf({ sha256, chunks, bundle }: ManifestFile): string[] {
  const hashes = [sha256, ...(chunks ?? []).map(chunk => chunk.sha256)]
  return bundle ? [...hashes, bundle.sha256] : hashes
}

const isRecord = (value: unknown) => typeof value === 'object' && value !== null
const isBlob = (value: unknown) =>
  isRecord(value) && typeof (value as ManifestChunk).size === 'number'
const isListOf = (list: unknown, holds: (value: unknown) => boolean) =>
  (list ?? null) === null || (Array.isArray(list) && list.every(holds))

/** A program that runs with its owner's rights has no place in a game. */
const isPlainMode = (mode: unknown) =>
  mode === undefined ||
  mode === null ||
  (Number.isInteger(mode) && ((mode as number) & 0o7000) === 0)

export function staysInside(path: unknown, installDir: string): path is string {
  if (typeof path !== 'string' || /^([/\\]|[a-z]:)/i.test(path)) return false
  // Manifests list thousands of files, and resolving a path is slow.
  if (!path.includes('..') && /[^./\\]/.test(path)) return true
  return resolveInside(installDir, path) !== undefined
}
