import { mkdtemp, readdir, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { assetInboxFolder, inboxPath } from './asset-inbox-folder'
import { AssetInboxWatcher, type WatcherOptions } from './asset-inbox-watcher'

/** Files that another program holds open, as Windows knows it. */
const held = vi.hoisted(() => new Set<unknown>())
vi.mock('node:fs/promises', async original => {
  const files = await original<typeof import('node:fs/promises')>()
  const rm: typeof files.rm = async (path, options) => {
    if (held.has(path)) throw Object.assign(new Error('busy'), { code: 'EBUSY' })
    return files.rm(path, options)
  }
  return { ...files, rm }
})

async function testInbox(options: WatcherOptions = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'inbox-'))
  let now = 0
  let changes = 0
  const inbox = new AssetInboxWatcher(() => changes++, { folder, now: () => now, ...options })
  onTestFinished(async () => {
    inbox.stop()
    await rm(folder, { recursive: true, force: true })
  })
  return {
    inbox,
    folder,
    changes: () => changes,
    /** A model of that many bytes arrives, or replaces the one before. */
    send: async (name: string, bytes: number, at = 1) => {
      await writeFile(join(folder, name), 'x'.repeat(bytes))
      await utimes(join(folder, name), at, at)
    },
    /** What the inbox shows after a while. */
    async after(ms: number) {
      now += ms
      const { items } = await inbox.list()
      return items.map(({ name, ready, failure }) => [name, ready, ...(failure ? [failure] : [])])
    },
  }
}

test('a model is ready once it has stayed the same for a while', async () => {
  const { send, after } = await testInbox()
  await send('chair.glb', 5)
  await send('.hidden.glb', 5)
  await send('notes.txt', 5)
  expect(await after(0)).toEqual([['chair.glb', false]])
  await send('chair.glb', 9)
  expect(await after(800)).toEqual([['chair.glb', false]])
  await send('table.GLB', 5, 2)
  expect(await after(800)).toEqual([
    ['table.GLB', false],
    ['chair.glb', true],
  ])
})

test('a failure belongs to the model it was about, not to the next one of its name', async () => {
  const { inbox, send, after } = await testInbox()
  await send('chair.glb', 5)
  await after(0)
  await inbox.read('chair.glb')
  inbox.markFailed('chair.glb', 'too large')
  expect(await after(800)).toEqual([['chair.glb', true, 'too large']])
  inbox.retry('chair.glb')
  expect(await after(0)).toEqual([['chair.glb', true]])

  await inbox.read('chair.glb')
  // The player mends the model while the old one is still on its way.
  await send('chair.glb', 6)
  inbox.markFailed('chair.glb', 'too large')
  expect(await after(0)).toEqual([['chair.glb', false]])
  expect(await after(800)).toEqual([['chair.glb', true]])
  await inbox.remove('chair.glb')
  expect(await after(0)).toEqual([])
})

test('what nobody may read is refused', async () => {
  const { inbox, send, folder } = await testInbox()
  for (const name of ['../a.glb', '.a.glb', '.glb', 'a:b.glb', 'a.txt', 5, undefined]) {
    expect(() => inboxPath(folder, name)).toThrow('Not a file in the asset inbox')
  }
  await send('huge.glb', 1)
  await truncate(join(folder, 'huge.glb'), 192 * 1024 ** 2 + 1)
  await expect(inbox.read('huge.glb')).rejects.toThrow('huge.glb is over 192 MB')
})

test('a model that another program holds is not taken again, and goes later', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  const { inbox, folder, send, after } = await testInbox()
  await send('chair.glb', 5)
  await after(0)
  held.add(join(folder, 'chair.glb'))
  await inbox.remove('chair.glb')
  expect(await after(800)).toEqual([])
  expect(await readdir(folder)).toEqual(['chair.glb'])
  held.clear()
  await after(0)
  expect(await readdir(folder)).toEqual([])
  // Put in again with its time kept, it is another upload.
  await send('chair.glb', 5)
  expect(await after(0)).toEqual([['chair.glb', false]])
})

test('changes are told once the folder is quiet, and the heartbeat ends with the watch', async () => {
  const { inbox, folder, send, changes } = await testInbox({ debounceMs: 50 })
  await inbox.start()
  await expect.poll(changes).toBe(1)
  await send('chair.glb', 5)
  await expect.poll(changes).toBeGreaterThan(1)
  expect(await readFile(join(folder, '.launcher-watching'), 'utf8')).toBe('0')
  inbox.stop()
  expect(await readdir(folder)).toEqual(['chair.glb'])
})

test.each([
  ['win32', { LOCALAPPDATA: '/local' }, '/local/TeskGolf/AssetInbox'],
  ['darwin', {}, '/home/p/Library/Application Support/TeskGolf/AssetInbox'],
  ['linux', { XDG_DATA_HOME: '' }, '/home/p/.local/share/TeskGolf/AssetInbox'],
] as const)('the inbox on %s', (platform, env, folder) => {
  expect(assetInboxFolder(platform, env, '/home/p')).toBe(join(folder))
})
