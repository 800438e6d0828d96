import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isAlive } from '../processes/is-alive'

/** Deletes the folder's temporary files, named `….<process>….tmp` or `.part`, whose process has ended. */
export async function sweepUnfinishedWrites(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const pid = /\.(\d+)([.-]\d+)?\.(?:tmp|part)$/.exec(name)?.[1]
    if (pid && !isAlive(Number(pid))) await rm(join(folder, name), { force: true }).catch(() => {})
  }
}
