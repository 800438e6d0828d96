import { lstat, readdir, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { exists } from '../files/exists'
import { isAlive } from '../processes/is-alive'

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

async function isOwned(folder: string): Promise<boolean> {
  // All users of a Linux machine share the folder around it. What another one has put there may be, or
  // become, a link to this user's own files.
  const { uid } = await lstat(folder)
  if (process.getuid && uid !== process.getuid()) return true
  try {
    const owner = JSON.parse(await readFile(join(folder, 'owner.json'), 'utf8'))
    const pids: unknown[] = Array.isArray(owner?.pids) ? owner.pids : []
    return pids.some(
      pid =>
        Number.isInteger(pid) && Number(pid) > 0 && pid !== process.pid && isAlive(Number(pid)),
    )
  } catch {
    // A run that is being set up has no owner file yet.
    const { mtimeMs } = await stat(folder)
    return Math.abs(Date.now() - mtimeMs) < 60_000
  }
}

/** Removes the folders that terrain runs of ended processes left behind; answers how many. */
export async function sweepStaleTerrainTempDirs(
  folder = tmpdir(),
  againAfterMs = 90_000,
): Promise<number> {
  const names = await readdir(folder).catch(() => [])
  const found = names.filter(name => /^qz-(terrain|tiles)-/.test(name))
  const kept = await sweep(found.map(name => join(folder, name)))
  // The programs of a killed launcher end a little later than it does. Only these folders are
  // looked at again: others may be this launcher's own by then.
  if (kept.length > 0) setTimeout(() => sweep(kept), againAfterMs).unref()
  return found.length - kept.length
}

/** Answers those that are still in use. */
async function sweep(paths: string[]): Promise<string[]> {
  const kept: string[] = []
  for (const path of paths) {
    if (await isOwned(path).catch(() => true)) kept.push(path)
    else await removeTempDir(path)
  }
  return kept
}
