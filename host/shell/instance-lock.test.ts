import { spawn } from 'node:child_process'
import { chmod, mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { takeInstanceLock } from './instance-lock'

async function dataFolder(name = '') {
  const folder = await mkdtemp(join(tmpdir(), 'lock-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  return join(folder, name)
}

test.each(['data', 'too long for the name of a socket '.repeat(5)])(
  'a start while the launcher ends waits for its end, then takes its place: %s',
  async name => {
    const folder = await dataFolder(name)
    const handedOver: string[][] = []
    const start = (link: string) =>
      takeInstanceLock(folder, [link], given => void handedOver.push(given))

    const first = await start('first')
    // It holds logins, surveys and where the player was last.
    if (process.platform !== 'win32') expect((await stat(folder)).mode & 0o77).toBe(0)
    expect(await start('second')).toBeUndefined()
    expect(handedOver).toEqual([['second']])

    first?.end()
    let begun = false
    const third = start('third').then(lock => {
      begun = true
      return lock
    })
    await new Promise(resolve => setTimeout(resolve, 200))
    expect(begun).toBe(false)
    await first?.release()
    const lock = await third
    expect(lock).toBeDefined()
    expect(handedOver).toEqual([['second']])
    await lock?.release()
  },
)

/** Answers the socket that it leaves behind. */
async function killLauncher(folder: string) {
  const path = join(folder, 'instance.sock')
  const killed = spawn(process.execPath, [
    '-e',
    `require('net').createServer().listen(${JSON.stringify(path)}, () => process.kill(process.pid, 'SIGKILL'))`,
  ])
  await new Promise(resolve => killed.on('exit', resolve))
  return path
}

test.runIf(process.platform !== 'win32')(
  'of several starts after a killed launcher, one takes its place',
  async () => {
    const folder = await dataFolder()
    await killLauncher(folder)

    const handedOver: string[] = []
    const locks = await Promise.all(
      ['a', 'b', 'c'].map(name =>
        takeInstanceLock(folder, [name], given => void handedOver.push(...given)),
      ),
    )
    expect(locks.filter(Boolean)).toHaveLength(1)
    expect(handedOver).toHaveLength(2)
    await locks.find(Boolean)?.release()
  },
)

test.runIf(process.platform !== 'win32')(
  'a start after that of another user says which file is in the way',
  async () => {
    const folder = await dataFolder()
    const path = await killLauncher(folder)
    await chmod(path, 0)
    if (process.getuid?.() === 0) {
      // Root may use every file.
      await chmod(folder, 0o755)
      process.seteuid?.('nobody')
      onTestFinished(() => process.seteuid?.(0))
    }
    await expect(takeInstanceLock(folder, [], () => {})).rejects.toThrow(`EACCES ${path}`)
  },
)
