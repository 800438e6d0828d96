import {
  chmod,
  chown,
  lchown,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import { createSettingsStore } from './settings'
import { registerSettings } from './settings-operations'

vi.mock('../files/other-people', () => ({
  otherPeople: async () => ({ areHere: true, mayBeIn: () => false }),
}))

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
    store.saveSettings({ gameInstallDir: '/games', filledFolders: { '/games': 'a' } }),
    store.saveSettings({ filledFolders: { '/project': 'b' } }),
    store.saveSettings({ enginePathOverride: undefined }),
  ])
  const stored = JSON.parse(await readFile(join(dir, 'settings.json'), 'utf8'))
  expect(stored).toMatchObject({ lastKnownLat: 1, gameInstallDir: '/games' })
  expect(stored.filledFolders).toEqual({ '/games': 'a', '/project': 'b' })
  expect(stored).not.toHaveProperty('enginePathOverride')
  expect(await storeIn(dir).getSettings()).toEqual(await store.getSettings())
  // With another server the default is another one.
  expect(stored).not.toHaveProperty('gameFeedUrl')
})

test('what lies in the usual folders counts as filled by this launcher only for who had it before', async () => {
  const dir = await folder()
  await storeIn(dir).saveSettings({ lastKnownLat: 1 })
  expect((await storeIn(dir).getSettings()).filledFolders).toEqual({})
  const own = { [join(dir, 'Plotwright')]: '', [join(dir, 'TeskGolf')]: '' }
  for (const older of ['{"lastKnownLat":1}', '{"filledFolders":["/games"]}']) {
    await writeFile(join(dir, 'settings.json'), older)
    expect((await storeIn(dir).getSettings()).filledFolders).toEqual(own)
  }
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

// Only root can make another user's files.
test.runIf(process.getuid?.() === 0)(
  "nothing is installed into another user's folder on a shared disk",
  async () => {
    const nobody = 65_534
    const settings = storeIn(await folder())
    const { table, call } = createHandlers()
    registerSettings(table, { settings } as HostContext)
    const install = (disk: string) => call({ send() {} }, 'setInstallLocation', [disk])

    const [empty, theirs, linked] = [await folder(), await folder(), await folder()]
    await mkdir(join(theirs, 'TeskGolf'))
    await chown(join(theirs, 'TeskGolf'), nobody, nobody)
    await expect(install(theirs)).rejects.toThrow(join(theirs, 'TeskGolf'))
    await symlink(empty, join(linked, 'TeskGolf'))
    await lchown(join(linked, 'TeskGolf'), nobody, nobody)
    await chmod(empty, 0o755)
    await expect(install(linked)).rejects.toThrow(join(linked, 'TeskGolf'))
    // Archives bring links that are the player's own.
    const unpacked = await folder()
    await symlink(empty, join(unpacked, 'TeskGolf'))
    await install(unpacked)
    expect((await stat(empty)).mode & 0o777).toBe(0o755)

    const open = await folder()
    await chmod(open, 0o777)
    await mkdir(join(open, 'games'))
    await expect(install(join(open, 'games'))).rejects.toThrow(`what is in ${open},`)

    // Whoever owns a folder may exchange what others have in it.
    const around = await folder()
    await chmod(around, 0o1777)
    await mkdir(join(around, 'games'))
    await symlink(empty, join(around, 'link'))
    await chown(around, nobody, nobody)
    for (const name of ['games', 'link']) {
      await expect(install(join(around, name))).rejects.toThrow(`what is in ${around},`)
    }
    // But some players' homes lie in a relative's folder.
    vi.stubEnv('HOME', join(around, 'games'))
    onTestFinished(() => void vi.unstubAllEnvs())
    await install(join(around, 'games'))

    // From now on nobody else can make them, or write there.
    await mkdir(join(empty, 'TeskGolf'), { recursive: true })
    await chmod(join(empty, 'TeskGolf'), 0o777)
    for (const _ of ['first', 'again']) {
      expect(await install(empty)).toMatchObject({ gameInstallDir: join(empty, 'TeskGolf') })
    }
    expect(await readdir(empty, { recursive: true })).toEqual(['Plotwright', 'TeskGolf'])
    expect((await stat(join(empty, 'TeskGolf'))).mode & 0o777).toBe(0o700)
  },
)
