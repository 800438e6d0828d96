import { lstat, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import { isSharedGroup } from './shared-group'
import { windowsOwners } from './windows-owners'

/** The folders that a path leads through, as it is written and as its links lead. */
async function foldersOnTheWay(folder: string): Promise<string[]> {
  // Whoever has hold of this one, such as a relative on whose disk it lies, has all of this player's anyway.
  const aroundHome = dirname(homedir())
  const folders = new Set<string>()
  for (let at of [folder, await realpath(folder).catch(() => folder)]) {
    for (; at !== aroundHome && !folders.has(at); at = dirname(at)) folders.add(at)
  }
  return [...folders]
}

/**
 * For each place, a folder on the way to it that belongs neither to this user nor to the system. Any user may put one
 * into a usual place, such as the root of a disk, with programs of theirs.
 */
export async function findForeignFolders(
  places: readonly string[],
  ownUsers = [process.getuid?.()],
): Promise<(string | undefined)[]> {
  if (places.length === 0) return []
  const ways = await Promise.all(places.map(foldersOnTheWay))
  const folders = [...new Set(ways.flat())]
  const isOurs = await areOurs(folders, ownUsers)
  const foreign = new Set(folders.filter((_, index) => !isOurs[index]))
  return ways.map(way => way.find(at => foreign.has(at)))
}

export const findForeignFolder = async (
  place: string,
  ownUsers?: (number | undefined)[],
): Promise<string | undefined> => (await findForeignFolders([place], ownUsers))[0]

async function areOurs(folders: readonly string[], ownUsers: (number | undefined)[]) {
  if (process.platform === 'win32') {
    return (await windowsOwners(folders)).map(owner => owner === 'here')
  }
  // In some containers, the system's own folders are not root's.
  const { uid: system } = await lstat('/')
  const found = await Promise.all(folders.map(at => lstat(at)))
  return found.map(({ uid }) => [system, ...ownUsers].includes(uid))
}

/**
 * A folder on the way to a place whose entries other users may exchange for theirs, or, once the place is gone, put
 * in its stead.
 */
export async function findOpenFolder(
  folder: string,
  { onceGone = false } = {},
): Promise<string | undefined> {
  for (const at of await foldersOnTheWay(folder)) {
    const found = await lstat(at)
    // In a sticky folder everybody has entries of their own.
    if (found.isSymbolicLink() || (!onceGone && (found.mode & 0o1000) !== 0)) continue
    const isOpenToGroup = (found.mode & 0o020) !== 0 && (await isSharedGroup(found.gid))
    if (isOpenToGroup || (found.mode & 0o002) !== 0) return at
  }
  return undefined
}
