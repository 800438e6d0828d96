import { lstat, mkdtemp, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { makeFolder } from './make-folder'

/**
 * Makes a folder for programs that this user will run. On a disk where everybody may write, somebody else may
 * have put one of that name there, with programs of theirs.
 */
export async function claimFolder(folder: string): Promise<void> {
  await makeFolder(folder)
  // Some disks give all that is on them to one user: only a new folder tells whose this user's are there.
  const probe = await mkdtemp(join(folder, '.owner-'))
  const [own, found] = await Promise.all([lstat(probe), lstat(folder)])
  await rmdir(probe)
  if (found.uid === own.uid) return
  throw new Error(
    `${folder} belongs to another user of this computer, who could put any program there. Please choose another folder.`,
  )
}
