import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import { lstat, rm, writeFile } from 'node:fs/promises'
import { movePatiently } from './move-patiently'

/**
 * Streams new content into a file that a person chose. What stood there stays until all of it has
 * arrived; a broken transfer leaves nothing new behind. In a shared folder, somebody else may have put a link
 * there meanwhile, so none is followed.
 */
export async function replaceFile(path: string, content: AsyncIterable<Uint8Array>): Promise<void> {
  const found = await lstat(path).catch(() => undefined)
  // A device or a pipe takes the content itself; moving a file onto it would put it out of use.
  if (found && !found.isFile() && !found.isSymbolicLink()) {
    await writeFile(path, content, { flag: constants.O_WRONLY | (constants.O_NOFOLLOW ?? 0) })
    return
  }
  // Nor may others guess its name until then.
  const unfinished = `${path}.${randomBytes(4).toString('hex')}.part`
  try {
    await writeFile(unfinished, content, { flag: 'wx' })
    await movePatiently(unfinished, path)
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => {})
    throw error
  }
}
