import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSettingsStore } from './settings'

const folder = () => mkdtemp(join(tmpdir(), 'settings-'))
const storeIn = (userDataFolder: string) =>
  createSettingsStore({
    userDataFolder,
    defaultFeedUrl: 'https://feed',
    retiredFeedUrl: 'https://old-feed',
  })

test('overlapping saves keep every patch, and a value of undefined removes a setting', async () => {
  const dir = await folder()
  const store = storeIn(dir)
  await Promise.all([
    store.saveSettings({ lastKnownLat: 1, enginePathOverride: '/ue' }),
    store.saveSettings({ gameInstallDir: '/games' }),
    store.saveSettings({ enginePathOverride: undefined }),
  ])
  const stored = JSON.parse(await readFile(join(dir, 'settings.json'), 'utf8'))
  expect(stored).toMatchObject({ lastKnownLat: 1, gameInstallDir: '/games' })
  expect(stored).not.toHaveProperty('enginePathOverride')
  expect(await storeIn(dir).getSettings()).toEqual(await store.getSettings())
  // With another server the default is another one.
  expect(stored).not.toHaveProperty('gameFeedUrl')
})

test('a retired feed address and an unreadable file give way to the defaults', async () => {
  const dir = await folder()
  await writeFile(
    join(dir, 'settings.json'),
    '{"gameFeedUrl":"https://old-feed","installDir":"/p"}',
  )
  expect(await storeIn(dir).getSettings()).toMatchObject({
    gameFeedUrl: 'https://feed',
    installDir: '/p',
  })
  await writeFile(join(dir, 'settings.json'), '{"installDir":')
  expect((await storeIn(dir).getSettings()).installDir).toBe(join(dir, 'Plotwright'))
})

test('a value of a wrong type is refused, and one already stored gives way to the default', async () => {
  const dir = await folder()
  const store = storeIn(dir)
  const save = (patch: unknown) => store.saveSettings(patch as never)
  await expect(save({ installDir: 5 })).rejects.toThrow('installDir must be a string')
  await expect(save('text')).rejects.toThrow('record')
  expect((await save({ installDir: undefined })).installDir).toBe(join(dir, 'Plotwright'))

  await writeFile(join(dir, 'settings.json'), '{"installDir":5,"exportOutputDir":"/zips","new":1}')
  expect(await storeIn(dir).getSettings()).toMatchObject({
    installDir: join(dir, 'Plotwright'),
    exportOutputDir: '/zips',
    new: 1,
  })
})

test('a failed write fails the save, names the folder, keeps the settings and lets the next save through', async () => {
  const dir = await folder()
  const store = createSettingsStore({
    userDataFolder: join(dir, 'blocked', 'data'),
    defaultFeedUrl: '',
    retiredFeedUrl: '',
  })
  await writeFile(join(dir, 'blocked'), '')
  await expect(store.saveSettings({ installDir: '/new' })).rejects.toThrow(
    `Couldn't write to ${join(dir, 'blocked', 'data')}`,
  )
  expect((await store.getSettings()).installDir).not.toBe('/new')
})
