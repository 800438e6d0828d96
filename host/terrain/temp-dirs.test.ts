import { mkdir, mkdtemp, readdir, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sweepStaleTerrainTempDirs, tempVariables } from './temp-dirs'

test('terrain programs work in a folder of the player alone, and only that one is swept', async () => {
  const home = await mkdtemp(join(tmpdir(), 'sweep-'))
  onTestFinished(() => rm(home, { recursive: true }))
  expect(await sweepStaleTerrainTempDirs(home)).toBe(0)

  // Somebody else can lay out anything in the system's folder, such as photos that the player once shared.
  const shared = join(home, 'tmp')
  const photos = join(shared, 'qz-terrain-photos')
  await mkdir(photos, { recursive: true })
  await writeFile(join(photos, 'owner.json'), '{"pids":[]}')
  vi.stubEnv('TMPDIR', shared)
  onTestFinished(() => void vi.unstubAllEnvs())

  const { TMPDIR: work } = await tempVariables(home)
  if (process.platform !== 'win32') expect((await stat(work)).mode & 0o777).toBe(0o700)
  await mkdir(join(work, 'qz-terrain-a/out'), { recursive: true })
  await writeFile(join(work, 'canopy.tif'), '')
  await symlink(photos, join(work, 'link'), 'junction')
  expect(await sweepStaleTerrainTempDirs(home)).toBe(3)
  expect(await readdir(work)).toEqual([])
  expect(await readdir(photos)).toEqual(['owner.json'])
})
