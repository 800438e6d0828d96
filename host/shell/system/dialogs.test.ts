import { chmod, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { closeDialogs, systemDialogs } from './dialogs'

afterEach(() => {
  vi.unstubAllEnvs()
})

/** Stands in for the system's dialogs. */
async function showWith(script: string) {
  const programs = await mkdtemp(join(tmpdir(), 'programs-'))
  onTestFinished(() => rm(programs, { recursive: true }))
  for (const name of ['zenity', 'kdialog']) {
    await writeFile(join(programs, name), `#!/bin/sh\n${script}\n`)
    await chmod(join(programs, name), 0o755)
  }
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`)
  return programs
}

test.runIf(process.platform === 'linux')(
  'a dialog that outlives its window is cancelled, and no other one takes its place',
  async () => {
    await showWith('exec sleep 600')
    const chosen = systemDialogs.chooseFolder({ title: 'Choose a folder' })
    closeDialogs()
    expect(await chosen).toBeNull()
  },
)

test.runIf(process.platform === 'linux')(
  'several files are chosen at once, also by links to another disk',
  async () => {
    const folder = await showWith('printf "%s//" "$(dirname "$0")"/*.tif; echo')
    const files = ['a.tif', 'b.tif'].map(name => join(folder, name))
    await writeFile(files[0]!, '')
    await symlink(files[0]!, files[1]!)
    const filter = { name: 'Surveys', extensions: ['tif'] }
    const chosen = await systemDialogs.chooseFiles({ title: 'Choose', several: true, filter })
    expect(chosen).toEqual(files)
  },
)

test.runIf(process.platform === 'linux')(
  'a download is saved under the name that was chosen',
  async () => {
    await showWith('printf "/a/letter.txt\\n/x\\n"')
    const asked = { title: 'Save', defaultName: 'x.zip' }
    expect(await systemDialogs.chooseSavePath(asked)).toBe('/a/letter.txt\n/x')
  },
)
