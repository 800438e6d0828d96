import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorMessage } from '../error-message'
import { exists } from '../files/exists'
import { privateFolder } from '../files/private-folder'

export interface ShippedResources {
  folder: string
  version: string
  /** What `npm run package` has put into the folder. */
  files: readonly string[]
}

/**
 * A packaged launcher runs scripts and looks for tools in a copy of its resources that only this player can change.
 * An archive that is unpacked over the launcher's folder may add others, which must not run.
 */
export async function ownResources(
  { folder, version, files }: ShippedResources,
  userDataFolder: string,
): Promise<string> {
  const copies = join(userDataFolder, 'resources')
  const own = join(copies, version)
  try {
    if (await exists(own)) return own
    await rm(copies, { recursive: true, force: true })
    const unfinished = `${own}.part`
    for (const name of files) {
      const path = join(unfinished, name)
      await mkdir(dirname(path), privateFolder)
      await copyFile(join(folder, name), path)
    }
    await rename(unfinished, own)
  } catch (error) {
    // Whatever needs them says that they are missing.
    console.error('[startup] the resources could not be copied:', errorMessage(error))
  }
  return own
}
