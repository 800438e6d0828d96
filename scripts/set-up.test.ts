import { spawnSync } from 'node:child_process'
import { chmod, cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

test.skipIf(process.platform === 'win32')(
  'packages that npm could not fetch are fetched at the next start',
  async () => {
    const checkout = await mkdtemp(join(tmpdir(), 'fresh-checkout-'))
    onTestFinished(() => rm(checkout, { recursive: true }))
    for (const file of ['scripts/set-up.mjs', 'host/shell/chromium/linux-browsers.json']) {
      await cp(fileURLToPath(new URL(`../${file}`, import.meta.url)), join(checkout, file))
    }
    await writeFile(join(checkout, 'package-lock.json'), '{}')
    await mkdir(join(checkout, 'bin'))
    const install = async (npm: string) => {
      await writeFile(join(checkout, 'bin', 'npm'), `#!/bin/sh\n${npm}\n`)
      await chmod(join(checkout, 'bin', 'npm'), 0o755)
      const script = "import('./scripts/set-up.mjs').then(setUp => setUp.installPackages())"
      const { status, stdout, stderr } = spawnSync(process.execPath, ['-e', script], {
        cwd: checkout,
        env: { ...process.env, PATH: join(checkout, 'bin') + delimiter + process.env.PATH },
        encoding: 'utf8',
      })
      return { status, said: stdout + stderr }
    }

    const notFetched = { status: 1, said: expect.stringContaining('could not be fetched') }
    expect(await install('mkdir -p node_modules/vite')).toEqual(notFetched)
    expect(await install('exit 1')).toEqual(notFetched)
    expect(await install('touch node_modules/.package-lock.json')).toMatchObject({ status: 0 })
    expect(await install('exit 1')).toEqual({ status: 0, said: '' })
  },
)
