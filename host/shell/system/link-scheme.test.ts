import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { registerLinkScheme } from './link-scheme'

test.runIf(process.platform === 'linux')(
  'links start the launcher whatever its folder is called',
  async () => {
    const home = await mkdtemp(join(tmpdir(), 'links-'))
    onTestFinished(() => rm(home, { recursive: true }))
    for (const name of ['HOME', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME']) vi.stubEnv(name, home)
    onTestFinished(() => void vi.unstubAllEnvs())
    const place = join(home, `Bob's "best" golf $20\n`)
    await mkdir(place)
    const launcher = join(place, 'launcher')
    await writeFile(launcher, '#!/bin/sh\necho "$@" > "$0.opened"', { mode: 0o755 })
    await registerLinkScheme('teskgolf', 'tesk', [launcher], 'icon.png')
    const entry = await readFile(join(home, 'applications/tesk.desktop'), 'utf8')
    const [program, ...args] = /^Exec=(.*) %u$/m.exec(entry)![1]!.split(' ')
    execFileSync(program!, [...args, 'teskgolf://course/1'])
    expect(await readFile(`${launcher}.opened`, 'utf8')).toBe('teskgolf://course/1\n')
  },
)
