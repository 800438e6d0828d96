import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

const here = test.skipIf(process.platform === 'win32')

/** Returns what runs the set-up of a fresh checkout, with a script in the place of npm. */
async function freshCheckout() {
  const checkout = await mkdtemp(join(tmpdir(), 'fresh-checkout-'))
  onTestFinished(() => rm(checkout, { recursive: true }))
  const setUp = fileURLToPath(new URL('set-up.mjs', import.meta.url))
  await cp(setUp, join(checkout, 'scripts', 'set-up.mjs'))
  await writeFile(join(checkout, 'package-lock.json'), '{}')
  await mkdir(join(checkout, 'bin'))
  return async (npm: string, stopAt?: string) => {
    await writeFile(join(checkout, 'bin', 'npm'), `#!/bin/sh\n${npm}\n`)
    await chmod(join(checkout, 'bin', 'npm'), 0o755)
    const script = "import('./scripts/set-up.mjs').then(setUp => setUp.installPackages())"
    const running = spawn(process.execPath, ['-e', script], {
      cwd: checkout,
      env: { ...process.env, PATH: join(checkout, 'bin') + delimiter + process.env.PATH },
    })
    let said = ''
    for (const stream of [running.stdout, running.stderr]) {
      stream.on('data', text => {
        said += text
        if (stopAt && said.includes(stopAt)) running.kill('SIGINT')
      })
    }
    const [status] = await once(running, 'close')
    return { status, said }
  }
}

here('packages that npm could not fetch are fetched at the next start', async () => {
  const install = await freshCheckout()
  const notFetched = { status: 1, said: expect.stringContaining('could not be fetched') }
  expect(await install('mkdir -p node_modules/vite')).toEqual(notFetched)
  expect(await install('exit 1')).toEqual(notFetched)
  expect(await install('touch node_modules/.package-lock.json')).toMatchObject({ status: 0 })
  expect(await install('exit 1')).toEqual({ status: 0, said: '' })
})

here('npm ends with the set-up that started it', async () => {
  const install = await freshCheckout()
  // Like npm while it unpacks.
  const stopped = await install('trap "" INT; echo unpacking; sleep 3; echo done', 'unpacking')
  expect(stopped).toEqual({ status: 1, said: 'Installing packages…\nunpacking\n' })
})
