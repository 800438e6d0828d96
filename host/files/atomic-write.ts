import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { movePatiently } from './move-patiently'
import { privateFolderOptions } from './private-folder'

/** The last write of each file that is being written. */
const lastWrites = new Map<string, Promise<void>>()

/**
 * Replaces a file so that readers, and a crash, meet either its old or its complete new content.
 * A file is written in the order of the calls, though a write may have to wait for a reader.
 * The temporary name is the caller's: it must lie on the same volume.
 */
export function writeFileAtomically(
  path: string,
  content: string | Uint8Array,
  temporaryPath: string,
): Promise<void> {
  const replace = () => replaceContent(path, content, temporaryPath)
  const write = lastWrites.get(path)?.then(replace, replace) ?? replace()
  lastWrites.set(path, write)
  const forget = () => {
    if (lastWrites.get(path) === write) lastWrites.delete(path)
  }
  write.then(forget, forget)
  return write
}

async function replaceContent(path: string, content: string | Uint8Array, temporaryPath: string) {
  await mkdir(dirname(path), privateFolderOptions)
  try {
    await writeFile(temporaryPath, content)
    await movePatiently(temporaryPath, path)
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {})
    throw error
  }
}
