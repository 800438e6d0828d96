import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import { openFolderText } from '../files/claim-folder'
import { exists } from '../files/exists'
import { findOpenFolder } from '../files/open-folder'
import { readInstalledManifest, readMarks } from '../sync/install-folder'
import { installedPath } from '../sync/installed-path'
import { foldersOf } from '../sync/path-conflicts'
import type { SettingsStore } from './settings'

/**
 * Whether this launcher has filled an install folder. Anybody can hand out one that says of itself that it holds
 * the game, with any program in it, and a disk with such a folder may take the place of the player's own.
 */
export async function isFilledHere(settings: SettingsStore, installDir: string): Promise<boolean> {
  const mark = (await settings.getSettings()).filledFolders[installDir]
  // Older launchers left none: the next sync does.
  if (!mark) return mark === ''
  return (await readMarks(installDir)).includes(mark)
}

/**
 * What to tell a player if others may have exchanged a program in an install folder since this launcher filled it.
 * Nothing there is believed then until the next sync.
 */
export async function doubtIfOpen(
  settings: SettingsStore,
  installDir: string,
  program = installDir,
): Promise<string | undefined> {
  // On Windows no folder counts as open, and the game has thousands of files to look at.
  if (process.platform === 'win32') return undefined
  const places = new Set([installDir, program, ...(await movedParts(installDir))])
  const found = await Promise.all(Array.from(places, place => findOpenFolder(place)))
  const doubtful = found.filter(place => place !== undefined)
  const [away] = doubtful
  const isThere = await Promise.all(doubtful.map(exists))
  const open = doubtful.find((place, index) => isThere[index] || place === installDir)
  // The disk of a moved part may be away for now.
  if (!open) return away && `${away} is on a disk that isn't there. Connect it, then try again.`
  await settings.saveSettings({ filledFolders: { [installDir]: undefined } })
  return openFolderText(open)
}

/** Players move parts of the game to other disks, and leave links to them. */
async function movedParts(installDir: string): Promise<string[]> {
  const files = (await readInstalledManifest(installDir))?.files ?? []
  const paths = files.map(({ path }) => installedPath(path))
  const parts = new Set(paths.flatMap(path => [path, ...foldersOf(path)]))
  const places = [...parts].map(part => join(installDir, part))
  const found = await Promise.all(places.map(place => lstat(place).catch(() => undefined)))
  return places.filter((_, index) => found[index]?.isSymbolicLink())
}
