import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { openFolder } from './file-manager'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

test.runIf(process.platform === 'linux')(
  'a player is spared what xdg-open says of each program it tried',
  async () => {
    const programs = await mkdtemp(join(tmpdir(), 'programs-'))
    onTestFinished(() => rm(programs, { recursive: true }))
    await writeFile(
      join(programs, 'xdg-open'),
      '#!/bin/sh\necho "882: firefox: not found" >&2\nexit 3\n',
    )
    await chmod(join(programs, 'xdg-open'), 0o755)
    vi.stubEnv('PATH', `${programs}:${process.env.PATH}`)
    const log = vi.spyOn(console, 'warn').mockImplementation(() => {})

    expect(await openFolder('/games')).toBe('No file manager could open /games')
    expect(log.mock.lastCall?.join()).toContain('firefox: not found')
  },
)
