// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../bridge/fake-bridge'
import type { AppUpdateStatus } from '../../../bridge/types/app'
import type { SyncProgress, SyncResult } from '../../../bridge/types/sync'
import {
  type GameStatus,
  GameStatusProvider,
  useGameStatus,
} from '../../frame/game-status/game-status-provider'
import { openScreen } from '../../kit/test-screen'
import { FooterStatusBar } from './footer-status-bar'

const toasts = vi.hoisted(() => [] as string[])
vi.mock('../../kit/toast', () => ({
  showToast: (message: string, type = 'error') => toasts.push(`${type}: ${message}`),
}))
vi.mock('../announcements/release-notes-dialog', () => ({ ReleaseNotesDialog: () => null }))

afterEach(() => {
  vi.unstubAllGlobals()
  toasts.length = 0
})

const progress = (facts: Partial<SyncProgress>): SyncProgress => ({
  phase: 'downloading',
  filesDone: 0,
  filesTotal: 0,
  bytesDone: 0,
  bytesTotal: 0,
  ...facts,
})

const shown: { game?: GameStatus } = {}

function Page() {
  shown.game = useGameStatus()
  return <FooterStatusBar />
}

/** A host whose feed offers 1.4.0. The test ends each sync itself. */
async function openFooter(
  options: { installed?: string; launcher?: Partial<AppUpdateStatus>; answers?: FakeAnswers } = {},
) {
  let installedVersion = options.installed ?? null
  let endSync: ((result: Partial<SyncResult>) => void) | null = null
  const launcher: AppUpdateStatus = {
    state: 'idle',
    version: '2.0.0',
    supported: false,
    ...options.launcher,
  }
  const host = createFakeBridge({
    getAppInfo: () => ({ version: '2.0.0', packaged: false }),
    getAppUpdateStatus: () => launcher,
    checkAppUpdate: () => launcher,
    getGameInstallState: () => ({
      installDir: '/games/TeskGolf',
      installed: installedVersion !== null,
      installedVersion,
      fileCount: 0,
    }),
    checkGameUpdate: () => ({
      installedVersion,
      latestVersion: '1.4.0',
      hasUpdate: installedVersion !== '1.4.0',
      changedFiles: 2,
      removedFiles: 0,
      downloadBytes: 100,
    }),
    syncGame() {
      if (endSync) throw new Error('A game sync is already in progress')
      return new Promise<SyncResult>(resolve => {
        endSync = result => {
          endSync = null
          if (result.ok) installedVersion = '1.4.0'
          resolve({
            ok: false,
            version: '',
            filesWritten: 0,
            filesDeleted: 0,
            bytesDownloaded: 0,
            cancelled: false,
            ...result,
          })
        }
      })
    },
    ...options.answers,
  })
  vi.stubGlobal('qz', host.bridge)
  const screen = await openScreen(
    <GameStatusProvider>
      <Page />
    </GameStatusProvider>,
  )
  return {
    ...screen,
    host,
    game: () => shown.game!,
    run: (step: () => unknown) => act(async () => void step()),
    report: (facts: Partial<SyncProgress>) =>
      act(async () => host.emit('gameSyncProgress', progress(facts))),
    endSync: (result: Partial<SyncResult>) => act(async () => endSync?.(result)),
  }
}

test('a player installs the game from the footer and sees how far it is', async () => {
  const footer = await openFooter()
  expect(footer.text()).toContain('Launcher v2.0.0 (local)')
  expect(footer.text()).toContain('Game not installed')

  await footer.click(footer.button('Install v1.4.0'))
  expect(footer.text()).toContain('installing… 0%')
  expect(footer.button('Check for updates').disabled).toBe(true)
  await footer.report({ filesDone: 1, filesTotal: 4 })
  expect(footer.text()).toContain('installing… 25%')
  await footer.report({ filesDone: 1, filesTotal: 4, bytesDone: 2, bytesTotal: 3 })
  expect(footer.text()).toContain('installing… 67%')

  await footer.endSync({ ok: true, version: '1.4.0' })
  expect(toasts).toEqual(['success: Game updated to 1.4.0'])
  expect(footer.text()).toContain('Game v1.4.0')
  expect(footer.text()).toContain('up to date')
})

test('a second sync is refused and leaves the running one as it is; a cancelled one ends', async () => {
  const footer = await openFooter({ installed: '1.3.0' })
  await footer.click(footer.button('Update to v1.4.0'))
  await footer.report({ bytesDone: 40, bytesTotal: 100 })
  await footer.run(() => footer.game().sync())
  expect(toasts).toEqual(['error: A game sync is already in progress'])
  expect(footer.text()).toContain('updating… 40%')

  // The feed has fallen silent.
  footer.host.answers.checkGameUpdate = () => new Promise(() => {})
  await footer.endSync({ cancelled: true })
  expect(toasts[1]).toBe('info: Update cancelled')
  expect(footer.game()).toMatchObject({ syncing: false, progress: { phase: 'cancelled' } })
  expect(footer.button('Update to v1.4.0')).toBeTruthy()
})

test('a reloaded page goes on with the install that it did not start, and tells how it ended', async () => {
  let end = (_result: SyncResult) => {}
  const news = [{ at: 0, word: progress({ bytesDone: 2, bytesTotal: 5 }) }]
  const footer = await openFooter({
    answers: {
      listHostJobs: () => [{ id: 7, kind: 'gameSync', hasEnded: false, news }],
      joinHostJob: () =>
        new Promise<SyncResult>(resolve => {
          end = resolve
        }),
    },
  })
  expect(footer.text()).toContain('installing… 40%')
  await act(async () =>
    end({
      ok: false,
      version: '',
      filesWritten: 0,
      filesDeleted: 0,
      bytesDownloaded: 0,
      cancelled: false,
      error: 'The disk is full',
    }),
  )
  expect(toasts).toEqual(['error: The disk is full'])
  expect(footer.button('Install v1.4.0')).toBeTruthy()
})

test('an answer from before the install does not offer it again', async () => {
  const footer = await openFooter()
  const before = await footer.host.bridge.checkGameUpdate()
  let answerLate = () => {}
  const answerNow = footer.host.answers.checkGameUpdate!
  footer.host.answers.checkGameUpdate = () =>
    new Promise(resolve => {
      answerLate = () => resolve(before)
    })
  await footer.click(footer.button('Install v1.4.0'))
  await footer.run(() => footer.game().check())
  footer.host.answers.checkGameUpdate = answerNow
  await footer.endSync({ ok: true, version: '1.4.0' })
  await footer.run(answerLate)
  expect(footer.game()).toMatchObject({ checking: false, update: { hasUpdate: false } })
})

test('an installed game can be played although the feed has gone silent since', async () => {
  const footer = await openFooter()
  await footer.click(footer.button('Install v1.4.0'))
  footer.host.answers.checkGameUpdate = () => new Promise(() => {})
  await footer.report({ phase: 'done' })
  await footer.endSync({ ok: true, version: '1.4.0' })
  expect(footer.game()).toMatchObject({
    install: { installedVersion: '1.4.0' },
    syncing: false,
    update: null,
  })
})

test('in another install folder the game is offered anew', async () => {
  let installDir = '/games/TeskGolf'
  const game = () => ({ installed: installDir === '/games/TeskGolf', installedVersion: null })
  const { text } = await openFooter({
    answers: {
      getGameInstallState: () => ({ ...game(), installDir, fileCount: 0 }),
      checkGameUpdate: () => ({
        installedVersion: null,
        latestVersion: '1.4.0',
        hasUpdate: !game().installed,
        changedFiles: 0,
        removedFiles: 0,
        downloadBytes: 0,
      }),
    },
  })
  expect(text()).toContain('up to date')
  installDir = '/disk/TeskGolf'
  await act(() => shown.game!.refresh())
  expect(text()).toContain('Game not installedInstall v1.4.0')
})

test('"up to date" needs an answer, and no failure since', async () => {
  const unreachable = () => Promise.reject(new Error('The feed did not answer'))
  const footer = await openFooter({ installed: '1.4.0', answers: { checkGameUpdate: unreachable } })
  // The provider and the footer both look when they open; the player hears of it once.
  expect(toasts).toEqual(['error: The feed did not answer'])
  expect(footer.text()).not.toContain('up to date')

  await footer.click(footer.button('Check for updates'))
  expect(toasts.at(-1)).toBe('error: Some update checks failed')

  const working = await openFooter({ installed: '1.4.0' })
  expect(working.text()).toContain('up to date')
  const status = { version: '2.0.0', supported: true }
  const launcher = (news: Partial<AppUpdateStatus>) =>
    working.run(() => working.host.emit('appUpdateStatus', { ...status, state: 'error', ...news }))
  await launcher({ state: 'error' })
  expect(working.text()).not.toContain('up to date')
  await launcher({ state: 'downloading', latestVersion: '2.1.0', percent: 12 })
  expect(working.text()).toContain('downloading v2.1.0 12%…')
  await launcher({ state: 'downloaded', latestVersion: '2.1.0' })
  working.host.answers.quitAndInstallApp = () => Promise.reject(new Error('The disk is full'))
  await working.click(working.button('Restart to update to v2.1.0'))
  expect(toasts.at(-1)).toBe('error: The disk is full')
})

test('a launch that the host refuses is told, and the game looked for anew', async () => {
  const launchGame = vi.fn(() => ({ launched: false, error: 'The game is not installed.' }))
  const footer = await openFooter({ installed: '1.4.0', answers: { launchGame } })
  const none = { installDir: '/games/TeskGolf', installed: false, installedVersion: null }
  footer.host.answers.getGameInstallState = () => ({ ...none, fileCount: 0 })
  const options = { challengeRunId: 'run-1', directoryCourseId: 'course-1' }
  await footer.run(() => footer.game().launch(options))
  expect(launchGame).toHaveBeenCalledWith(options)
  expect(toasts).toEqual(['error: The game is not installed.'])
  expect(footer.text()).toContain('Game not installed')
  await expect.poll(() => footer.game().launching).toBe(false)
})

test('a double click starts the game once', async () => {
  const launchGame = vi.fn(() => ({ launched: true }))
  const footer = await openFooter({ answers: { launchGame } })
  await footer.run(() => footer.game().launch())
  await footer.run(() => footer.game().launch())
  expect(launchGame).toHaveBeenCalledOnce()
  expect(footer.game().launching).toBe(true)
})

test('the web app knows no game and shows no footer', async () => {
  const screen = await openScreen(
    <GameStatusProvider>
      <Page />
    </GameStatusProvider>,
  )
  await act(async () => {
    const { sync, check, launch, cancel } = shown.game!
    await Promise.all([sync(), check(), launch(), cancel()])
  })
  expect(shown.game).toMatchObject({ install: null, update: null, progress: null, syncing: false })
  expect(screen.text()).toBe('')
  expect(toasts).toEqual([])
})
