import { chmod, lstat, realpath } from 'node:fs/promises'
import { makeFolder } from './make-folder'
import { findOpenFolder } from './open-folder'
import { isForeign } from './windows-owners'

/**
 * Makes a folder for programs that this user will run, and lets nobody else in. On a disk where everybody may write,
 * somebody else may have put one of that name there, with programs of theirs.
 */
export async function claimFolder(folder: string): Promise<void> {
  await makeFolder(folder, 0o700)
  if (process.platform === 'win32') {
    if (await isForeign(folder)) throw new Error(openFolderText(folder))
    return
  }
  const found = await findOpenFolder(folder)
  // Behind a link that somebody else has made, it could be any folder of this player's.
  const isLink = (await lstat(folder)).isSymbolicLink()
  if (!isLink && (!found || found === (await realpath(folder)))) {
    await chmod(folder, 0o700).catch(() => {})
  }
  await requireClosed(folder)
}

/** Fails where other people of this computer could exchange what is in a folder. */
export async function requireClosed(folder: string): Promise<void> {
  const open = await findOpenFolder(folder)
  if (open) throw new Error(openFolderText(open))
}

export const openFolderText = (folder: string) =>
  `Other users of this computer can change what is in ${folder}, and could put any program there. Please choose another folder, or see to it that only you can change this one and all that is in it.`
