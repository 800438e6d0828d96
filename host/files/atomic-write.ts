import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

/**
 * Replaces a file so that readers, and a crash, meet either its old or its complete new content.
 * The temporary name is the caller's: it must lie on the same volume, and writers that may
 * overlap need different ones.
 */
export async function writeFileAtomically(
  path: string,
  content: string | Uint8Array,
  temporaryPath: string,
) {
  await mkdir(dirname(path), { recursive: true })
  try {
    await writeFile(temporaryPath, content)
    await rename(temporaryPath, path)
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {})
    throw error
  }
}
