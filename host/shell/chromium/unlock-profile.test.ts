import { mkdtemp, readdir, rm, statfs, symlink } from 'node:fs/promises'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { unlockProfile } from './unlock-profile'

vi.mock('node:fs/promises', async original => ({
  ...(await original<typeof import('node:fs/promises')>()),
  statfs: vi.fn(),
}))

test.skipIf(process.platform === 'win32').each([
  {
    what: 'of this computer under its old name goes',
    holder: 'old-name-4711',
    disk: 0xef53,
    left: 0,
  },
  {
    what: 'of another computer on a shared disk stays',
    holder: 'other-4711',
    disk: 0x6969,
    left: 1,
  },
  {
    what: 'that the browser can judge itself stays',
    holder: `${hostname()}-4711`,
    disk: 0xef53,
    left: 1,
  },
])('a lock $what', async ({ holder, disk, left }) => {
  const profile = await mkdtemp(join(tmpdir(), 'profile-'))
  onTestFinished(() => rm(profile, { recursive: true }))
  await unlockProfile(profile)
  vi.mocked(statfs).mockResolvedValue({ type: disk } as Awaited<ReturnType<typeof statfs>>)
  await symlink(holder, join(profile, 'SingletonLock'))
  await unlockProfile(profile)
  expect(await readdir(profile)).toHaveLength(left)
})
