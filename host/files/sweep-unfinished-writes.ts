import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isAlive } from '../processes/is-alive'

/**
 * Deletes the folder's temporary files and folders, named `….<process>….tmp` or `.part`, whose
 * process has ended.
 */
export async function sweepUnfinishedWrites(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const pid = /\.(\d+)([.-]\d+)?\.(?:tmp|part)$/.exec(name)?.[1]
    if (!pid || isAlive(Number(pid))) continue
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {})
  }
}
