import { chmod, lstat, mkdir, readFile, rename, stat, symlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { readBuildConfig } from '../../bridge/build-config'
import type { RequestAnswer, RequestArgs, RequestName } from '../../bridge/operations'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import { createHostJobs } from '../state/host-jobs'
import { createSettingsStore } from '../state/settings'
import { registerSettings } from '../state/settings-operations'
import { noise, syncBench } from './sync.fixture'
import { registerSync } from './sync-operations'

type Bench = Awaited<ReturnType<typeof syncBench>>

/** A start of the launcher, with its data in the bench's folder. */
function startLauncher({ folder, server }: Bench) {
  const userDataFolder = join(folder, 'data')
  const settings = { userDataFolder, defaultFeedUrl: server.url, retiredFeedUrl: '' }
  const { table, call } = createHandlers()
  const host = {
    identity: { packaged: true },
    buildConfig: readBuildConfig({}),
    userDataFolder,
    settings: createSettingsStore(settings),
    jobs: createHostJobs(),
    ending: new AbortController().signal,
  } as unknown as HostContext
  registerSettings(table, host)
  registerSync(table, host)
  return <K extends RequestName>(name: K, ...args: RequestArgs<K>) =>
    call({ send() {} }, name, args) as Promise<Awaited<RequestAnswer<K>>>
}

/** Where an earlier launcher has left the game, which stored no settings. `arrange` answers what the player chooses. */
test.each<{ game: string; arrange(game: string, data: string): Promise<string | undefined> }>([
  {
    game: 'in the usual folder',
    async arrange(game, data) {
      await rename(game, join(data, 'TeskGolf'))
      return undefined
    },
  },
  {
    game: 'behind a link to another disk',
    async arrange(game, data) {
      await symlink(game, join(data, 'TeskGolf'), 'junction')
      return undefined
    },
  },
  {
    game: 'that was moved, or copied from a friend',
    async arrange(game, data) {
      const disk = join(data, '../disk')
      await mkdir(disk)
      await rename(game, join(disk, 'TeskGolf'))
      return disk
    },
  },
  {
    game: 'that was moved, and is chosen itself',
    async arrange(game, data) {
      const moved = join(data, '../disk/TeskGolf')
      await mkdir(dirname(moved))
      await rename(game, moved)
      return moved
    },
  },
  {
    game: 'on a disk that a family shares',
    async arrange(game, data) {
      const disk = join(data, '../disk')
      await mkdir(disk)
      await rename(game, join(disk, 'TeskGolf'))
      for (const folder of [disk, join(disk, 'TeskGolf')]) await chmod(folder, 0o777)
      return disk
    },
  },
])(
  "a game $game is installed, and an update leaves the player's own files",
  async ({ arrange }) => {
    const bench = await syncBench()
    const { folder, feed } = bench
    const pak = noise(1, 1000)
    await feed.publish({ version: '1', content: { 'Game.sh': 'run', 'Paks/a.pak': pak } })
    await bench.sync()
    const data = join(folder, 'data')
    await mkdir(data)
    const chosen = await arrange(bench.installDir, data)

    const call = startLauncher(bench)
    if (chosen) await call('setInstallLocation', chosen)
    const { installDir, installed } = await call('getGameInstallState')
    expect(installed).toBe(true)
    expect(await call('checkGameUpdate')).toMatchObject({ hasUpdate: false })

    const mods = ['notes.txt', 'constructor', 'Paks/mod_P.pak', 'Binaries/libmod.so']
    for (const path of mods) {
      await mkdir(dirname(join(installDir, path)), { recursive: true })
      await writeFile(join(installDir, path), path)
    }
    const moved = join(folder, 'moved')
    await rename(join(installDir, 'Paks'), moved)
    await symlink(moved, join(installDir, 'Paks'), 'junction')
    await feed.publish({ version: '2', content: { 'Game.sh': 'go', 'Paks/a.pak': pak } })
    expect(await call('syncGame')).toMatchObject({ ok: true, bytesDownloaded: 2 })
    for (const path of mods) expect(await readFile(join(installDir, path), 'utf8')).toBe(path)
    expect((await lstat(join(installDir, 'Paks'))).isSymbolicLink()).toBe(true)
  },
)

describe.skipIf(process.platform === 'win32')('a game that', () => {
  test('lies where others may write is theirs to update, and to go on with where a download stopped', async () => {
    const bench = await syncBench()
    await chmod(bench.folder, 0o777)
    const stop = new AbortController()
    bench.feed.faults.spoil = () => void stop.abort()
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    await bench.feed.publish({ version: '1', content: { 'Paks/a.pak': noise(1, 1000) } })
    expect(await bench.sync(stop.signal)).toMatchObject({ cancelled: true })
    for (const folder of ['', '.qzchunks', 'Paks']) {
      expect((await stat(join(bench.installDir, folder))).mode & 0o777).toBe(0o777)
    }
  })

  test('has a file on another disk finds its new version there', async () => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { 'a.pak': 'old' } })
    await bench.sync()
    const [file, moved] = [join(bench.installDir, 'a.pak'), join(bench.folder, 'moved.pak')]
    await rename(file, moved)
    await symlink(moved, file)
    await bench.feed.publish({ version: '2', content: { 'a.pak': 'new' } })
    await bench.sync()
    expect(await readFile(moved, 'utf8')).toBe('new')
    expect((await lstat(file)).isSymbolicLink()).toBe(true)
  })
})
