import { chmod, lstat, mkdtemp, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { findForeignFolder, findOpenFolder } from './belongs-here'
import { makeFolder } from './make-folder'
import { windowsOwners } from './windows-owners'

/**
 * Makes a folder for programs that this user will run. On a disk where everybody may write, somebody else may
 * have put one of that name there, with programs of theirs.
 */
export async function claimFolder(folder: string): Promise<void> {
  await makeFolder(folder)
  // Some disks give all that is on them to one user: only a new folder tells whose this user's are there.
  const probe = await mkdtemp(join(folder, '.owner-'))
  const own = await lstat(probe)
  const foreign = await findForeign(folder, probe, own.uid).finally(() => rmdir(probe))
  if (foreign) {
    throw new Error(
      `${foreign} belongs to another user of this computer, who could put any program there. Please choose another folder.`,
    )
  }
  // Some disks have no rights: on them, all folders are open.
  if ((own.mode & 0o077) !== 0) return
  // What is made in it may be open to others: as a copy from such a disk is, or all in a folder of a group.
  await chmod(folder, 0o700).catch(() => {})
  const open = await findOpenFolder(folder)
  if (open) {
    throw new Error(
      `Other users of this computer may exchange what is in ${open}, and could put any program there. Please close it to them or choose another folder.`,
    )
  }
}

/**
 * A folder around one claimed earlier that somebody else has got hold of since. Not on Windows, where other users may
 * change what lies on most disks without owning it.
 */
export async function findTakenFolder(folder: string): Promise<string | undefined> {
  const foreign = process.platform === 'win32' ? undefined : await findForeignFolder(folder)
  // On a disk that gives all to one user, it can be claimed again.
  return (
    foreign &&
    claimFolder(folder).then(
      () => undefined,
      () => foreign,
    )
  )
}

async function findForeign(folder: string, probe: string, user: number) {
  if (process.platform !== 'win32') return findForeignFolder(folder, [process.getuid?.(), user])
  const [ours, owner] = await windowsOwners([probe, folder])
  return owner !== ours && owner !== 'here' ? folder : undefined
}
