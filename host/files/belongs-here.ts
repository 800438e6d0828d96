import { lstat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { windowsOwners } from './windows-owners'

/**
 * Whether a folder, and each around it, belongs to this user or to the system. Any user may put one into a usual
 * place, such as the root of a disk, with programs of theirs.
 */
export async function belongsHere(folder: string): Promise<boolean> {
  const folders = [folder]
  for (let at = folder; at !== dirname(at); folders.push(at)) at = dirname(at)
  if (process.platform === 'win32') {
    return (await windowsOwners(folders)).every(owner => owner === 'here')
  }
  const found = await Promise.all(folders.map(at => lstat(at)))
  return found.every(({ uid }) => uid === 0 || uid === process.getuid?.())
}
