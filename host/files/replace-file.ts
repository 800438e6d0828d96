import { randomBytes } from 'node:crypto'
import { realpath, rm, stat, writeFile } from 'node:fs/promises'
import { movePatiently } from './move-patiently'

/**
 * Streams new content into a file that a person chose. What stood there stays until all of it has
 * arrived; a broken transfer leaves nothing new behind.
 */
export async function replaceFile(path: string, content: AsyncIterable<Uint8Array>): Promise<void> {
  const target = await realpath(path).catch(() => path)
  const found = await stat(target).catch(() => undefined)
  // A device or a pipe takes the content itself; moving a file onto it would put it out of use.
  if (found && !found.isFile()) {
    await writeFile(target, content)
    return
  }
  // In a shared temporary folder, others could lay a link where they expect the next file.
  const unfinished = `${target}.${randomBytes(4).toString('hex')}.part`
  try {
    await writeFile(unfinished, content, { flag: 'wx' })
    await movePatiently(unfinished, target)
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => {})
    throw error
  }
}
