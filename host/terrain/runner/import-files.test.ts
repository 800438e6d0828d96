import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readTerrainJob } from '../read-terrain-job'
import { importTerrainSources } from './import-files'

async function setUp(chosen: string[] = ['a.tif', 'b.las']) {
  const userDataFolder = await mkdtemp(join(tmpdir(), 'import-'))
  onTestFinished(() => rm(userDataFolder, { recursive: true }))
  await writeFile(join(userDataFolder, 'a.tif'), 'heights')
  await writeFile(join(userDataFolder, 'b.las'), 'points')
  // The names are not checked here, so a test can choose a file that does not exist.
  const shell = { chooseFiles: async () => chosen.map(name => join(userDataFolder, name)) }
  const cache = join(userDataFolder, 'terrain-cache')
  return { shell, userDataFolder, cache }
}

test('chosen files are copied for the course, scanned there, and found again by their ids', async () => {
  const { cache, ...options } = await setUp()
  const { files } = await importTerrainSources('links', {
    ...options,
    // Gives back what it was handed, so the results show the ids, paths and editions that the
    // import made, and no GDAL is needed.
    scan: async found => found as never,
  })
  expect(files.map(file => file.fileName)).toEqual(['a.tif', 'b.las'])
  expect(files[0]!.filePath).toBe(join(cache, 'links', `${files[0]!.fileId}-a.tif`))
  expect(await readFile(files[1]!.filePath, 'utf8')).toBe('points')
  const items = files.map(({ fileId }) => ({ _importFileId: fileId }))
  const imports = join(cache, 'links')
  // Ties the two modules together: the import puts the id before the file name, and the job reader
  // finds the file by that prefix.
  const { dataSource } = await readTerrainJob({ dataSource: { items } }, imports, 'http://a.test')
  expect(dataSource?.items.map(({ _file }) => _file)).toEqual(files.map(file => file.filePath))
})

test('a survey that was imported before takes no more room, and outlives either import', async () => {
  const options = await setUp(['a.tif'])
  const importAgain = async () => {
    const { files } = await importTerrainSources('links', {
      ...options,
      scan: async found => found as never,
    })
    const { filePath, edition } = files[0]!
    return { filePath, edition, inode: (await stat(filePath)).ino }
  }
  // The second call starts only after the first has ended, so it finds the earlier copy in the
  // folder and can link to it.
  const [first, second] = [await importAgain(), await importAgain()]
  // One inode under two paths means a hard link. The edition comes from the size and time of the
  // source, which has not changed.
  expect([second.inode, second.edition]).toEqual([first.inode, first.edition])
  // Removing one name leaves the data in place as long as the other name exists.
  await rm(first.filePath)
  expect(await readFile(second.filePath, 'utf8')).toBe('heights')

  // A newer edition, as long as the one before.
  await writeFile(join(options.userDataFolder, 'a.tif'), 'Heights')
  // Both texts have 7 bytes, so size alone would take them for the same; the contents have to be
  // compared.
  const newer = await importAgain()
  expect(newer.inode).not.toBe(second.inode)
  expect(newer.edition).not.toBe(second.edition)
  // The older import still has its old text: a new edition must never be written into a file that
  // another name shares.
  const texts = [second, newer].map(({ filePath }) => readFile(filePath, 'utf8'))
  expect(await Promise.all(texts)).toEqual(['heights', 'Heights'])
})

test('a closed dialog copies nothing, and an import that fails leaves nothing', async () => {
  const scan = async () => {
    throw new Error('no GDAL')
  }
  const closed = await setUp([])
  // The scan would throw if it were called, so this result shows that an empty choice returns
  // before it.
  expect(await importTerrainSources('links', { ...closed, scan })).toEqual({
    canceled: true,
    files: [],
  })
  const failing = await setUp()
  // Here the scan fails after both files were copied, so both copies have to be removed again.
  await expect(importTerrainSources('links', { ...failing, scan })).rejects.toThrow('no GDAL')
  expect(await readdir(join(failing.cache, 'links'))).toEqual([])
  // The second file is gone since it was chosen.
  const incomplete = await setUp(['a.tif', 'gone.tif'])
  // The first file is already copied when the second is missed. ENOENT instead of 'no GDAL' shows
  // that the scan was not reached.
  await expect(importTerrainSources('links', { ...incomplete, scan })).rejects.toThrow('ENOENT')
  expect(await readdir(join(incomplete.cache, 'links'))).toEqual([])

  for (const id of ['', '..', 'a/b', undefined]) {
    // With a valid id the closed dialog would give a cancelled result, so the rejection has to
    // come from the check of the id, which is made before the dialog opens.
    await expect(importTerrainSources(id, { ...closed, scan })).rejects.toThrow('courseId')
  }
})
