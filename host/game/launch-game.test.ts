import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { testGame } from './game.fixture'
import { windowsArgument } from './launch-arguments'

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

test('a player starts a tournament round with the accounts the server vouches for', async () => {
  const codes: Record<string, unknown> = {
    'Bearer first': { code: 'has blank' },
    'Bearer second': { code: 'c-2' },
    'Bearer third': { code: 'c_3' },
  }
  const server = createServer((request, response) => {
    const known = request.method === 'POST' && request.url === '/api/auth/game-handoff'
    response.end(JSON.stringify(known ? codes[request.headers.authorization ?? ''] : {}))
  })
  const apiBaseUrl = await listenOnLoopback(server)
  onTestFinished(() => void server.close())
  const game = await testGame({
    buildConfig: { apiBaseUrl },
    settings: { lastKnownLat: 56.34, lastKnownLon: -2.8, lastKnownAt: daysAgo(29) },
  })
  const left = await game.place(join(game.liveDir, 'other.json'), '{}')
  await game.call('setGameAccounts', [
    { userId: '1', accessToken: 'first' },
    { userId: '2', accessToken: 'second' },
    { userId: '', accessToken: 'nobody' },
    { userId: '3', accessToken: 'third' },
  ])

  const options = {
    courseId: 'v 7',
    backDirectoryCourseId: 'ignored',
    editMode: true,
    viewOnly: true,
    tournamentRoundId: 't1',
  }
  expect(await game.call('launchGame', options)).toEqual({ launched: true })
  expect(await game.startedWith()).toEqual([
    '-tgnear=56.34,-2.8',
    '-tgcourse=v 7',
    '-tgtournament=t1',
    '-tgauthcodes=c-2,c_3',
  ])
  expect(existsSync(left)).toBe(false)
})

test('a developer opens a course for editing and sees how the game ends', async () => {
  const game = await testGame({
    identity: { packaged: false },
    buildConfig: { apiBaseUrl: 'http://dev', releaseChannel: 'dev' },
    settings: { lastKnownLat: 1, lastKnownLon: 2, lastKnownAt: daysAgo(30) },
  })
  await game.place(join(game.liveDir, 'abc.applied.json'), '{}')
  await game.place(join(game.liveDir, 'other.json'), '{}')
  const live = {
    layoutJson: '{}',
    layoutShapes: new Uint8Array([1]),
    layoutSvg: '<svg/>',
    // Not filtered on its way, unlike what the page writes later.
    studio: { rocks: '[]', trees: 'no bytes' as unknown as Uint8Array },
  }
  const options = { directoryCourseId: 'ABC', backDirectoryCourseId: 'b9', editMode: true, live }
  expect(await game.call('launchGame', options)).toEqual({ launched: true })
  expect(await game.startedWith()).toEqual([
    '-TeskGolfApiUrl=http://dev',
    `-UserDir=${join(game.savedDir, '..')}`,
    '-tgdirectory=ABC',
    '-tgdirectoryback=b9',
    '-tgedit',
  ])
  expect((await readdir(game.liveDir)).sort()).toEqual([
    'abc.dat',
    'abc.json',
    'abc.studio_rocks.json',
    'abc.svg',
    'other.json',
  ])

  const session = () => game.call('getGameEditSession', 'abc')
  expect(await session()).toEqual({ state: null, process: { running: true } })
  await game.endGame(3)
  await expect.poll(session).toEqual({ state: null, process: { running: false, exitCode: 3 } })

  await game.endGame(75)
  await game.call('launchGame', options)
  await expect.poll(session).toEqual({ state: null })
})

test('a start to play costs neither the game that edits a course nor its last edits anything', async () => {
  const game = await testGame()
  const live = { layoutJson: '{}', layoutShapes: new Uint8Array([1]), layoutSvg: '<svg/>' }
  await game.call('launchGame', { directoryCourseId: 'open', editMode: true, live })
  await game.startedWith()
  const edits = JSON.stringify({ edits: [{ seq: 1, kind: 'add' }] })
  const closed = ['untaken.edits.json', 'taken.edits.json', 'untaken.json']
  for (const name of closed) await game.place(join(game.liveDir, name), edits)
  await game.call('takeGameEdits', 'taken', 1)

  expect(await game.call('launchGame')).toEqual({ launched: true })
  const left = ['open.dat', 'open.json', 'open.svg', 'untaken.edits.json']
  expect((await readdir(game.liveDir)).sort()).toEqual(left)
})

test('what keeps the game from starting is named', async () => {
  const absent = await testGame({ installed: false })
  expect((await absent.call('launchGame')).error).toBe('Game not installed yet')
  vi.stubEnv('TESKGOLF_GAME_EXE', ' /no/game ')
  expect((await absent.call('launchGame')).error).toBe('TESKGOLF_GAME_EXE not found: /no/game')

  const empty = await testGame({ entrypoint: '' })
  expect((await empty.call('launchGame')).error).toBe('Installed game manifest has no entrypoint')

  const halfUpdated = await testGame()
  const record = JSON.stringify({ version: 'v2', placed: { 'a.pak': 'new' } })
  await halfUpdated.place(join(halfUpdated.gameDir, '.qzsync-progress.json'), record)
  expect((await halfUpdated.call('launchGame')).error).toContain("last update didn't finish")

  const escaping = await testGame({ entrypoint: '../outside' })
  await escaping.place(join(escaping.root, 'outside'), '')
  expect((await escaping.call('launchGame')).error).toBe('Game executable not found: ../outside')

  const sound = await testGame()
  const odd = { directoryCourseId: 5 as never, editMode: true }
  expect((await sound.call('launchGame', odd)).error).toMatch('directoryCourseId is not a text')
  expect(existsSync(join(sound.gameDir, 'args.json'))).toBe(false)

  const refused = await testGame({ entrypoint: '.qzmanifest.json' })
  expect((await refused.call('launchGame')).error).toMatch(/^The game would not start: .*EACCES/)
  const kept = await refused.place(join(refused.savedDir, 'kept.json'), '')
  const climbing = { directoryCourseId: '../..', editMode: true }
  expect(await refused.call('launchGame', climbing)).toMatchObject({ launched: false })
  expect(existsSync(kept)).toBe(true)
})

test('Windows arguments are quoted the way the game reads them', () => {
  expect(['-tgedit', '-UserDir=C:\\My Games\\a=b', 'two words'].map(windowsArgument)).toEqual([
    '-tgedit',
    '-UserDir="C:\\My Games\\a=b"',
    '"two words"',
  ])
})
