import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { claimFolder } from './claim-folder'
import { areOpenToOthers } from './open-folder'

const [player, other] = ['S-1-5-21-7-1001', 'S-1-5-21-7-1002']

// A script stands in for PowerShell: a folder's owner is in a file there, or else the player.
test.skipIf(process.platform === 'win32').each([
  { whose: "another user's", owner: other, isClaimed: false, isTrusted: false },
  {
    whose: 'from before Windows was installed anew',
    owner: 'gone',
    isClaimed: true,
    isTrusted: false,
  },
  { whose: "the player's", owner: player, isClaimed: true, isTrusted: true },
  { whose: "an administrator's", owner: 'S-1-5-32-544', isClaimed: true, isTrusted: true },
])('on Windows, a folder that is $whose', async ({ owner, isClaimed, isTrusted }) => {
  const root = await mkdtemp(join(tmpdir(), 'owners-'))
  const programs = join(root, 'System32/WindowsPowerShell/v1.0')
  await mkdir(programs, { recursive: true })
  const powerShell = join(programs, 'powershell.exe')
  const script = `#!/bin/sh
    echo asked >> "$0.log"
    echo ${player}
    echo "$TESK_FOLDERS" | tr '|' '\\n' | while read -r folder; do
      echo "owner $(cat "$folder/owner" 2>/dev/null || echo ${player})"
    done`
  await writeFile(powerShell, script, { mode: 0o755 })
  vi.stubEnv('SystemRoot', root)
  const { platform } = process
  Object.defineProperty(process, 'platform', { value: 'win32' })
  onTestFinished(async () => {
    Object.defineProperty(process, 'platform', { value: platform })
    vi.unstubAllEnvs()
    await rm(root, { recursive: true })
  })

  const folder = join(root, 'TeskGolf')
  await mkdir(folder)
  await writeFile(join(folder, 'owner'), owner)
  const claimed = claimFolder(folder).then(
    () => true,
    () => false,
  )
  expect(await claimed).toBe(isClaimed)

  // It takes long to start, and is asked once for however many places.
  await rm(`${powerShell}.log`)
  const isOpen = await areOpenToOthers([join(folder, 'UE_5.8'), root, join(folder, 'Blender')])
  expect(isOpen).toEqual([!isTrusted, false, !isTrusted])
  expect(await readFile(`${powerShell}.log`, 'utf8')).toBe('asked\n')
})
