import { mkdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { checkContentUpdate } from './check-content-update'
import { type ContentManifest, requireConfinedManifest } from './content-manifest'
import { readInstallState } from './install-folder'
import { noise, syncBench, textTree } from './sync.fixture'
import { syncContent } from './sync-content'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

const chunk = 1000
/** Windows has no such permission. */
const executable = process.platform === 'win32' ? 0o666 : 0o755
const parts = (...seeds: number[]) => Buffer.concat(seeds.map(seed => noise(seed, chunk)))

test('installs, reports, and has nothing to fetch the second time', async () => {
  const bench = await syncBench()
  const content = { 'Game.sh': 'run', 'Content/a.pak': parts(1, 2, 3), empty: '', empty2: '' }
  const modes = { 'Game.sh': 0o755 }
  const manifest = await bench.feed.publish({ version: '1', content, modes, chunkSize: chunk })

  expect(await readInstallState(bench.installDir)).toEqual({
    installed: false,
    installedVersion: null,
    fileCount: 0,
  })
  expect(await bench.sync()).toEqual({
    ok: true,
    version: '1',
    filesWritten: 4,
    filesDeleted: 0,
    bytesDownloaded: 3003,
    cancelled: false,
  })
  expect(await bench.files()).toEqual(textTree(content))
  expect((await stat(join(bench.installDir, 'Game.sh'))).mode & 0o777).toBe(executable)
  expect(JSON.parse(await readFile(join(bench.installDir, '.qzmanifest.json'), 'utf8'))).toEqual(
    manifest,
  )
  const last = { filesDone: 4, filesTotal: 4, bytesDone: 3003, bytesTotal: 3003 }
  expect(bench.events[0]).toMatchObject({ phase: 'checking', message: 'Fetching manifest' })
  expect(bench.events.at(-1)).toEqual({ phase: 'done', message: 'Installed 1', ...last })

  bench.feed.requests = []
  bench.events.length = 0
  expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 0, bytesDownloaded: 0 })
  expect(bench.feed.requests).toEqual([])
  expect(bench.events.map(event => event.message)).toEqual([
    'Fetching manifest',
    'Updating to 1',
    'Removing stale files',
    'Installed 1',
  ])
})

test('an update reuses moved, swapped and partly changed content', async () => {
  const bench = await syncBench()
  const before = {
    'moved.bin': noise(1, 500),
    'swap-a': noise(2, 500),
    'swap-b': noise(3, 500),
    'big.pak': parts(10, 11, 12, 13, 14, 15),
  }
  await bench.feed.publish({ version: '1', content: before, chunkSize: chunk })
  await bench.sync()
  await bench.write('Saved/player.sav', 'mine')

  const after = {
    'new/moved.bin': before['moved.bin'],
    'swap-a': before['swap-b'],
    'swap-b': before['swap-a'],
    'big.pak': parts(11, 20, 12, 21, 22, 13, 20),
  }
  await bench.feed.publish({ version: '2', content: after, chunkSize: chunk })
  expect(await checkContentUpdate(bench.source, bench.installDir)).toEqual({
    installedVersion: '1',
    latestVersion: '2',
    hasUpdate: true,
    changedFiles: 4,
    removedFiles: 1,
    downloadBytes: 3 * chunk,
  })
  bench.feed.requests = []
  expect(await bench.sync()).toMatchObject({
    ok: true,
    filesWritten: 4,
    filesDeleted: 1,
    bytesDownloaded: 3 * chunk,
  })
  expect(bench.feed.requests).toMatchObject([{ range: 'bytes=1000-1999,3000-4999' }])
  expect(await bench.files()).toEqual({ ...textTree(after), 'Saved/player.sav': 'mine' })
})

test.each([
  { store: 'ignores ranges', faults: { ranges: 'none' }, requests: 2 + 3 },
  { store: 'serves single ranges only', faults: { ranges: 'single' }, requests: 1 + 2 },
  { store: 'compresses everything', faults: { gzip: true }, requests: 2 + 3 },
] as const)('a store that $store', async ({ faults, requests }) => {
  const bench = await syncBench()
  await bench.feed.publish({ version: '1', content: { a: parts(1, 2, 3) }, chunkSize: chunk })
  await bench.sync()
  const content = { a: parts(1, 4, 2, 5, 6, 3) }
  await bench.feed.publish({ version: '2', content, chunkSize: chunk })
  bench.feed.requests = []
  bench.feed.faults = faults
  expect(await bench.sync()).toMatchObject({ ok: true, bytesDownloaded: 3 * chunk })
  expect(bench.feed.requests).toHaveLength(requests)
  expect(await bench.files()).toEqual(textTree(content))
})

test.each(['cut', 'corrupt'] as const)('the first answer for every blob is %s', async fault => {
  const bench = await syncBench()
  const spoilOnce = () => {
    const seen = new Set<string>()
    bench.feed.faults.spoil = sha256 => {
      if (seen.has(sha256)) return
      seen.add(sha256)
      return fault
    }
  }
  const small = Array.from({ length: 40 }, (_, i) => [`small/${i}`, `small file ${i}`])
  const content = { a: parts(1, 2, 3), ...Object.fromEntries(small) }
  spoilOnce()
  await bench.feed.publish({ version: '1', content, chunkSize: chunk, bundleFilesUpTo: 100 })
  expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 41 })
  expect(await bench.files()).toEqual(textTree(content))

  spoilOnce()
  const next = { ...content, a: parts(1, 4, 2, 5, 6, 3) }
  await bench.feed.publish({ version: '2', content: next, chunkSize: chunk, bundleFilesUpTo: 100 })
  expect(await bench.sync()).toMatchObject({ ok: true, bytesDownloaded: 3 * chunk })
  expect(await bench.files()).toEqual(textTree(next))
})

test('a bundle of small files is fetched when enough of it is wanted', async () => {
  const bench = await syncBench()
  const named = (from: number) =>
    Object.fromEntries(Array.from({ length: 20 - from }, (_, i) => [`f${i + from}`, `${i + 10}`]))
  await bench.feed.publish({ version: '2', content: named(0), bundleFilesUpTo: 100 })
  const content = { ...named(5), twin: '13' }
  await bench.feed.publish({ version: '1', content, bundleFilesUpTo: 100 })
  expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 16, bytesDownloaded: 30 })
  expect(bench.feed.requests).toHaveLength(1)
  expect(await bench.files()).toEqual(textTree(content))

  // Five of its 20 files, a quarter of the bytes: single requests are cheaper.
  bench.feed.requests = []
  bench.feed.pointTo('2')
  await bench.sync()
  expect(bench.feed.requests).toHaveLength(5)
  expect(await bench.files()).toEqual(textTree(named(0)))
})

test.runIf(process.platform === 'linux')(
  'an install where no folder can be made fails at once and says so',
  async () => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { a: 'one' } })
    const unplugged = join(bench.folder, 'disk')
    await symlink('/no/such/disk', unplugged)
    for (const place of ['/proc/games', unplugged]) {
      const installDir = join(place, 'TeskGolf')
      const options = { installDir, signal: new AbortController().signal, onProgress: () => {} }
      await expect(syncContent(bench.source, options)).rejects.toThrow(
        `Couldn't write to ${installDir}: the folder isn't there and can't be made`,
      )
    }
  },
)

test('a cancelled install keeps its files and places only the rest later', async () => {
  const bench = await syncBench()
  const content = Object.fromEntries(
    Array.from({ length: 600 }, (_, i) => [`f${i}`, noise(i, 100)]),
  )
  await bench.feed.publish({ version: '1', content })
  const cancel = new AbortController()
  bench.feed.faults.spoil = () => {
    if (bench.feed.requests.length === 300) cancel.abort()
    return undefined
  }
  const first = await bench.sync(cancel.signal)
  expect(first).toMatchObject({ ok: false, version: '', cancelled: true })
  expect(first.filesWritten).toBeGreaterThan(250)
  expect(bench.events.at(-1)).toMatchObject({ phase: 'cancelled' })
  expect(await readInstallState(bench.installDir)).toMatchObject({ installed: false })

  const second = await bench.sync()
  expect(second).toMatchObject({ ok: true, filesWritten: 600 - first.filesWritten })
  expect(await bench.files()).toEqual(textTree(content))
})

test('an update stopped before its first file leaves the installed version as it was', async () => {
  const bench = await syncBench()
  await bench.feed.publish({ version: '1', content: { a: 'one' } })
  await bench.sync()
  await bench.feed.publish({ version: '2', content: { a: 'two' } })
  bench.feed.faults.spoil = () => 'corrupt'
  await expect(bench.sync()).rejects.toThrow('failed after 4 tries')
  bench.feed.pointTo('1')
  expect(await checkContentUpdate(bench.source, bench.installDir)).toMatchObject({
    hasUpdate: false,
  })
})

test('a cancel does not wait for a server that stays silent', async () => {
  const silence = new Promise<never>(() => {})
  const cancel = new AbortController()
  const running = syncContent(
    { fetchManifest: () => silence, blobUrls: () => silence },
    { installDir: '/nowhere', onProgress: () => {}, signal: cancel.signal },
  )
  cancel.abort()
  expect(await running).toMatchObject({ ok: false, cancelled: true })
})

describe('an update that stopped half-way', () => {
  // Version 2 replaces `a` and adds `extra`, then stops at a blob that nobody has.
  async function stoppedUpdate(own: Record<string, string> = {}) {
    const bench = await syncBench()
    for (const [path, content] of Object.entries(own)) await bench.write(path, content)
    const one = { a: 'one', b: 'one too' }
    await bench.feed.publish({ version: '1', content: one })
    await bench.sync()
    const two = { a: 'two', extra: 'new in two', b: noise(7, 50) }
    const { files } = await bench.feed.publish({ version: '2', content: two })
    bench.feed.faults.spoil = hash => (hash === files[2]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of b failed after 4 tries')
    bench.feed.faults = {}
    expect(await bench.files()).toMatchObject({ a: 'two', extra: 'new in two', b: 'one too' })
    return { ...bench, one }
  }

  test('is taken back when the feed returns to the installed version', async () => {
    const bench = await stoppedUpdate()
    bench.feed.pointTo('1')
    expect(await bench.sync()).toMatchObject({ ok: true, version: '1' })
    expect(await bench.files()).toEqual(textTree(bench.one))
  })

  test('is still known after a third version was tried as well', async () => {
    const bench = await stoppedUpdate()
    await bench.feed.publish({ version: '3', content: { b: noise(8, 50), a: 'one' } })
    bench.feed.faults.spoil = () => 'corrupt'
    await expect(bench.sync()).rejects.toThrow('failed after 4 tries')
    bench.feed.faults = {}
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual(textTree(bench.one))
  })

  test('leaves nothing behind when a third version could not replace what it had added', async () => {
    const bench = await stoppedUpdate()
    await bench.feed.publish({ version: '3', content: { ...bench.one, extra: 'new in three' } })
    bench.feed.faults.spoil = () => 'corrupt'
    await expect(bench.sync()).rejects.toThrow('failed after 4 tries')
    bench.feed.faults = {}
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual(textTree(bench.one))
  })

  test('leaves no file where it had replaced a folder', async () => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { 'data/old': 'one' } })
    await bench.sync()
    const two = { data: 'now a file', b: noise(7, 50) }
    const { files } = await bench.feed.publish({ version: '2', content: two })
    bench.feed.faults.spoil = hash => (hash === files[1]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of b failed after 4 tries')
    bench.feed.faults = {}
    const three = { 'data/new': 'three' }
    await bench.feed.publish({ version: '3', content: three })
    await bench.sync()
    expect(await bench.files()).toEqual(three)
  })

  test('leaves a large file that a newer version is rebuilt from', async () => {
    const bench = await syncBench()
    const publish = (version: string, content: Record<string, Buffer>) =>
      bench.feed.publish({ version, content, chunkSize: chunk })
    await publish('1', { pak: parts(1, 2, 3, 4, 5, 6) })
    await bench.sync()
    const { files } = await publish('2', { pak: parts(1, 2, 3, 20, 4, 5, 6), b: noise(7, 50) })
    bench.feed.faults.spoil = hash => (hash === files[1]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of b failed after 4 tries')
    bench.feed.faults = {}
    const three = { pak: parts(1, 2, 3, 21, 4, 5, 6) }
    await publish('3', three)
    const { fetchManifest } = bench.source
    const stopLooking = new AbortController()
    bench.source.fetchManifest = async signal => {
      const manifest = await fetchManifest(signal)
      setImmediate(() => stopLooking.abort())
      return manifest
    }
    expect(await bench.sync(stopLooking.signal)).toMatchObject({ cancelled: true })
    const stop = new AbortController()
    await bench.sync(stop.signal, ({ phase }) => phase === 'downloading' && stop.abort())
    bench.feed.requests = []
    await bench.sync()
    // Only what is new; what follows it has moved with either version.
    expect(bench.feed.requests).toMatchObject([{ sent: chunk }])
    expect(await bench.files()).toEqual(textTree(three))
  })

  test('gives back the stale files that it had already deleted', async () => {
    const bench = await syncBench()
    const one = { a: 'one', gone: 'in two' }
    await bench.feed.publish({ version: '1', content: one })
    await bench.sync()
    await bench.feed.publish({ version: '2', content: { a: 'one' } })
    // The last step of all cannot write.
    const blocked = join(bench.installDir, `.qzmanifest.json.tmp-${process.pid}`)
    await mkdir(blocked)
    await expect(bench.sync()).rejects.toThrow('EISDIR')
    await rm(blocked, { recursive: true })
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual(one)
  })

  test('keeps what already stood where it added a file', async () => {
    const bench = await stoppedUpdate({ extra: 'new in two' })
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual({ ...textTree(bench.one), extra: 'new in two' })
  })

  test('gives back the installed file whose name it changed only in case', async () => {
    const bench = await syncBench()
    // `data` leads to `Data`, as on a disk that ignores case.
    await mkdir(join(bench.installDir, 'Data'), { recursive: true })
    await symlink('Data', join(bench.installDir, 'data'))
    await bench.feed.publish({ version: '1', content: { 'Data/a': 'one' } })
    await bench.sync()
    const two = { 'data/a': 'two', b: noise(7, 50) }
    const { files } = await bench.feed.publish({ version: '2', content: two })
    bench.feed.faults.spoil = hash => (hash === files[1]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('failed after 4 tries')
    expect(await bench.files()).toMatchObject({ 'Data/a': 'two' })
    bench.feed.faults = {}
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual({ 'Data/a': 'one' })
  })

  test("leaves a file alone that the player has put in an added file's place", async () => {
    const bench = await stoppedUpdate()
    await bench.write('extra', 'mine')
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual({ ...textTree(bench.one), extra: 'mine' })
  })
})

describe('an update that stopped, for a version then published anew under its name', () => {
  test.each<{ change: string; anew: Record<string, string> }>([
    { change: 'drops a file', anew: { a: 'anew' } },
    { change: 'makes a folder of a file', anew: { a: 'anew', 'extra/inner': 'deep' } },
  ])('$change', async ({ anew }) => {
    const bench = await syncBench()
    const { files } = await bench.feed.publish({ version: '1', content: { extra: 'x', b: 'lost' } })
    bench.feed.faults.spoil = hash => (hash === files[1]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of b failed')
    expect(await bench.files()).toMatchObject({ extra: 'x' })
    bench.feed.faults = {}
    await bench.feed.publish({ version: '1', content: anew })
    await bench.sync()
    expect(await bench.files()).toEqual(anew)
  })
})

test('what a killed update left behind makes the game an unfinished one, and goes', async () => {
  const bench = await syncBench()
  await bench.feed.publish({ version: '1', content: { 'Data/a': 'one' } })
  await bench.sync()
  expect(await checkContentUpdate(bench.source, bench.installDir)).toMatchObject({
    hasUpdate: false,
  })
  await bench.write('Data/a.qztmp-1', 'half')
  await bench.write('.qzmanifest.json.tmp-1', 'half')
  await bench.write('.qzsync-progress.json', JSON.stringify({ version: '2', placed: {} }))
  expect(await checkContentUpdate(bench.source, bench.installDir)).toMatchObject({
    hasUpdate: true,
  })
  await bench.sync()
  expect(await bench.files()).toEqual({ 'Data/a': 'one' })
})

test('a sync mends files that lost their content, and sets changed permissions', async () => {
  const bench = await syncBench()
  const content = { 'Game.sh': 'run', a: 'one', b: 'two', c: 'three' }
  await bench.feed.publish({ version: '1', content })
  await bench.sync()
  await bench.write('a', '')
  await rm(join(bench.installDir, 'b'))
  await bench.feed.publish({ version: '2', content, modes: { 'Game.sh': 0o755 } })
  expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 2 })
  expect(await bench.files()).toEqual(content)
  expect((await stat(join(bench.installDir, 'Game.sh'))).mode & 0o777).toBe(executable)
})

test('a game whose program is gone can be updated, which brings everything back', async () => {
  const bench = await syncBench()
  const content = { 'Game.exe': 'program', 'Data/a': 'one' }
  await bench.feed.publish({ version: '1', content, entrypoint: 'Game.exe' })
  await bench.sync()
  await rm(join(bench.installDir, 'Game.exe'))
  await rm(join(bench.installDir, 'Data'), { recursive: true })
  expect(await checkContentUpdate(bench.source, bench.installDir)).toMatchObject({
    hasUpdate: true,
    changedFiles: 1,
    downloadBytes: 7,
  })
  await bench.sync()
  expect(await bench.files()).toEqual(content)
})

describe("a player's own file, when a version brings one of that name,", () => {
  test('is kept beside it, and stays when the version goes', async () => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { a: 'one' } })
    await bench.sync()
    await bench.write('Mods/map.pak', 'mine')
    await bench.write('Mods/map.pak.yours', 'mine, too')
    const two = { a: 'two', 'Mods/map.pak': 'new' }
    await bench.feed.publish({ version: '2', content: two })
    await bench.sync()
    const kept = { 'Mods/map.pak.yours': 'mine, too', 'Mods/map.pak.yours-2': 'mine' }
    expect(await bench.files()).toEqual({ ...two, ...kept })
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual({ a: 'one', ...kept })
  })

  test('is told from what an update that stopped has put there', async () => {
    const bench = await syncBench()
    const { files } = await bench.feed.publish({ version: '1', content: { a: 'one', b: 'lost' } })
    bench.feed.faults.spoil = hash => (hash === files[1]?.sha256 ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of b failed')
    bench.feed.faults = {}
    await bench.write('b', 'mine')
    await bench.feed.publish({ version: '2', content: { a: 'two', b: 'two' } })
    await bench.sync()
    expect(await bench.files()).toEqual({ a: 'two', b: 'two', 'b.yours': 'mine' })
  })

  test('is told from the game in a copy that lost its manifest', async () => {
    const bench = await syncBench()
    const [start, end, newEnd] = [1, 2, 3].map(seed => noise(seed, 4096)) as [
      Buffer,
      Buffer,
      Buffer,
    ]
    await bench.write('Game.sh', 'old')
    await bench.write('game.pak', Buffer.concat([start, end]))
    await bench.write('map.pak', 'mine')
    const content = {
      'Game.sh': 'new',
      'game.pak': Buffer.concat([start, newEnd]),
      'map.pak': Buffer.concat([end, newEnd]),
    }
    await bench.feed.publish({ version: '1', entrypoint: 'Game.sh', content, chunkSize: 4096 })
    await bench.sync()
    expect(await bench.files()).toEqual(textTree({ ...content, 'map.pak.yours': 'mine' }))
  })
})

test('a path spelled in another way is the same file', async () => {
  const bench = await syncBench()
  await bench.feed.publish({ version: '1', content: { 'a/b': 'one', c: 'c' } })
  await bench.sync()
  await bench.feed.publish({ version: '2', content: { './a//b': 'two', c: 'c' } })
  expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 1, filesDeleted: 0 })
  expect(await bench.files()).toEqual({ 'a/b': 'two', c: 'c' })
})

test('a download that brings more than its manifest says is cut off', async () => {
  const bench = await syncBench()
  const manifest = await bench.feed.publish({ version: '1', content: { a: noise(1, 5000) } })
  const source = {
    ...bench.source,
    fetchManifest: async () => ({
      ...manifest,
      files: manifest.files.map(file => ({ ...file, size: 4 })),
    }),
  }
  const signal = new AbortController().signal
  const { installDir } = bench
  await expect(
    syncContent(source, { installDir, signal, retryBaseMs: 5, onProgress: () => {} }),
  ).rejects.toThrow('longer than the 4 bytes')
  expect(await bench.files()).not.toHaveProperty('a')
})

test.each(['edited', 'deleted'])('an installed file that was %s is no source', async change => {
  const bench = await syncBench()
  await bench.feed.publish({ version: '1', content: { a: 'same' } })
  await bench.sync()
  if (change === 'edited') await bench.write('a', 'mine')
  else await rm(join(bench.installDir, 'a'))
  await bench.feed.publish({ version: '2', content: { a: 'same', b: 'same', c: 'same' } })
  expect(await bench.sync()).toMatchObject({ ok: true })
  expect(await bench.files()).toMatchObject({ b: 'same', c: 'same' })
})

describe('names that change their kind', () => {
  test('files become folders and folders files', async () => {
    const bench = await syncBench()
    const one = { x: 'file', 'y/deep/1': 'one', 'y/2': 'two', 'z/old': 'z' }
    await bench.feed.publish({ version: '1', content: one })
    await bench.sync()
    // A killed run was writing it, and it must not keep `y` a folder.
    await bench.write('y/deep/1.qztmp-1', 'half')
    const many = Array.from({ length: 20 }, (_, i) => [`x/${i}`, `${i}`])
    const two = {
      'x/inner': 'file',
      ...Object.fromEntries(many),
      y: 'now a file',
      'z/old/er': 'new',
    }
    const { files } = await bench.feed.publish({ version: '2', content: two })
    // Stops when most is done, and has to carry on from there.
    const last = files.find(file => file.path === 'x/19')?.sha256
    bench.feed.faults.spoil = hash => (hash === last ? 'corrupt' : undefined)
    await expect(bench.sync()).rejects.toThrow('download of x/19 failed')
    bench.feed.faults = {}
    await bench.sync()
    expect(await bench.files()).toEqual(two)
    bench.feed.pointTo('1')
    await bench.sync()
    expect(await bench.files()).toEqual(one)
  })

  test("a folder with the player's files stays and is named", async () => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { 'y/1': 'one' } })
    await bench.sync()
    await bench.write('y/mine', 'mine')
    await bench.feed.publish({ version: '2', content: { y: 'now a file' } })
    await expect(bench.sync()).rejects.toThrow(join(bench.installDir, 'y'))
    expect(await bench.files()).toMatchObject({ 'y/mine': 'mine' })
  })

  test('a change of case keeps the new file, whether or not the disk tells them apart', async () => {
    const bench = await syncBench()
    // `data` leads to `Data`, as on a disk that ignores case.
    await mkdir(join(bench.installDir, 'Data'), { recursive: true })
    await symlink('Data', join(bench.installDir, 'data'))
    await bench.feed.publish({ version: '1', content: { 'Data/a': 'one', 'B.pak': 'b' } })
    await bench.sync()
    await bench.feed.publish({ version: '2', content: { 'data/a': 'two', 'b.pak': 'b' } })
    await bench.sync()
    expect(await bench.files()).toEqual({ 'Data/a': 'two', 'b.pak': 'b' })
  })
})

test.each(['../outside', '/etc/outside', 'a/../../outside', 'C:\\outside'])(
  'a manifest that lists %s writes nothing',
  async path => {
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { ok: 'fine', [path]: 'bad' } })
    await expect(bench.sync()).rejects.toThrow(path)
    expect(await bench.files()).toEqual({})
  },
)

test.each([
  [{ entrypoint: 5 }, 'it names no program'],
  [{ files: [{ path: 'Game.sh', mode: 0o4755 }] }, 'has the mode 2541'],
  [{ files: [{ path: 'Data/nul.pak' }] }, 'no name for a file'],
  [{ files: [{ path: 'Game.exe:hidden' }] }, 'no name for a file'],
  [{ files: [null] }, 'its file 1 is unreadable'],
  [{ files: [{ path: 'a', sha256: 'a', size: 1, chunks: [null] }] }, '"a" can\'t be put together'],
  [{ bundles: [null] }, 'its bundles are unreadable'],
])('a manifest with %j is refused', (change, reason) => {
  const manifest = { version: '1', files: [], ...change } as unknown as ContentManifest
  expect(() => requireConfinedManifest(manifest, '/games')).toThrow(reason)
})

test('a damaged installed manifest never leads a deletion out of the folder', async () => {
  const bench = await syncBench()
  const outside = join(bench.folder, 'outside')
  await writeFile(outside, 'mine')
  const files = [{ path: '../outside', sha256: 'x', size: 1 }, null]
  await bench.write('.qzmanifest.json', JSON.stringify({ version: '0', files }))
  await bench.feed.publish({ version: '1', content: { a: 'a' } })
  expect(await bench.sync()).toMatchObject({ ok: true, filesDeleted: 0 })
  expect(await readFile(outside, 'utf8')).toBe('mine')
})
