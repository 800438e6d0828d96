import { isFileNameComponent } from '../files/file-name-component'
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

/** Refuses a manifest that would read or write outside the install folder. */
export function requireConfinedManifest(manifest: ContentManifest, installDir: string) {
  const refuse = (what: string) => {
    throw new Error(`The content manifest can't be installed into ${installDir}: ${what}`)
  }
  if (!Array.isArray(manifest?.files)) refuse('it lists no files')
  const { entrypoint } = manifest
  if (typeof (entrypoint ?? '') !== 'string') refuse('it names no program')
  for (const file of manifest.files) {
    if (!staysInside(file.path, installDir)) refuse(`"${file.path}" leads out of the folder`)
    if (isReservedPath(file.path)) refuse(`"${file.path}" is no name for a file`)
    if (!isPlainMode(file.mode)) refuse(`"${file.path}" has the mode ${file.mode}`)
    // Hashes become names in the scratch folder.
    const hashes = [file.sha256, ...(file.chunks ?? []).map(chunk => chunk.sha256)]
    if (file.bundle) hashes.push(file.bundle.sha256)
    for (const hash of hashes) {
      if (typeof hash !== 'string' || !isFileNameComponent(hash)) {
        refuse(`"${file.path}" has the hash "${hash}"`)
      }
    }
  }
}

/** Windows takes such names for devices, or for streams hidden behind another file. */
const isReservedPath = (path: string) =>
  /:|(^|[/\\])(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³])\s*(\.[^/\\]*)?([/\\]|$)/i.test(path)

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
