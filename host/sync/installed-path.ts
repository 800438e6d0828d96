import { posix } from 'node:path'

/**
 * The one spelling of a manifest's path. Two manifests may write `a/b` and `./a/b` for the same
 * file, and what is wanted under one name must not be deleted under the other.
 */
export function installedPath(path: string): string {
  const slashed = process.platform === 'win32' ? path.replaceAll('\\', '/') : path
  // Manifests list thousands of files, and nearly all are plain.
  if (!/(^|\/)(\.{0,2})(\/|$)/.test(slashed)) return slashed
  return posix.normalize(slashed).replace(/\/+$/, '')
}
