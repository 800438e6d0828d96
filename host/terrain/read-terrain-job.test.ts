/*
 * Gives readTerrainJob payloads as a page could send them, and checks which values come through,
 * which are left out and which make it fail. The first test needs a real imports folder with one
 * file named by its id; the others pass a folder that cannot be listed, which counts as empty. A
 * doubtful value mostly just disappears from the job, while an imported survey whose file is not
 * found ends the whole reading with an error.
 */
import { randomUUID } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readTerrainJob } from './read-terrain-job'

const nowhere = '/nowhere'
/**
 * Only the origin counts for heightmaps, so the path /api does not limit which addresses of this
 * server pass.
 */
const server = 'http://courses.test/api'

test('an imported survey is found by its id, whatever its listing says of it', async () => {
  const imports = await mkdtemp(join(tmpdir(), 'imports-'))
  onTestFinished(() => rm(imports, { recursive: true }))
  const _importFileId = randomUUID()
  const path = join(imports, `${_importFileId}-hills.img`)
  await writeFile(path, '')
  const read = async (...items: object[]) =>
    (await readTerrainJob({ dataSource: { items }, chosenCrs }, imports, server)).dataSource?.items
  // The closure above reads this at each call, so setting it later changes the job that the next
  // read sends.
  let chosenCrs: object | undefined
  // Launchers used to list the whole path. Another player can write there what GDAL takes for instructions.
  const elsewhere = `/vsisparse//vsicurl/http://attacker.test/x/../../../..${path}`
  for (const _file of [undefined, path, elsewhere]) {
    expect(await read({ _importFileId, _file, title: 'Hills' })).toMatchObject([{ _file: path }])
  }
  // Nor does it say in which reference system the file is.
  const crs = { id: { authority: 'EPSG', code: 4326 }, source: 'user' }
  // The listing's own crs is ignored for an imported file, and as nothing is chosen yet, none is
  // given.
  expect(await read({ _importFileId, crs })).toMatchObject([{ _file: path, crs: undefined }])
  chosenCrs = { id: { authority: 'EPSG', code: 32632 }, unit: 'metre' }
  // The code comes back as text though it was chosen as a number, and the reader itself adds the
  // source.
  const chosen = { id: { authority: 'EPSG', code: '32632' }, unit: 'metre', source: 'user' }
  expect(await read({ _importFileId, crs })).toMatchObject([{ _file: path, crs: chosen }])
  // Without an import id or a web address an item is dropped silently; a path alone never counts.
  expect(await read({ _file: path }, { _file: elsewhere })).toEqual([])
  // Ids are looked up whole among those read from the file names, so text with a path in it finds
  // nothing. The error begins with the title.
  for (const id of [randomUUID(), `../imports/${_importFileId}`, 'imports']) {
    await expect(read({ _importFileId: id, _file: path, title: 'Hills' })).rejects.toThrow(
      'Hills: It is not on this machine',
    )
  }
})

test('what other players have listed reaches no program unless it is what it has to be', async () => {
  const source = { rawHeightmapUrl: 'https://maps.test/heights.raw', minMeters: 10, maxMeters: 90 }
  const readSource = async (change: object) =>
    (await readTerrainJob({ hillshadeSource: { ...source, ...change } }, nowhere, server))
      .hillshadeSource
  expect(await readSource({})).toEqual(source)
  // One bound that is no number is enough to drop the whole source, as the next line shows: the
  // text '90' is not converted.
  expect(await readSource({ minMeters: '--optfile', maxMeters: '/vsicurl/x' })).toBeUndefined()
  expect(await readSource({ maxMeters: '90' })).toBeUndefined()
  // In turn: another scheme, plain http from an origin that is not the server's, and https without
  // its slashes.
  for (const rawHeightmapUrl of ['file:///etc/passwd', 'http://127.0.0.1/printer', 'https:']) {
    expect(await readSource({ rawHeightmapUrl })).toBeUndefined()
  }
  const rawHeightmapUrl = 'http://courses.test/heights.raw'
  expect(await readSource({ rawHeightmapUrl })).toMatchObject({ rawHeightmapUrl })

  const utm = '+proj=utm +zone=32 +datum=WGS84'
  // Each pair has the given text and what is read from it. The first loses its trailing space; the
  // slashes in the nadgrids value are outside the characters that a parameter may have.
  for (const [sourceCrsProj4, read] of [
    [`${utm} `, utm],
    ['EPSG:32632+5783', 'EPSG:32632+5783'],
    [`${utm} +nadgrids=//attacker.test/share/x`, undefined],
    ['x[<VRTDataset></VRTDataset>', undefined],
    ['--optfile', undefined],
    ['/home/me/notes.txt', undefined],
    [['EPSG:4326'], undefined],
  ]) {
    expect((await readTerrainJob({ sourceCrsProj4 }, nowhere, server)).sourceCrsProj4).toBe(read)
  }

  const job = { coordinates: { center: ['--config', 49] }, distance: '--config' }
  expect(await readTerrainJob(job, nowhere, server)).toMatchObject({
    coordinates: undefined,
    distance: undefined,
  })
  const survey = { downloadURL: 'https://surveys.test/hills.tif' }
  const items = [{ downloadURL: 'file:///home/me/quarry.tif' }, survey]
  // toMatchObject compares the length of arrays too, so this also proves that the first item is
  // gone.
  expect(await readTerrainJob({ dataSource: { items } }, nowhere, server)).toMatchObject({
    dataSource: { items: [survey] },
  })
})
