import { existsSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { testGame } from './game.fixture'
import { windowsArgument } from './launch-arguments'

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

/** Gives each login its code, and refuses it with a number. */
async function handoffServer(codes: Record<string, string | number>) {
  const server = createServer((request, response) => {
    const known = request.method === 'POST' && request.url === '/api/auth/game-handoff'
    const login = request.headers.authorization?.replace('Bearer ', '') ?? ''
    const code = known ? codes[login] : undefined
    if (typeof code === 'number') response.statusCode = code
    response.end(JSON.stringify({ code }))
  })
  onTestFinished(() => void server.close())
  return listenOnLoopback(server)
}

const account = (name: string) => ({ userId: name, accessToken: name, name })

test('a player starts a tournament round with the accounts the server vouches for', async () => {
  const apiBaseUrl = await handoffServer({ Ann: 'c-1', Ben: 'has blank', Cleo: 'c_3' })
  const game = await testGame({
    buildConfig: { apiBaseUrl },
    settings: { lastKnownLat: 56.34, lastKnownLon: -2.8, lastKnownAt: daysAgo(29) },
  })
  const left = await game.place(join(game.liveDir, 'other.json'), '{}')
  await game.call('setGameAccounts', [
    account('Ann'),
    account('Ben'),
    { ...account('Nobody'), userId: '' },
    account('Cleo'),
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
    '-tgauthcodes=c-1,c_3',
  ])
  expect(existsSync(left)).toBe(false)
})

test('a round is never begun with the logins of others alone', async () => {
  const codes: Record<string, string | number> = { Ann: 401, Ben: 'c-2' }
  const game = await testGame({ buildConfig: { apiBaseUrl: await handoffServer(codes) } })
  await game.call('setGameAccounts', [account('Ann'), account('Ben')])
  const launch = () => game.call('launchGame', { tournamentRoundId: 't1' })
  const expired = "Ann's login has expired. Log in again, then start the game."
  const refused = { launched: false, error: expired, code: 'login-refused' }
  expect(await launch()).toEqual(refused)
  // Alone, too: the round would count for nobody.
  await game.call('setGameAccounts', [account('Ann')])
  expect(await launch()).toEqual(refused)
  await game.call('setGameAccounts', [account('Ann'), account('Ben')])
  codes.Ann = 429
  const busy = "The server couldn't sign Ann in to the game. Try again in a moment."
  expect(await launch()).toEqual({ launched: false, error: busy })

  codes.Ben = 503
  expect(await launch()).toEqual({ launched: true })
  expect(await game.startedWith()).toEqual(['-tgtournament=t1'])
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

test('last edits in the game wait for the player who made them, and for nobody else', async () => {
  const game = await testGame({ buildConfig: { apiBaseUrl: await handoffServer({}) } })
  const play = (name: string) => game.call('setGameAccounts', [account(name)])
  const shapeNames = [{ id: 'bunker', name: 'Sand 1' }]
  const live = {
    layoutJson: '{}',
    layoutShapes: new Uint8Array([1]),
    layoutSvg: '<svg/>',
    studio: { shapeNames: JSON.stringify(shapeNames) },
  }
  const open = () => game.call('launchGame', { directoryCourseId: 'C1', editMode: true, live })
  const refusal = async () => (await game.call('getGameEditSession', 'c1')).reason
  const edit = (...numbers: number[]) => {
    const edits = numbers.map(seq => ({ seq, kind: 'add' }))
    return game.place(join(game.liveDir, 'c1.edits.json'), JSON.stringify({ edits }))
  }
  /** As a page of the course does. */
  const takeUpTo = async (seq: number) => {
    const { edits, aside, shapeNames: names } = (await game.call('getGameEdits', 'c1'))!
    await game.call('takeGameEdits', 'c1', seq, [], aside)
    return [edits.map(edit => edit.seq), names]
  }
  await play('Ann')
  await open()
  await game.startedWith()
  await edit(1, 2, 3)
  expect(await takeUpTo(1)).toEqual([[1, 2, 3], undefined])

  await play('Ben')
  const isOpen = 'Ann has this course open in the game. Close the game, then try again.'
  expect(await refusal()).toBe(isOpen)
  expect(await open()).toEqual({ launched: false, error: isOpen })
  await game.endGame(0)
  await expect.poll(refusal).toBe(undefined)
  // A start to play tidies the folder.
  expect(await game.call('launchGame')).toEqual({ launched: true })
  expect(await game.call('getGameEdits', 'c1')).toBe(null)

  for (const [player, ...edits] of [['Ben', 1, 2], ['Ann', 1], ['Ben']] as const) {
    await play(player)
    expect(await open()).toEqual({ launched: true })
    await expect
      .poll(() => game.call('getGameEditSession', 'c1'))
      .toMatchObject({ process: { running: false } })
    if (edits.length > 0) await edit(...edits)
  }
  expect(await takeUpTo(2)).toEqual([[1, 2], shapeNames])
  expect(await game.call('getGameEdits', 'c1')).toBe(null)
  await play('Ann')
  const session = await game.place(join(game.liveDir, 'c1.session'), 'ready')
  expect(await refusal()).toContain('Ben has this course open')
  expect(await game.call('getGameEdits', 'c1')).toEqual({ edits: [], moreLater: true })
  await rm(session)
  expect(await takeUpTo(2)).toEqual([[2, 3], shapeNames])
  expect(await takeUpTo(3)).toEqual([[3], shapeNames])
  expect(await takeUpTo(1)).toEqual([[1], shapeNames])
  expect(await game.call('getGameEdits', 'c1')).toBe(null)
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

  const updating = await testGame()
  void updating.jobs.run({ send() {} }, { kind: 'gameSync' }, () => new Promise(() => {}))
  expect((await updating.call('launchGame')).error).toContain('is being updated')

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
