import { realpath } from 'node:fs/promises'
import { resolveInside } from './resolve-inside'

/** In a folder that somebody else has made, a link may lead to any file of this player's. */
export async function requireInside(folder: string, path: string): Promise<void> {
  const [root, place] = await Promise.all([realpath(folder), realpath(path)])
  if (place === root || resolveInside(root, place)) return
  throw new Error(
    `${path} is a link that leads out of ${folder}, and somebody else may have made it. Put what it leads to in its place, then try again.`,
  )
}
