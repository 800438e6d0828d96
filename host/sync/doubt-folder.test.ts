/*
 * Runs whole installs and updates against a feed and real folders, to check what a sync does with
 * a folder that it did not fill itself. Most of the setup is on disk: records, links and files are
 * laid out first, then the install location is set and the operations are called. The tests then
 * compare the install state, the error texts and the files that are left. A manifest with an
 * entrypoint takes the path for a game, and one without takes the path for the editor project.
 */
import { createHash } from 'node:crypto'
import {
  chown,
  link,
  mkdir,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { readBuildConfig } from '../../bridge/build-config'
import type { RequestAnswer, RequestArgs, RequestName } from '../../bridge/operations'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import { createHostJobs } from '../state/host-jobs'
import { createSettingsStore } from '../state/settings'
import { registerSettings } from '../state/settings-operations'
import { doubtFolder } from './doubt-folder'
import { noise, readTree, syncBench, textTree } from './sync.fixture'
import { registerSync } from './sync-operations'

// A fixed answer, so the results don't depend on which accounts the computer running the tests
// has: there are other people, but they can't get into any folder.
vi.mock('../files/other-people', () => ({
  otherPeople: async () => ({ areHere: true, mayBeIn: () => false }),
}))

/**
 * Puts together a host with just the fields listed here; the cast hides that the rest are
 * undefined. A second launcher can be given the first one's bench: both then share the folder and
 * the feed, while each keeps its settings in its own data folder.
 */
async function launcher(data = 'data', given?: Awaited<ReturnType<typeof syncBench>>) {
  const bench = given ?? (await syncBench())
  const userDataFolder = join(bench.folder, data)
  const { table, call } = createHandlers()
  const host = {
    identity: { packaged: true },
    buildConfig: readBuildConfig({}),
    userDataFolder,
    settings: createSettingsStore({
      userDataFolder,
      defaultFeedUrl: bench.server.url,
      retiredFeedUrl: '',
    }),
    jobs: createHostJobs(),
    ending: new AbortController().signal,
  } as unknown as HostContext
  registerSettings(table, host)
  registerSync(table, host)
  return {
    ...bench,
    call: <K extends RequestName>(name: K, ...args: RequestArgs<K>) =>
      call({ send() {} }, name, args) as Promise<Awaited<RequestAnswer<K>>>,
  }
}

const chunkSize = 1000
/**
 * Each seed stands for one chunk, so two files that share a seed at the same place share that
 * chunk: parts(1, 2, 3) and parts(1, 2, 4) differ only in their last 1000 bytes.
 */
const parts = (...seeds: number[]) => Buffer.concat(seeds.map(seed => noise(seed, chunkSize)))

test('a game that somebody else has put together is looked over before it is played', async () => {
  const { folder, feed, call } = await launcher()
  const games = join(folder, 'Games')
  const place = async (path: string, content: string | Buffer) => {
    await mkdir(join(games, 'TeskGolf', path, '..'), { recursive: true })
    await writeFile(join(games, 'TeskGolf', path), content)
  }
  const entrypoint = 'Game.sh'
  const paks = { 'a.pak': parts(1, 2, 3), 'same.pak': parts(5), 'old_P.pak': parts(6, 7) }
  const content = { 'Game.sh': 'run', ...paks }
  const manifest = await feed.publish({ version: '1', entrypoint, content, chunkSize })
  for (const [path, bytes] of Object.entries(content)) await place(path, bytes)
  // As long as the published 'run', so the size can't give it away and only the hash can.
  await place('Game.sh', 'bad')
  await place('libm.so.6', 'bad')
  await place('b/CrashReporter', 'bad')
  // Plain objects inherit a property of this name, so looking the path up in one would find
  // something that no record has put there.
  await place('constructor', 'bad')
  // This link stays inside the game, so it is no reason to refuse the folder. It still has to go:
  // version 2 brings 'Binaries/Game', which must land in a real folder and not in 'b'.
  await symlink('b', join(games, 'TeskGolf/Binaries'), 'junction')
  // Differs from the 'new_P.pak' of version 2 only in case, which must not be enough to pass for
  // the game's own file.
  await place('new_p.pak', 'bad')
  await place('Paks/evil_P.pak', 'bad')
  await place('notes.txt', 'mine')
  // On Windows disks, files have a short name as well.
  await link(join(games, 'TeskGolf/notes.txt'), join(folder, 'NOTES~1.TXT'))
  // Whoever handed it out can still change what these lead to.
  const theirs = ['a.pak', 'same.pak'].map(name => join(folder, name))
  // The content is right, but the file has a second name outside the game. Keeping it in place
  // would let a write to that name change the installed file.
  await link(join(games, 'TeskGolf/same.pak'), theirs[1]!)
  await rename(join(games, 'TeskGolf/a.pak'), theirs[0]!)
  await symlink(theirs[0]!, join(games, 'TeskGolf/a.pak'))

  // Its own records tell of a file that a link leads to.
  const home = join(folder, 'home')
  await mkdir(home)
  await writeFile(join(home, '.bashrc'), 'known')
  await symlink(home, join(games, 'TeskGolf/Links'), 'junction')
  // Hash and size are true for 'known', so this record would hold if it were checked. The file may
  // only be spared because its path leads out of the game through a link.
  const sha256 = createHash('sha256').update('known').digest('hex')
  const path = 'Links/.bashrc'
  const files = [...manifest.files, { path, sha256, size: 5 }]
  await place('.qzmanifest.json', JSON.stringify({ ...manifest, files }))
  // Listing the path as added claims that a sync has put it there, which would let a later sync
  // delete it.
  const progress = { version: '1', placed: {}, added: { [path]: [sha256] } }
  await place('.qzsync-progress.json', JSON.stringify(progress))

  await call('setInstallLocation', games)
  // The records are complete and name version 1, yet they came with the folder and so don't count
  // as an install.
  expect(await call('getGameInstallState')).toMatchObject({ installed: false })
  expect(await call('checkGameUpdate')).toMatchObject({ installedVersion: null, hasUpdate: true })

  const newer = { 'a.pak': parts(1, 2, 4), 'same.pak': parts(5), 'new_P.pak': parts(6, 8) }
  const latest = { 'Game.sh': 'run', 'Binaries/Game': 'go', ...newer }
  await feed.publish({ version: '2', entrypoint, content: latest, chunkSize })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The 5 bytes are 'run' and 'go'. The paks of version 2 have 3 + 1 + 2 = 6 chunks and 5 are
  // fetched, so one chunk comes from what was already on the disk.
  expect(await call('syncGame')).toMatchObject({ ok: true, bytesDownloaded: 5 + 5 * chunkSize })
  expect(await call('getGameInstallState')).toMatchObject({ installed: true })
  // Writes through the outside names after the sync. The tree below would show 'bad' in a pak if
  // one were still tied to them.
  for (const file of theirs) await writeFile(file, 'bad')
  // Files that no record named are kept under a new name, even the harmless note. The old pak is
  // gone altogether, because the records named it and its hash held.
  expect(await readTree(join(games, 'TeskGolf'))).toEqual({
    ...textTree(latest),
    'libm.so.6.yours': 'bad',
    'b/CrashReporter.yours': 'bad',
    'constructor.yours': 'bad',
    'new_p.pak.yours': 'bad',
    'Paks/evil_P.pak.yours': 'bad',
    'notes.txt.yours': 'mine',
  })
  expect(await readFile(join(home, '.bashrc'), 'utf8')).toBe('known')
})

test('a first sync that was stopped leaves nothing that only its version had a name for', async () => {
  const { installDir, write, feed, sync, files } = await syncBench()
  await write('libz.so', 'bad')
  // Called directly, since this test drives the sync without the launcher's operations.
  await doubtFolder(installDir)
  // So many that the sync doesn't look at all of them at once.
  const paks = Array.from({ length: 300 }, (_, index) => [`${index}.pak`, `${index}`])
  const older = { ...Object.fromEntries(paks), 'libz.so': 'good' }
  await feed.publish({ version: '1', entrypoint: '0.pak', content: older })
  const stop = new AbortController()
  // Stops the sync from within the feed, once the transfer is under way.
  feed.faults.spoil = () => void stop.abort()
  expect(await sync(stop.signal)).toMatchObject({ cancelled: true })
  // Version 1 has a file of this name, so the foreign one keeps its place until it is replaced,
  // and the stop came before that.
  expect(await files()).toMatchObject({ 'libz.so': 'bad' })
  await feed.publish({ version: '2', entrypoint: 'Game.sh', content: { 'Game.sh': 'run' } })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await sync()
  // Version 2 doesn't know the name. That the stopped version did must not turn the foreign file
  // into one of the game's, so it is set aside and not deleted, while the paks that had arrived
  // are removed.
  expect(await files()).toEqual({ 'Game.sh': 'run', 'libz.so.yours': 'bad' })
})

test('a folder whose records are too long to be remembered is not taken over', async () => {
  const { folder, feed, call } = await launcher()
  const game = join(folder, 'Games/TeskGolf')
  await mkdir(game, { recursive: true })
  // No text: each of these bytes is read as a character of three.
  const [start, end] = ['{"version":"1","files":[{"path":"a","size":1,"sha256":"', '"}]}']
  // Read as UTF-8, each 0xff becomes a replacement character, which takes three bytes when written
  // again: 45 million bytes of records would grow to 135 million.
  const records = Buffer.concat([Buffer.from(start), Buffer.alloc(45e6, 0xff), Buffer.from(end)])
  await writeFile(join(game, '.qzmanifest.json'), records)
  await writeFile(join(game, 'a'), 'a')
  await feed.publish({ version: '1', content: { 'a.pak': 'a' } })
  await call('setInstallLocation', join(folder, 'Games'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await call('syncGame')).error).toContain('too long')
  expect(await call('getGameInstallState')).toMatchObject({ installed: false })
})

test('nothing is installed through a link that a folder came with', async () => {
  const { folder, feed, call } = await launcher()
  await mkdir(join(folder, 'Games/TeskGolf'), { recursive: true })
  const documents = join(folder, 'Documents')
  await mkdir(documents)
  await symlink(documents, join(folder, 'Games/TeskGolf/Content'), 'junction')
  await feed.publish({ version: '1', content: { 'Content/Paks/a.pak': 'a' } })
  await call('setInstallLocation', join(folder, 'Games'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The second try must be refused as well: a failed sync must not leave the folder looking as if
  // it had been checked.
  for (const _ of ['first', 'again']) {
    expect((await call('syncGame')).error).toContain('Content is a link that leads out of')
  }
  const game = join(folder, 'TeskGolf')
  // Now the game folder itself is the link, not a folder within it.
  await symlink(documents, game, 'junction')
  await call('setInstallLocation', folder)
  expect((await call('syncGame')).error).toContain(`${game} is a link`)
  expect(await readTree(documents)).toEqual({})
})

test("a project that was there before keeps the player's own work", async () => {
  const { folder, feed, call } = await launcher()
  const project = join(folder, 'Games/TeskGolf')
  const course = join(folder, 'disk/Pine')
  for (const place of [course, join(project, 'Plugins'), join(project, 'Content/Python')]) {
    await mkdir(place, { recursive: true })
  }
  // A course may lie on another disk. Only 'Plugins' itself has to be inside the project, so a
  // link below it is left alone.
  await symlink(course, join(project, 'Plugins/Pine'), 'junction')
  await writeFile(join(project, 'Content/Python/own.py'), 'mine')
  // Somebody else may have made it, and wait behind a link for what is written there.
  await mkdir(join(project, 'Saved/Logs'), { recursive: true })
  await writeFile(join(project, 'Saved/Logs/own.log'), 'mine')
  // Both links lead out of the project from 'Saved', where such links are removed. The log beside
  // them is an ordinary file and stays.
  await symlink(folder, join(project, 'Saved/CourseExports'), 'junction')
  await symlink(folder, join(project, 'Saved/Logs/Plotwright'), 'junction')
  await feed.publish({ version: '1', content: { 'Content/Python/tools.py': 'good' } })
  await call('setInstallLocation', join(folder, 'Games'))
  expect(await call('syncGame')).toMatchObject({ ok: true })
  expect(await readdir(join(project, 'Content/Python'))).toEqual(['own.py', 'tools.py'])
  expect(await readdir(join(project, 'Plugins'))).toEqual(['Pine'])
  expect(await readdir(join(project, 'Saved'), { recursive: true })).toEqual([
    'Logs',
    join('Logs', 'own.log'),
  ])

  const theirs = join(folder, 'theirs/TeskGolf')
  await mkdir(theirs, { recursive: true })
  await symlink(join(project, 'Plugins'), join(theirs, 'Plugins'), 'junction')
  await call('setInstallLocation', join(folder, 'theirs'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The manifest names nothing under 'Plugins', but that folder is checked regardless.
  expect((await call('syncGame')).error).toContain('Plugins is a link that leads out of')
})

test('a game from before folders were marked stays installed, and no other one counts in its place', async () => {
  const { folder, feed, call } = await launcher()
  const isInstalled = async () => (await call('getGameInstallState')).installed
  const [game, unplugged] = [join(folder, 'data/TeskGolf'), join(folder, 'unplugged')]
  await mkdir(game, { recursive: true })
  await writeFile(join(folder, 'data/settings.json'), '{}')
  // Has records but no mark, and no location has been set, so the game is looked for in the data
  // folder.
  await writeFile(join(game, '.qzmanifest.json'), '{"version":"0","files":[]}')
  expect(await isInstalled()).toBe(true)
  await feed.publish({ version: '1', content: { 'Game.sh': 'run' } })
  expect(await call('syncGame')).toMatchObject({ ok: true })
  await call('setInstallLocation', join(folder, 'elsewhere'))
  expect(await isInstalled()).toBe(false)
  await call('setInstallLocation', join(folder, 'data'))
  // Choosing another location and coming back must not lose the install.
  expect(await isInstalled()).toBe(true)

  const mark = await readFile(join(game, '.qzmark'), 'utf8')
  await rename(game, unplugged)
  await mkdir(game)
  await writeFile(join(game, '.qzmanifest.json'), '{"version":"1","files":[]}')
  // The records look right, but the folder has no mark, so it can't stand in for the game that was
  // moved away.
  expect(await isInstalled()).toBe(false)
  // A link to the real mark would read the same as the mark, and must not count either.
  await symlink(join(unplugged, '.qzmark'), join(game, '.qzmark'))
  expect(await isInstalled()).toBe(false)
  await rename(game, join(folder, 'other'))
  await rename(unplugged, game)
  expect(await isInstalled()).toBe(true)

  // Once it is looked over, the other one counts.
  await rename(game, unplugged)
  await rename(join(folder, 'other'), game)
  expect(await call('syncGame')).toMatchObject({ ok: true })
  expect(await isInstalled()).toBe(true)
  // The other folder's mark was a link to this one. Writing through it would have changed the text
  // here.
  expect(await readFile(join(unplugged, '.qzmark'), 'utf8')).toBe(mark)
})

test('a game on a disk that is carried between two computers stays installed on both', async () => {
  const first = await launcher()
  // Same disk and feed, but a data folder of its own, so it knows nothing of what the first
  // launcher has installed.
  const second = await launcher('laptop', first)
  await first.feed.publish({ version: '1', content: { 'Game.sh': 'run' } })
  for (const { call } of [first, second]) {
    await call('setInstallLocation', join(first.folder, 'disk'))
    // Holds in the second round too, when the game is already complete: each launcher has to look
    // it over once itself.
    expect(await call('getGameInstallState')).toMatchObject({ installed: false })
    expect(await call('syncGame')).toMatchObject({ ok: true })
  }
  // Asked again after both have synced, since the second sync could have undone what the first
  // launcher relies on.
  for (const { call } of [first, second]) {
    expect(await call('getGameInstallState')).toMatchObject({ installed: true })
  }
})

test('an update of a game whose disk is gone says so', async () => {
  const { folder, feed, call } = await launcher()
  await feed.publish({ version: '1', content: { 'Game.sh': 'run' } })
  await call('setInstallLocation', join(folder, 'disk'))
  await call('syncGame')
  const game = join(folder, 'disk/TeskGolf')
  await rename(game, join(folder, 'unplugged'))
  // A link to nowhere stands in for a disk that isn't connected. The sync has to say so and not
  // start a new install in its place.
  await symlink(join(folder, 'nowhere'), game, 'junction')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await call('syncGame')).error).toContain('Connect its disk')
  await rm(game)
  await rename(join(folder, 'unplugged'), game)
  expect(await call('getGameInstallState')).toMatchObject({ installed: true })
})

// Only root can make another user's files.
test.runIf(process.getuid?.() === 0)(
  'nothing is installed into a folder that somebody else has made where the game had been',
  async () => {
    const { folder, feed, call } = await launcher()
    await feed.publish({ version: '1', content: { 'Game.sh': 'run' } })
    await call('setInstallLocation', folder)
    expect(await call('syncGame')).toMatchObject({ ok: true })
    const game = join(folder, 'TeskGolf')
    await rm(game, { recursive: true })
    await mkdir(game)
    // The test runs as user 0, so the empty folder now belongs to somebody else.
    await chown(game, 65_534, 65_534)
    vi.spyOn(console, 'error').mockImplementation(() => {})
    expect((await call('syncGame')).error).toContain(`what is in ${game},`)
    await rm(game, { recursive: true })
    expect(await call('syncGame')).toMatchObject({ ok: true })
    // The mask drops the file type bits. What is left must give access to the owner alone.
    expect((await stat(game)).mode & 0o777).toBe(0o700)
  },
)
