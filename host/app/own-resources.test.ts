import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ownResources } from './own-resources'

test('of the resources, only what was packaged is used, and what belongs to the running version', async () => {
  const place = await mkdtemp(join(tmpdir(), 'resources-'))
  onTestFinished(() => rm(place, { recursive: true }))
  const folder = join(place, 'app', 'resources')
  await mkdir(join(folder, 'terrain'), { recursive: true })
  await mkdir(join(folder, 'canopy'))
  for (const name of ['terrain/cut.py', 'terrain/json.py', 'canopy/canopy_extract.py']) {
    await writeFile(join(folder, name), name)
  }

  const copyFor = (version: string) =>
    ownResources({ folder, version, files: [join('terrain', 'cut.py')] }, place)
  await copyFor('1.0.0')
  const own = await copyFor('1.1.0')
  expect(await readdir(own, { recursive: true })).toEqual(['terrain', join('terrain', 'cut.py')])
  expect(await readFile(join(own, 'terrain', 'cut.py'), 'utf8')).toBe('terrain/cut.py')
  expect(await readdir(join(place, 'resources'))).toEqual(['1.1.0'])
})

test("the player's own settings for Node change nothing about the copied programs", async () => {
  const home = await mkdtemp(join(tmpdir(), 'resources-'))
  onTestFinished(() => rm(home, { recursive: true }))
  await writeFile(join(home, 'package.json'), '{"type":"commonjs"}')
  const files = [
    'package.json',
    ...(await readdir('resources/terrain')).map(name => join('terrain', name)),
  ]
  const own = await ownResources({ folder: 'resources', version: '1.0.0', files }, home)
  const { stdout } = spawnSync(process.execPath, [join(own, 'terrain', 'terrain-local')])
  expect(String(stdout)).toContain('"type":"error"')
})
