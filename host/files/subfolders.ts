import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** The names of a folder's own folders, and of links to folders elsewhere; none when it isn't there. */
export async function subfoldersOf(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const names = await Promise.all(
    entries.map(async entry => {
      const { name } = entry
      if (!entry.isSymbolicLink()) return entry.isDirectory() ? [name] : []
      const target = await stat(join(folder, name)).catch(() => undefined)
      return target?.isDirectory() ? [name] : []
    }),
  )
  return names.flat()
}
