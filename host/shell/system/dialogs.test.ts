import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { closeDialogs, systemDialogs } from './dialogs'

afterEach(() => {
  vi.unstubAllEnvs()
})

test.runIf(process.platform === 'linux')(
  'a dialog that outlives its window is cancelled, and no other one takes its place',
  async () => {
    const programs = await mkdtemp(join(tmpdir(), 'programs-'))
    onTestFinished(() => rm(programs, { recursive: true }))
    for (const name of ['zenity', 'kdialog']) {
      await writeFile(join(programs, name), '#!/bin/sh\nexec sleep 600\n')
      await chmod(join(programs, name), 0o755)
    }
    vi.stubEnv('PATH', `${programs}:${process.env.PATH}`)

    const chosen = systemDialogs.chooseFolder({ title: 'Choose a folder' })
    closeDialogs()
    expect(await chosen).toBeNull()
  },
)
