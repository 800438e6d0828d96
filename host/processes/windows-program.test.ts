/*
 * Shows that Windows programs are started by their full path under SystemRoot and not found by
 * name. Shell scripts that log their own path take the place of the programs, once in the system
 * folder and once in a folder at the head of PATH. After process.platform is made to say win32,
 * the host's functions are called, and the log must hold the system paths alone.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openFolder } from '../shell/system/file-manager'
import { registerLinkScheme } from '../shell/system/link-scheme'
import { runPowerShell } from './powershell'
import { endOrphanedTree } from './process-tree'

// Windows itself looks into the working folder before all others; here, PATH stands for that.
test.skipIf(process.platform === 'win32')(
  'programs of Windows are started out of its own folder',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'windows-'))
    const started = join(folder, 'started')
    const place = async (path: string) => {
      const file = join(folder, path)
      await mkdir(dirname(file), { recursive: true })
      await writeFile(file, `#!/bin/sh\necho ${path} >> ${started}\n`, { mode: 0o755 })
    }
    const system = 'Windows/System32'
    const own = [
      'Windows/explorer.exe',
      `${system}/WindowsPowerShell/v1.0/powershell.exe`,
      `${system}/reg.exe`,
      `${system}/taskkill.exe`,
    ]
    for (const path of own) {
      await place(path)
      // A decoy of the same name: started through PATH, it would log "here/reg.exe", for example,
      // and spoil the comparison below.
      await place(`here/${path.split('/').at(-1)}`)
    }
    // windowsProgram reads SystemRoot at each call, so stubbing it after the imports is early
    // enough.
    vi.stubEnv('SystemRoot', join(folder, 'Windows'))
    vi.stubEnv('PATH', `${join(folder, 'here')}:${process.env.PATH}`)
    const { platform } = process
    Object.defineProperty(process, 'platform', { value: 'win32' })
    onTestFinished(async () => {
      Object.defineProperty(process, 'platform', { value: platform })
      vi.unstubAllEnvs()
      await rm(folder, { recursive: true, maxRetries: 5 })
    })

    await openFolder('C:\\Games')
    await runPowerShell('')
    await registerLinkScheme('teskgolf', 'launcher', ['launcher.exe'], 'icon.png')
    // The script behind taskkill only logs its path, so the pid 0 reaches no process.
    endOrphanedTree(0)
    const names = async () => new Set((await readFile(started, 'utf8')).trim().split('\n'))
    // endOrphanedTree does not wait for what it starts, so the log is read again until it is
    // complete. The set lets a program be started more than once.
    await expect.poll(async () => [...(await names())].sort()).toEqual(own.sort())
  },
)
