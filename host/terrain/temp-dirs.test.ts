import { lchown, mkdir, mkdtemp, readdir, symlink, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sweepStaleTerrainTempDirs } from './temp-dirs'

test('the sweep removes what ended runs left and nothing that may be in use', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sweep-'))
  const make = async (name: string, pids?: number[], ageSeconds = 0) => {
    const path = join(folder, name)
    await mkdir(path)
    if (pids) await writeFile(join(path, 'owner.json'), JSON.stringify({ pids }))
    const time = Date.now() / 1000 - ageSeconds
    await utimes(path, time, time)
  }
  await make('qz-terrain-own', [process.pid])
  await make('qz-terrain-dead', [2 ** 30])
  await make('qz-tiles-dead', [2 ** 30])
  await make('qz-terrain-alive', [2 ** 30, process.ppid])
  await make('qz-terrain-starting', undefined, 10)
  await make('qz-terrain-scan-abandoned', undefined, 120)
  await make('other', undefined, 120)
  expect(await sweepStaleTerrainTempDirs(folder, 100)).toBe(4)
  expect(await readdir(folder)).toEqual(['other', 'qz-terrain-alive', 'qz-terrain-starting'])

  // A program that outlived its launcher ends; a run that begins meanwhile is another one's.
  await writeFile(join(folder, 'qz-terrain-alive', 'owner.json'), '{"pids":[]}')
  await make('qz-terrain-new', [process.pid])
  await expect
    .poll(() => readdir(folder))
    .toEqual(['other', 'qz-terrain-new', 'qz-terrain-starting'])
})

test.runIf(process.getuid)('what others have put into the shared folder stays', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sweep-'))
  const theirs = join(folder, 'qz-terrain-theirs')
  const link = join(folder, 'qz-terrain-link')
  await mkdir(theirs)
  await writeFile(join(theirs, 'owner.json'), '{"pids":[]}')
  // It leads to a folder of the one who sweeps.
  await symlink('/usr', link)
  if (process.getuid!() === 0) for (const path of [theirs, link]) await lchown(path, 1, 1)
  const getuid = vi.spyOn(process, 'getuid').mockReturnValue(0)
  onTestFinished(() => getuid.mockRestore())
  expect(await sweepStaleTerrainTempDirs(folder)).toBe(0)
})
