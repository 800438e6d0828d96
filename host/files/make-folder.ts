import { chmod, chown, mkdir, stat } from 'node:fs/promises'
import { dirname } from 'node:path'

/**
 * Makes a folder in a place that a player has chosen, with its parents, and answers whether it was missing. The
 * runtime's own recursive `mkdir` never ends where a system refuses new folders as if the parent were missing, as in
 * `/proc`.
 */
export function makeFolder(folder: string): Promise<boolean> {
  const made = beingMade.get(folder) ?? make(folder).finally(() => beingMade.delete(folder))
  beingMade.set(folder, made)
  return made
}

/** Until a new folder is shared like its parent, one that is made in it would take after the wrong rights. */
const beingMade = new Map<string, Promise<boolean>>()

async function make(folder: string): Promise<boolean> {
  if (await isFolder(folder)) return false
  const parent = dirname(folder)
  if (parent !== folder) await makeFolder(parent)
  try {
    await mkdir(folder)
  } catch (error) {
    // Somebody else may have been faster.
    if (await isFolder(folder)) return false
    throw error
  }
  await shareLike(parent, folder).catch(() => {})
  return true
}

/** Whoever may write to the folder around it may write here, too: each of a family can update their game. */
async function shareLike(parent: string, folder: string) {
  const { mode, gid } = await stat(parent)
  // In a sticky folder, such as the one for temporary files, what people make stays their own.
  const ofOthers = mode & 0o1000 ? 0 : mode & 0o022
  if (ofOthers === 0) return
  await chown(folder, -1, gid).catch(() => {})
  await chmod(folder, (await stat(folder)).mode | ofOthers)
}

const isFolder = (path: string) =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
