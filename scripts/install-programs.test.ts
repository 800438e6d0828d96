import { spawnSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

test.skipIf(process.platform !== 'linux')(
  'all missing programs are named at once, and a snap is none for the tests',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'programs-'))
    onTestFinished(() => rm(folder, { recursive: true }))
    const install = (wanted: string) => {
      const script = `import('./install-programs.mjs').then(all => all.installPrograms(${wanted}))`
      const { status, stderr } = spawnSync(process.execPath, ['-e', script], {
        cwd: import.meta.dirname,
        env: { PATH: folder },
        encoding: 'utf8',
      })
      return { status, command: stderr.match(/sudo .*/)?.[0] }
    }

    const forTests = "{ needed: ['chromium', 'xvfb', 'gdal-bin'], snaps: false }"
    const forStart = "{ needed: ['chromium'], useful: ['gdal-bin', 'zenity'] }"
    await writeFile(join(folder, 'gdalwarp'), '')
    expect(install(forTests)).toEqual({ status: 1, command: 'sudo apt install chromium xvfb' })
    expect(install(forStart)).toEqual({ status: 1, command: 'sudo apt install chromium zenity' })

    // On Ubuntu Chrome is fetched first, to where nobody else can put a package of that name.
    await writeFile(join(folder, 'grep'), '#!/bin/sh\n', { mode: 0o755 })
    const chrome = '~/google-chrome-stable_current_amd64.deb'
    expect(install(forStart).command).toBe(`sudo apt install ${chrome} zenity`)
    await rm(join(folder, 'grep'))

    await writeFile(join(folder, 'chromium-browser'), '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')
    expect(install(forTests)).toEqual({ status: 1, command: 'sudo apt install chromium xvfb' })
    expect(install(forStart)).toEqual({ status: 0, command: 'sudo apt install zenity' })

    for (const program of ['google-chrome', 'Xvfb', 'kdialog']) {
      await writeFile(join(folder, program), '')
    }
    expect(install(forTests)).toEqual({ status: 0, command: undefined })
    expect(install(forStart)).toEqual({ status: 0, command: undefined })
  },
)
