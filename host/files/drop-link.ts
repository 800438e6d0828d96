import { lstat, unlink } from 'node:fs/promises'

/**
 * For names that the launcher uses in folders which archives of other people are unpacked into. A link of such a
 * name would have it clear away, or write over, whatever the link leads to. A real folder stays.
 */
export async function dropLink(path: string): Promise<void> {
  await unlink(path).catch(async error => {
    const found = await lstat(path).catch(() => undefined)
    if (found && !found.isDirectory()) throw error
  })
}
