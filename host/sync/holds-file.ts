import { existsSync, lstatSync } from 'node:fs'

/** A folder gives way to a file only when nothing of the player's is in it. */
export const holdsFile = (path: string) => existsSync(path) && !lstatSync(path).isDirectory()
