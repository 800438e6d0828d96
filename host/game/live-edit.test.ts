import { readdir, readFile, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { testGame } from './game.fixture'

describe("the game's session file", () => {
  test.each([
    ['ready\nx\ny', 0, { state: 'ready' }],
    ['failed\r\nno terrain\r\n', 0, { state: 'failed', reason: 'no terrain' }],
    ['failed\n\n', 0, { state: 'failed' }],
    ['loading\n250\nTrees\nmore', 14, { state: 'loading', percent: 100, phase: 'Trees' }],
    ['\n1234', 0, { state: 'loading' }],
    ['ready', 15.1, { state: null }],
    ['ready', -3600, { state: null }],
  ])('%j, %s s old', async (text, age, expected) => {
    const game = await testGame()
    const path = await game.place(join(game.liveDir, 'c1.session'), text)
    const written = new Date(Date.now() - age * 1000)
    await utimes(path, written, written)
    const { writtenAtMs: _, ...session } = await game.call('getGameEditSession', 'C1')
    expect(session).toEqual(expected)
  })
})

test('the page writes a course, and empty studio parts take their files away', async () => {
  const game = await testGame()
  const written = await game.call('writeRuntimeLiveSurfaces', 'C1', new Uint8Array([7]), '<svg/>')
  const livePath = join(game.liveDir, 'c1.dat')
  const stampMs = Math.floor((await stat(livePath)).mtimeMs)
  expect(written).toEqual({ ok: true, livePath, stampMs })

  const trees = new Uint8Array([1])
  await game.call('writeRuntimeLiveStudio', 'c1', { trees, ground: '{}', waterEdges: '[]' })
  await game.call('writeRuntimeLiveStudio', 'c1', {
    trees: new Uint8Array(),
    ground: { not: 'text' } as never,
    waterEdges: '[1]',
  })
  expect((await readdir(game.liveDir)).sort()).toEqual([
    'c1.dat',
    'c1.studio_water_edges.dat',
    'c1.svg',
  ])
})

test("a version written after the clock was set back isn't taken for the one before", async () => {
  const game = await testGame()
  const path = await game.place(join(game.liveDir, 'c1.json'), '{}')
  const later = Math.ceil(Date.now() / 1000) + 3600
  await utimes(path, later, later)
  const written = await game.call('writeRuntimeLiveLayout', 'c1', '{"new":1}')
  expect(written).toMatchObject({ ok: true, stampMs: later * 1000 + 1 })
  expect(Math.floor((await stat(path)).mtimeMs)).toBe(later * 1000 + 1)
})

test('writes of one file may overlap', async () => {
  const game = await testGame()
  const large = (fill: number) => new Uint8Array(3_000_000).fill(fill)
  const written = await Promise.all(
    [1, 2, 3, 4].map(fill => game.call('writeRuntimeLiveSurfaces', 'c1', large(fill), '<svg/>')),
  )
  expect(written.map(({ ok }) => ok)).toEqual([true, true, true, true])
  const stored = await readFile(join(game.liveDir, 'c1.dat'))
  expect(stored.equals(large(stored[0]!))).toBe(true)
  expect((await readdir(game.liveDir)).sort()).toEqual(['c1.dat', 'c1.svg'])
})

test('of an edit with an endless text only its number is handed over', async () => {
  const game = await testGame()
  const edits = [{ seq: 1, kind: 'building', buildingRow: 'x'.repeat(100_000) }]
  await game.place(join(game.liveDir, 'c1.edits.json'), JSON.stringify({ edits }))
  expect(await game.call('getGameEdits', 'c1')).toEqual({ edits: [{ seq: 1, kind: 'overlong' }] })
})

test("the game's edits are handed over until they are taken", async () => {
  const game = await testGame()
  const edits = [
    { seq: 12, kind: 'move', by: 1 },
    { seq: 13, kind: 'move', by: 2 },
    { seq: '14', kind: 'move' },
    { seq: 15 },
    null,
  ]
  await game.place(join(game.liveDir, 'c1.edits.json'), JSON.stringify({ edits }))
  const pending = () => game.call('getGameEdits', 'c1')
  expect((await pending())?.edits).toEqual([edits[0], edits[1]])

  for (const seq of [-1, 2.5]) {
    expect(await game.call('takeGameEdits', 'c1', seq)).toEqual({
      ok: false,
      error: 'takeGameEdits: a sequence number is required',
    })
  }
  const dropped = [{ seq: 3, reason: 'gone', extra: 1 }, 'text', { seq: 4 }] as never
  expect(await game.call('takeGameEdits', 'c1', 12, dropped)).toEqual({ ok: true })
  const mark = join(game.liveDir, 'c1.edits.taken.json')
  expect(JSON.parse(await readFile(mark, 'utf8'))).toEqual({
    seq: 12,
    at: expect.any(Number),
    dropped: [{ seq: 3, reason: 'gone' }],
  })
  expect((await pending())?.edits).toEqual([edits[1]])

  // Which edits were taken can't be told: none may be applied twice.
  await game.place(mark, '{"seq":')
  expect(await pending()).toBe(null)
})

test('ids that would leave the folder, and a missing game, are answered and write nothing', async () => {
  const game = await testGame()
  const stage = await game.call('stageRuntimeCourse', '../x', new Uint8Array())
  expect(stage.ok).toBe(false)
  expect((await game.call('writeRuntimeLiveLook', '', '{}')).ok).toBe(false)
  expect(await game.call('getGameApplied', '../../c1')).toBe(null)
  await expect(readdir(game.savedDir)).rejects.toThrow()
  const outside = await game.place(join(game.savedDir, 'other.json'), '{"edits":[]}')
  await game.call('takeGameEdits', 'c1', 1, [], '../../other.json')
  expect(await readFile(outside, 'utf8')).toBe('{"edits":[]}')

  const absent = await testGame({ installed: false })
  const error = 'Game is not installed yet — install/update the game first.'
  expect(await absent.call('requestRuntimeReload', 'c1')).toEqual({ ok: false, error })
  expect(await absent.call('getGameEditSession', 'c1')).toEqual({ state: null })
})

test('a development package beside the launcher takes the live files', async () => {
  const game = await testGame({ identity: { packaged: false }, installed: false })
  const packages = join(game.root, 'sources', 'TeskGolf', 'Packages', 'Development')
  const platform = { win32: 'Windows', darwin: 'Mac' }[process.platform as string] ?? 'Linux'
  const project = join(packages, platform, 'TeskGolf')
  await game.place(join(project, 'TeskGolf.uproject'), '')
  expect(await game.call('stageRuntimeCourse', 'C1', new Uint8Array([5]))).toEqual({
    ok: true,
    zipPath: join(project, 'Saved', 'CourseRuntime', 'Imports', 'c1.zip'),
    target: 'dev-package',
  })
})
