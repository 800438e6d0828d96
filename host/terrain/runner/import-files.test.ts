import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { importTerrainSources } from './import-files'

async function setUp(chosen: string[] = ['a.tif', 'b.las']) {
  const userDataFolder = await mkdtemp(join(tmpdir(), 'import-'))
  onTestFinished(() => rm(userDataFolder, { recursive: true }))
  await writeFile(join(userDataFolder, 'a.tif'), 'heights')
  await writeFile(join(userDataFolder, 'b.las'), 'points')
  const shell = { chooseFiles: async () => chosen.map(name => join(userDataFolder, name)) }
  const cache = join(userDataFolder, 'terrain-cache')
  return { shell, userDataFolder, cache }
}

test('chosen files are copied for the course and scanned there', async () => {
  const { cache, ...options } = await setUp()
  const { files } = await importTerrainSources('links', {
    ...options,
    scan: async found => found as never,
  })
  expect(files.map(file => file.fileName)).toEqual(['a.tif', 'b.las'])
  expect(files[0]!.filePath).toBe(join(cache, 'links', `${files[0]!.fileId}-a.tif`))
  expect(await readFile(files[1]!.filePath, 'utf8')).toBe('points')
})

test('a closed dialog copies nothing, and an import that fails leaves nothing', async () => {
  const scan = async () => {
    throw new Error('no GDAL')
  }
  const closed = await setUp([])
  expect(await importTerrainSources('links', { ...closed, scan })).toEqual({
    canceled: true,
    files: [],
  })
  const failing = await setUp()
  await expect(importTerrainSources('links', { ...failing, scan })).rejects.toThrow('no GDAL')
  expect(await readdir(join(failing.cache, 'links'))).toEqual([])
  // The second file is gone since it was chosen.
  const incomplete = await setUp(['a.tif', 'gone.tif'])
  await expect(importTerrainSources('links', { ...incomplete, scan })).rejects.toThrow('ENOENT')
  expect(await readdir(join(incomplete.cache, 'links'))).toEqual([])

  for (const id of ['', '..', 'a/b', undefined]) {
    await expect(importTerrainSources(id, { ...closed, scan })).rejects.toThrow('courseId')
  }
})
