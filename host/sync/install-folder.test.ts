import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readInstalledManifest, readMarks } from './install-folder'

test.skipIf(process.platform === 'win32')(
  'pipes in place of the records stop nobody who asks for the installed version',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'install-folder-'))
    onTestFinished(() => rm(folder, { recursive: true }))
    execFileSync('mkfifo', [join(folder, '.qzmanifest.json'), join(folder, '.qzmark')])
    expect(await readInstalledManifest(folder)).toBeNull()
    expect(await readMarks(folder)).toEqual([])
  },
)
