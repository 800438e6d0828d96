import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isAlive } from '../processes/is-alive'
import { findOpenFolder } from './open-folder'

/**
 * Deletes the folder's temporary files and folders, named `….<process>….tmp` or `.part`, whose
 * process has ended. In a folder that others use, too, say how the names begin.
 */
export async function sweepUnfinishedWrites(folder: string, ofNames = /^/): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  const left = names.filter(name => {
    const pid = /\.(\d+)([.-]\d+)?\.(?:tmp|part)$/.exec(name)?.[1]
    return pid && ofNames.test(name) && !isAlive(Number(pid))
  })
  // Others could exchange the folder for a link to another meanwhile.
  if (left.length === 0 || (await findOpenFolder(folder))) return
  for (const name of left) {
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {})
  }
}
