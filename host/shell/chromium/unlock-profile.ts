import { readlink, statfs, unlink } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'

/** On every other, such as a network share, a browser of another computer may be at work. */
const ownFileSystems = {
  ext4: 0xef53,
  btrfs: 0x9123683e,
  xfs: 0x58465342,
  f2fs: 0xf2f52010,
  zfs: 0x2fc12fc1,
  tmpfs: 0x01021994,
  overlay: 0x794c7630,
  apfs: 0x1a,
}

/**
 * The lock that a killed browser leaves names its computer. Once that is called otherwise, the next
 * browser waits for another computer to let go of the profile. Other launchers of this computer are
 * kept away by the instance lock.
 */
export async function unlockProfile(profile: string): Promise<void> {
  const lock = join(profile, 'SingletonLock')
  const holder = await readlink(lock).catch(() => null)
  if (!holder || holder.replace(/-\d+$/, '') === hostname()) return
  const { type } = await statfs(profile)
  if (Object.values(ownFileSystems).includes(type)) await unlink(lock)
}
