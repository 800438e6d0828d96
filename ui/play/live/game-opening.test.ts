// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../bridge/fake-bridge'
import type { GameEditSession } from '../../../bridge/types/game'
import { readWithLogin } from '../../frame/api-auth'
import { expiredLogin, loginExpiredText } from '../../frame/password-needed'
import { saveSession } from '../../frame/session'
import { testAccount } from '../../frame/test-app'
import { gameOpening } from './game-opening'
import { createLinkState } from './link-state'
import {
  elapsedText,
  gameAppliedText,
  loadingText,
  openingElapsedMs,
  preparationNews,
  shortError,
} from './opening-progress'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function openingOf(answers: FakeAnswers = {}, prepare = async (): Promise<null> => null) {
  const said: { session: GameEditSession } = { session: { state: null } }
  const fake = createFakeBridge({
    getGameEditSession: () => said.session,
    launchGame: () => ({ launched: true }),
    ...answers,
  })
  vi.stubGlobal('qz', fake.bridge)
  const state = createLinkState()
  const events: string[] = []
  const opening = gameOpening({
    courseId: 'c1',
    state,
    prepare,
    forget: () => {},
    onStanding: ours => void events.push(ours ? 'opened' : 'found open'),
    onClosed: () => void events.push('closed'),
  })
  const stop = opening.watch()
  const hear = async (session: GameEditSession) => {
    said.session = session
    await vi.advanceTimersByTimeAsync(1000)
  }
  const steps = () => state.get().progress?.steps.map(({ key, status }) => `${key} ${status}`)
  return { ...opening, stop, hear, steps, state, events, calls: fake.calls }
}

test('from the first press until the game has the course open, and closes it', async () => {
  const { open, hear, steps, state, events, calls, stop } = openingOf()
  void open()
  void open()
  await hear({ state: 'failed', writtenAtMs: 0, process: { running: true } })
  expect(calls.filter(({ name }) => name === 'launchGame')).toEqual([
    { name: 'launchGame', args: [{ directoryCourseId: 'c1', editMode: true, viewOnly: true }] },
  ])
  expect(state.get()).toMatchObject({ opening: true, step: 'Waiting for the game to start…' })
  await hear({ state: 'loading', phase: 'Trees...', percent: 40, process: { running: true } })
  expect(steps()).toEqual([
    'build done',
    'download done',
    'write done',
    'start done',
    'wait running',
  ])
  expect(state.get().progress?.steps[4]).toMatchObject({ percent: 40, detail: 'Trees… 40%' })
  await hear({ state: 'ready' })
  expect(state.get()).toMatchObject({ standing: true, opening: false, progress: null })
  state.setError('late')
  await hear({ state: null })
  expect(state.get()).toMatchObject({ standing: false, error: null })
  expect(events).toEqual(['opened', 'closed'])
  stop()
})

const now = { writtenAtMs: 9e15 }
test.each<[what: string, sessions: GameEditSession[], error: string]>([
  ['the game says why', [{ state: 'failed', reason: 'No terrain', ...now }], 'No terrain'],
  ['the game fails', [{ state: 'failed', ...now }], 'The game could not open the course'],
  [
    'it crashes',
    [{ state: null, process: { running: false, exitCode: 3 } }],
    'The game closed before the course was open (exit code 3)',
  ],
  [
    'it ends',
    [{ state: null, process: { running: false, exitCode: 0 } }],
    'The game closed before the course was open',
  ],
  [
    'it falls silent',
    [{ state: 'loading' }, { state: null }],
    'The game closed before the course was open',
  ],
])('%s', async (_what, sessions, error) => {
  const { open, hear, steps, state, dismiss, stop } = openingOf()
  void open()
  await hear({ state: null })
  for (const session of sessions) await hear(session)
  expect(state.get()).toMatchObject({ opening: false, error, progress: { error } })
  expect(steps()?.at(-1)).toBe('wait failed')
  dismiss()
  expect(state.get()).toMatchObject({ error, progress: null })
  stop()
})

test('a course that another player has in the game is left alone', async () => {
  const { open, hear, state, calls, stop } = openingOf()
  const reason = 'Ann has this course open in the game'
  await hear({ state: 'failed', reason, ...now })
  expect(state.get()).toMatchObject({ opening: false, error: null })
  await open()
  expect(state.get()).toMatchObject({ opening: false, error: reason })
  expect(calls.map(({ name }) => name)).not.toContain('launchGame')
  stop()
})

test('a game that does not start, and one that is no longer waited for', async () => {
  const launches: ((answer: { launched: boolean; error?: string }) => void)[] = []
  const { open, cancel, hear, state, stop } = openingOf({
    launchGame: () => new Promise(resolve => launches.push(resolve)),
  })
  void open()
  await hear({ state: null })
  cancel()
  expect(state.get()).toMatchObject({ opening: false, progress: null })
  void open()
  await hear({ state: null })
  // The first attempt's answer is nobody's any more.
  launches[0]!({ launched: false, error: 'first' })
  await hear({ state: null })
  expect(state.get().error).toBe(null)
  launches[1]!({ launched: false, error: 'Game not installed yet' })
  await hear({ state: null })
  expect(state.get()).toMatchObject({ opening: false, error: 'Game not installed yet' })
  stop()
})

test('an expired login is asked for before the game starts, which would open signed out', async () => {
  const account = (accessToken: string) => ({ ...testAccount('a'), tokens: { accessToken } })
  saveSession(account('old'))
  const prepare = () =>
    readWithLogin(async ({ accessToken }) => {
      if (accessToken === 'old') throw Object.assign(new Error(loginExpiredText), { status: 401 })
      return null
    })
  const { open, hear, state, calls, stop } = openingOf({}, prepare)
  const launches = () => calls.filter(({ name }) => name === 'launchGame').length
  void open()
  await hear({ state: null })
  expect([expiredLogin.get(), launches()]).toEqual(['asking', 0])
  expiredLogin.set('put off')
  await hear({ state: null })
  expect([state.get().error, launches()]).toEqual([loginExpiredText, 0])

  void open()
  await hear({ state: null })
  saveSession(account('new'))
  expiredLogin.set(null)
  await hear({ state: null })
  expect([state.get().error, launches()]).toEqual([null, 1])
  stop()
})

test('words and numbers', () => {
  const building = (waitedMs: number, expectedLeftMs: number | null) =>
    preparationNews({ phase: 'building', waitedMs, expectedLeftMs }).news
  expect(building(30_000, 90_000)).toEqual({
    percent: 25,
    detail: 'The server is building it, about 2 min left',
  })
  expect(building(900_000, 100)).toMatchObject({ percent: 95, detail: expect.stringMatching(/1s/) })
  expect(building(5, null)).toEqual({ percent: null, detail: 'The server is building it' })
  expect([elapsedText(65_999), elapsedText(-5), elapsedText(5000)]).toEqual([
    '1m 05s',
    '0m 00s',
    '0m 05s',
  ])
  expect(loadingText({ state: 'loading' })).toBe('The game is building the course…')
  expect(shortError(`${'x'.repeat(46)} ${'y'.repeat(20)}.`)).toBe(`${'x'.repeat(46)}…`)
  expect(shortError(' No terrain. ')).toBe('No terrain')
  expect(openingElapsedMs({ startedAt: 5, steps: [], error: null, errorDetail: null }, 25)).toBe(20)
  const tiles = { state: 'applying', progress: { tilesDone: 3, tilesTotal: 1 } } as const
  expect(gameAppliedText(tiles)).toBe('Updating the game: 1 of 1 tile done…')
  expect(gameAppliedText({ state: 'applied', ms: 1240, tiles: 2 })).toBe(
    'In the game 1.2 s after your edit',
  )
})
