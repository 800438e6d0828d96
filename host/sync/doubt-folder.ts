import { lstat, readdir, realpath, rm, unlink } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { addTo } from '../../course/basics/add-to'
import { dropLink } from '../files/drop-link'
import { exists } from '../files/exists'
import { requireInside } from '../files/require-inside'
import { resolveInside } from '../files/resolve-inside'
import { type ContentManifest, requireConfinedManifest } from './content-manifest'
import {
  isRecord,
  readInstalledManifest,
  readStoppedManifest,
  removeInstalledManifest,
  type SyncProgressFile,
  scratchFolderName,
  writeStoppedManifest,
  writeSyncProgressFile,
} from './install-folder'
import { installedPath } from './installed-path'
import { keepBeside } from './keep-players-files'
import { foldersOf } from './path-conflicts'
import { isTemporaryName } from './place-file'

/**
 * Turns what a folder says of itself into hints for the next sync, which hashes each file that they name. So a copy
 * of the game saves its download, and only the files that it came with are ever taken back.
 */
export async function doubtFolder(installDir: string): Promise<void> {
  const root = await realpath(installDir).catch(() => installDir)
  const isInside = async (path: string) => {
    const place = await realpath(join(installDir, path)).catch(() => root)
    return resolveInside(root, place) !== undefined
  }
  const files: ContentManifest['files'] = []
  const added = new Map<string, string[]>()
  for (const manifest of [
    await readInstalledManifest(installDir),
    await readStoppedManifest(installDir),
  ]) {
    for (const file of isConfined(manifest, installDir) ? manifest.files : []) {
      const path = installedPath(file.path)
      if (!(await isInside(path))) continue
      files.push({ ...file, path })
      addTo(added, path, file.sha256)
    }
  }
  await rm(join(installDir, scratchFolderName), { recursive: true, force: true })
  await writeSyncProgressFile(installDir, {
    version: '',
    isDoubted: true,
    placed: {},
    added: Object.fromEntries(added),
  })
  await writeStoppedManifest(installDir, { version: '', files })
  await removeInstalledManifest(installDir)
}

/**
 * Before each sync writes there, until one has completed: players move parts of the game to other disks, but a link
 * in somebody else's folder may lead anywhere. And the game runs any program, library and package that lies there, so
 * only what is its own keeps its name. Under the new ones, `earlier` still tells what the folder came with: the sync
 * uses that, then deletes it.
 */
export async function clearDoubts(
  installDir: string,
  { files, entrypoint }: ContentManifest,
  earlier: SyncProgressFile,
) {
  const paths = files.map(file => installedPath(file.path))
  // The editor project's own courses lie there.
  const folders = new Set(['Plugins', ...paths.flatMap(path => [...foldersOf(path)])])
  for (const folder of folders) {
    const place = join(installDir, folder)
    if (await exists(place)) await requireInside(installDir, place)
  }
  // The editor project has none, and holds the player's own courses.
  if (!entrypoint) return removeLinks(join(installDir, 'Saved'))
  const { placed, added = {} } = earlier
  const known = new Map(Object.entries(placed).map(([path, hash]) => [path, [hash]]))
  for (const [path, hashes] of Object.entries(added)) known.set(path, hashes)
  const own = new Set(paths)
  for (const entry of await readdir(installDir, { recursive: true, withFileTypes: true })) {
    const place = join(entry.parentPath, entry.name)
    const path = relative(installDir, place).replaceAll(sep, '/')
    const found = await lstat(place)
    if (found.isSymbolicLink()) {
      await unlink(place)
    } else if (
      found.isFile() &&
      (found.nlink > 1 || !own.has(path)) &&
      !isRecord(path) &&
      !isTemporaryName(entry.name)
    ) {
      // Under another name, somebody else could still change it. But it may also be a Windows disk's short one.
      const suffix = (await keepBeside(place)).slice(place.length)
      const hashes = known.get(path)
      if (hashes) added[path + suffix] = hashes
    }
  }
  await writeSyncProgressFile(installDir, earlier)
}

/** In the folder that the launcher and the editor write to, they would lead what is written and deleted elsewhere. */
async function removeLinks(folder: string) {
  await dropLink(folder)
  if (!(await exists(folder))) return
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (entry.isSymbolicLink()) await unlink(join(entry.parentPath, entry.name))
  }
}

function isConfined(
  manifest: ContentManifest | null,
  installDir: string,
): manifest is ContentManifest {
  try {
    requireConfinedManifest(manifest as ContentManifest, installDir)
    return true
  } catch {
    return false
  }
}
