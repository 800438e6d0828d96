import type { Stats } from 'node:fs'

/** An archive can give any file of this player's a second name in the folder that it brings. */
export function requireOneName(path: string, { nlink }: Stats) {
  if (nlink <= 1) return
  throw new Error(
    `${path} is also another file's name, and somebody else may have made it so. Put a copy in its place, then try again.`,
  )
}
