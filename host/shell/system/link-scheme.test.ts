import { chmod, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { registerLinkScheme } from './link-scheme'

vi.mock('../../files/other-people', () => ({
  otherPeople: async () => ({ areHere: true, mayBeIn: () => false }),
}))

test.runIf(process.platform === 'linux')(
  'links start no launcher that others can exchange by now',
  async () => {
    const home = await mkdtemp(join(tmpdir(), 'links-'))
    onTestFinished(() => rm(home, { recursive: true }))
    for (const name of ['HOME', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME']) vi.stubEnv(name, home)
    onTestFinished(() => void vi.unstubAllEnvs())
    await chmod(home, 0o755)
    const place = join(home, 'place')
    await mkdir(place)
    const launcher = join(place, 'launcher')
    await writeFile(launcher, '')
    const entries = async () => {
      await registerLinkScheme('teskgolf', 'tesk', [launcher], 'icon.png')
      return readdir(join(home, 'applications'))
    }
    expect(await entries()).toEqual(['tesk.desktop'])
    await chmod(place, 0o777)
    expect(await entries()).toEqual([])
  },
)
