import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** Deletes the folder's own files that were last changed `age` milliseconds ago or earlier. */
export async function sweepOldFiles(folder: string, age: number): Promise<number> {
  const before = Date.now() - age
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  let swept = 0
  for (const entry of entries) {
    if (!entry.isFile()) continue
    const path = join(folder, entry.name)
    try {
      if ((await stat(path)).mtimeMs > before) continue
      await rm(path)
      swept++
    } catch {
      // Gone already, or in use: the next start tries again.
    }
  }
  return swept
}
