import { realpath, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherSettings } from '../../bridge/types/settings'
import { addTo } from '../../course/basics/add-to'
import { resolveInside } from '../files/resolve-inside'
import { type ContentManifest, requireConfinedManifest } from './content-manifest'
import {
  doubtedVersion,
  readInstalledManifest,
  readStoppedManifest,
  removeInstalledManifest,
  scratchFolderName,
  writeStoppedManifest,
  writeSyncProgressFile,
} from './install-folder'
import { installedPath } from './installed-path'

/**
 * Whether this launcher has filled an install folder. Anybody can hand out one that says of itself that it holds
 * the game, with any program in it.
 */
export const isFilledHere = ({ filledFolders }: LauncherSettings, installDir: string) =>
  // Older launchers noted none, and had filled the one in the settings.
  filledFolders?.includes(installDir) ?? true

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
    version: doubtedVersion,
    placed: {},
    added: Object.fromEntries(added),
  })
  await writeStoppedManifest(installDir, { version: doubtedVersion, files })
  await removeInstalledManifest(installDir)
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
