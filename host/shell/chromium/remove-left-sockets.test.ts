import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { removeLeftSockets } from './remove-left-sockets'

test.skipIf(process.platform === 'win32')(
  'only what the killed browser left goes, and nothing that lies beside it',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'sockets-'))
    onTestFinished(() => rm(folder, { recursive: true }))
    const temporary = join(folder, 'temporary')
    for (const name of ['left', 'shared']) {
      const [profile, sockets] = [join(folder, name), join(temporary, name)]
      await mkdir(profile)
      await mkdir(sockets, { recursive: true })
      await writeFile(join(sockets, 'SingletonSocket'), '')
      await symlink('1234', join(sockets, 'SingletonCookie'))
      await symlink(join(sockets, 'SingletonSocket'), join(profile, 'SingletonSocket'))
      if (name === 'shared') await writeFile(join(sockets, 'other'), '')
      await removeLeftSockets(profile)
      expect(await readdir(profile)).toEqual([])
    }
    expect(await readdir(temporary, { recursive: true })).toEqual(['shared', 'shared/other'])
    await removeLeftSockets(folder)

    // Somebody else's link in its place leads to another browser's.
    await writeFile(join(temporary, 'shared/SingletonSocket'), '')
    await symlink(join(temporary, 'shared'), join(temporary, 'left'))
    await symlink(join(temporary, 'left/SingletonSocket'), join(folder, 'SingletonSocket'))
    await removeLeftSockets(folder)
    expect(await readdir(join(temporary, 'shared'))).toContain('SingletonSocket')
  },
)
