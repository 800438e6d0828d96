import { spawn } from 'node:child_process'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { endOrphanedEditors } from './orphaned-editors'

// Only root can start a program as another user.
test.runIf(process.getuid?.() === 0)(
  "another user's program is not taken for an editor that was left at work",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'editors-'))
    onTestFinished(() => rm(folder, { recursive: true }))
    const option = `-abslog=${folder}/editor.log`
    const notes = join(folder, 'running-editors')
    await mkdir(notes)
    await writeFile(join(notes, 'left'), option)
    const theirs = spawn('sh', ['-c', 'read line', option], { uid: 65_534 })
    onTestFinished(() => void theirs.kill())
    await endOrphanedEditors(folder)
    expect(await readdir(notes)).toEqual([])
    expect(theirs.exitCode).toBeNull()
  },
)
