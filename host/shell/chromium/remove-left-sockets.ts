import { lstat, readlink, rmdir, unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/**
 * A browser that is killed leaves the folder of its socket among the system's temporary files, a new
 * one each time. Only the profile's link still tells where it is.
 */
export async function removeLeftSockets(profile: string): Promise<void> {
  const link = join(profile, 'SingletonSocket')
  const socket = await readlink(link).catch(() => null)
  if (!socket) return
  const folder = dirname(socket)
  // Once the system has cleared it away, somebody else may have put a link there.
  if (!(await lstat(folder).catch(() => null))?.isDirectory()) return
  const left = [socket, join(folder, 'SingletonCookie'), link]
  for (const path of left) await unlink(path).catch(() => {})
  // Fails, as it should, when anything else is in there.
  await rmdir(folder).catch(() => {})
}
