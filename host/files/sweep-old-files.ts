import { statSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { shortBreak } from './short-break'

/** Deletes the folder's own files that were last changed `age` milliseconds ago or earlier. */
export async function sweepOldFiles(folder: string, age: number): Promise<number> {
  const before = Date.now() - age
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  let swept = 0
  for (const entry of entries) {
    if (!entry.isFile()) continue
    await shortBreak()
    const path = join(folder, entry.name)
    try {
      if (statSync(path).mtimeMs > before) continue
      await rm(path)
      swept++
    } catch {
      // Gone already, or in use: the next start tries again.
    }
  }
  return swept
}
