import type { Stats } from 'node:fs'
import { lstat, readlink, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join, relative } from 'node:path'
import { exists } from './exists'
import { otherPeople } from './other-people'
import { readTable } from './read-table'
import { resolveInside } from './resolve-inside'
import { mayChange, mayEnter, rightsOfOthers } from './rights-of-others'
import { areForeign } from './windows-owners'

/**
 * The first folder on the way to a place in which other people of this computer could exchange something for theirs,
 * such as the program that lies there. With `onceGone`, also one where they could do so after the place was deleted.
 * With `anyOwner`, the owner of a place that the player has chosen is trusted. None on Windows, where other users may
 * change what lies on most disks.
 */
export async function findOpenFolder(
  place: string,
  { onceGone = false, anyOwner = false } = {},
): Promise<string | undefined> {
  if (process.platform === 'win32') return undefined
  const people = await otherPeople()
  if (!people.areHere) return undefined
  // Once it is there, it may be anybody's.
  if (!(await exists(place))) return place
  // In some containers, the system's own folders are not root's.
  const trusted = [process.getuid?.(), (await lstat('/')).uid]
  const home = await realpath(homedir()).catch(() => homedir())
  const seenTwice = await foldersSeenTwice()
  let closed: string | undefined
  for await (const { at, found, isPlace } of stepsTo(place)) {
    // Where nobody else gets, rights don't matter: many disks have none.
    const isClosed = closed !== undefined && resolveInside(closed, at) && !seenTwice.includes(at)
    const rights = isClosed || found.isSymbolicLink() ? 0 : await rightsOfOthers(people, at, found)
    if (!isClosed) closed = rights & mayEnter ? undefined : at
    // In a sticky folder everybody has entries of their own: nobody can exchange the next step, but add to the place.
    const isSticky = (found.mode & 0o1000) !== 0 && !onceGone && !isPlace
    const isForeign = !anyOwner && !trusted.includes(found.uid)
    const isOpen = isForeign || (rights & mayChange && !isSticky)
    // Whoever has hold of what is around the home, such as a relative's disk, has all of this player's anyway.
    if (isOpen && !resolveInside(at, home)) return at
  }
  return undefined
}

/** For each program that was found in a usual place, whether somebody else could have put it there. */
export const areOpenToOthers = (places: readonly string[]): Promise<boolean[]> =>
  process.platform === 'win32' ? areForeign(places) : Promise.all(places.map(isOpenToOthers))

/** What lies beside a program is loaded with it. */
const isOpenToOthers = async (program: string) =>
  (await findOpenFolder(program)) !== undefined ||
  (await findOpenFolder(dirname(await realpath(program)))) !== undefined

/** From the root through each folder and link, as whoever exchanges one of them decides where the way ends. */
async function* stepsTo(
  place: string,
): AsyncGenerator<{ at: string; found: Stats; isPlace: boolean }> {
  const names = place.split('/')
  for (let at = '/'; names.length > 0; ) {
    at = join(at, names.shift()!)
    const found = await lstat(at)
    yield { at, found, isPlace: names.length === 0 }
    if (!found.isSymbolicLink()) continue
    const target = await readlink(at)
    names.unshift(...target.split('/'))
    at = isAbsolute(target) ? '/' : dirname(at)
  }
}

/** Folders that also appear elsewhere: others may get there without passing those above. */
async function foldersSeenTwice(): Promise<string[]> {
  const lines = await readTable('/proc/self/mountinfo', ' ')
  const mounts = lines.map(([, , disk, ...places]) => {
    const [root = '', at = ''] = places.map(place => place.replaceAll('\\040', ' '))
    return { disk, root, at }
  })
  return mounts.flatMap(mount =>
    mounts
      .filter(other => other !== mount && other.disk === mount.disk)
      .filter(({ root }) => root === mount.root || resolveInside(mount.root, root))
      .flatMap(({ root, at }) => [join(mount.at, relative(mount.root, root)), at]),
  )
}
