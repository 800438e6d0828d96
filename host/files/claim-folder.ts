import { lstat, mkdtemp, realpath, rmdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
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
  const [own, found] = await Promise.all([lstat(probe), lstat(folder)])
  const [ours, owner] =
    process.platform === 'win32' ? await windowsOwners([probe, folder]) : [own.uid, found.uid]
  await rmdir(probe)
  if (owner !== ours && owner !== 'here') {
    throw new Error(
      `${folder} belongs to another user of this computer, who could put any program there. Please choose another folder.`,
    )
  }
  // Some disks have no rights: on them, all folders are open.
  if ((own.mode & 0o077) !== 0) return
  for (let at = await realpath(folder); at !== dirname(at); ) {
    at = dirname(at)
    const { mode } = await lstat(at)
    if ((mode & 0o1002) === 0o002) {
      throw new Error(
        `All users of this computer may exchange what is in ${at}, and could put any program there. Please close it to them or choose another folder.`,
      )
    }
  }
}
