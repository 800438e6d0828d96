import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { exists } from '../files/exists'
import { privateFolderOptions } from '../files/private-folder'

/**
 * Where terrain programs work. In the system's own temporary folder, other users of a Linux machine could lay
 * programs for them to run, and links to this player's files.
 */
const workFolder = (userDataFolder: string) => join(userDataFolder, 'terrain-work')

/** Tells a program to keep its temporary files there, under the names that each system has for the place. */
export async function tempVariables(userDataFolder: string) {
  const folder = workFolder(userDataFolder)
  await mkdir(folder, privateFolderOptions)
  return { TMPDIR: folder, TEMP: folder, TMP: folder }
}

/** Removes a folder that another program may still hold open for a moment; never fails. */
export async function removeTempDir(path: string): Promise<void> {
  for (let attempt = 1; attempt <= 5; attempt++) {
    try {
      await rm(path, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 })
      return
    } catch {
      if (!(await exists(path))) return
      if (attempt < 5) await wait(500)
    }
  }
}

/** Removes what a killed launcher left behind, before this one starts any work; answers how much. */
export async function sweepStaleTerrainTempDirs(userDataFolder: string): Promise<number> {
  const folder = workFolder(userDataFolder)
  const left = await readdir(folder).catch(() => [])
  for (const name of left) await removeTempDir(join(folder, name))
  return left.length
}
