import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isAlive } from '../processes/is-alive'

/**
 * Deletes the folder's temporary files and folders, named `….<process>….tmp` or `.part`, whose
 * process has ended. In a folder that others use, too, say how the names begin.
 */
export async function sweepUnfinishedWrites(folder: string, ofNames = /^/): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const pid = /\.(\d+)([.-]\d+)?\.(?:tmp|part)$/.exec(name)?.[1]
    if (!pid || !ofNames.test(name) || isAlive(Number(pid))) continue
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {})
  }
}
