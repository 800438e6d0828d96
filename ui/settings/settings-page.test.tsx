// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../bridge/fake-bridge'
import type { PlatformName } from '../../bridge/platform'
import type { LauncherSettings } from '../../bridge/types/settings'
import type { EngineDetection } from '../../bridge/types/ue5'
import { AuthProvider } from '../frame/auth-provider'
import { GameStatusProvider } from '../frame/game-status/game-status-provider'
import { saveSession } from '../frame/session'
import { openScreen } from '../kit/test-screen'
import SettingsPage from './settings-page'

const toasts = vi.hoisted(() => [] as string[])
vi.mock('../kit/toast', () => ({
  showToast: (message: string, type = 'error') => toasts.push(`${type}: ${message}`),
}))

beforeEach(() => localStorage.clear())
afterEach(() => {
  vi.unstubAllGlobals()
  toasts.length = 0
})

const engine = (facts: Partial<EngineDetection> = {}): EngineDetection => ({
  found: true,
  enginePath: 'C:\\UE_5.8',
  version: '5.8',
  patchVersion: 2,
  source: 'registry',
  ...facts,
})

const installed = { installDir: '', installed: true, installedVersion: '1', fileCount: 1 }

async function openSettings(
  answers: FakeAnswers = {},
  { platform = 'win32', role = 'player' }: { platform?: PlatformName; role?: string } = {},
) {
  let settings: LauncherSettings = {
    installRoot: 'C:\\Tesk',
    installDir: 'C:\\Tesk\\Plotwright',
    gameInstallDir: 'C:\\Tesk\\TeskGolf',
    gameFeedUrl: '',
    enginePathOverride: 'D:\\Engines',
    legacyInstallDir: 'C:\\old',
  }
  const host = createFakeBridge(
    {
      getSettings: () => settings,
      setSettings(patch) {
        settings = { ...settings, ...patch } as LauncherSettings
        return settings
      },
      detectEngine: () => engine({ source: settings.enginePathOverride ? 'override' : 'default' }),
      getInstallState: () => installed,
      getGameInstallState: () => installed,
      checkGameUpdate: () => ({
        installedVersion: '1',
        latestVersion: '1',
        hasUpdate: false,
        changedFiles: 0,
        removedFiles: 0,
        downloadBytes: 0,
      }),
      ...answers,
    },
    platform,
  )
  vi.stubGlobal('qz', host.bridge)
  saveSession({
    user: { id: 'p', email: 'p@example.org', displayName: 'P', role },
    tokens: { accessToken: 'token' },
  })
  const screen = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <AuthProvider>
        <GameStatusProvider>
          <SettingsPage />
        </GameStatusProvider>
      </AuthProvider>
    </QueryClientProvider>,
  )
  return { ...screen, host, settings: () => settings }
}

test.each([
  {
    picked: engine({ found: false, version: '5.7', patchVersion: null }),
    told: 'error: That folder is Unreal Engine 5.7, not 5.8.2 or newer.',
  },
  {
    picked: engine({ found: false, version: null, patchVersion: null, enginePath: null }),
    told: "error: That folder doesn't contain Unreal Engine 5.8.2.",
  },
])('picking a wrong engine folder: $told', async ({ picked, told }) => {
  const page = await openSettings({
    pickEngineDir: () => ({ canceled: false, saved: false, engine: picked }),
  })
  await page.click(page.button('Locate engine folder…'))
  expect(toasts).toEqual([told])
  expect(page.text()).toContain('Unreal Engine 5.8.2 detected')
})

test('a load that was slow to answer does not undo a changed install location', async () => {
  const old: LauncherSettings = {
    installRoot: 'C:\\Tesk',
    installDir: 'C:\\Tesk\\Plotwright',
    gameInstallDir: '',
    gameFeedUrl: '',
  }
  let stored = old
  let answerLate = () => {}
  const page = await openSettings({
    getSettings: () => stored,
    detectEngine: () =>
      new Promise(resolve => {
        answerLate = () => resolve(engine())
      }),
    pickInstallDir: () => 'E:\\Golf',
    setInstallLocation(root) {
      stored = { ...old, installRoot: root }
      return stored
    },
  })
  await page.click(page.button('Change…'))
  await act(async () => answerLate())
  expect(page.text()).toContain('E:\\Golf')
  await act(async () => answerLate())
  expect(page.text()).toContain('E:\\Golf')
  expect(page.text()).toContain('Found via registry')
})

test('the install location stays while the game is being installed there', async () => {
  const pickInstallDir = vi.fn(() => 'E:\\Golf')
  const page = await openSettings({ pickInstallDir })
  const counts = { filesDone: 0, filesTotal: 1, bytesDone: 0, bytesTotal: 1 }
  await act(async () => page.host.emit('gameSyncProgress', { phase: 'downloading', ...counts }))
  await page.click(page.button('Change…'))
  expect(toasts[0]).toContain('The game is being installed there.')
  expect(pickInstallDir).not.toHaveBeenCalled()
})

test('auto-detection and empty legacy fields remove their settings', async () => {
  const page = await openSettings({}, { role: 'admin' })
  const [folder, root] = document.querySelectorAll('input')
  await page.type(folder!, '   ')
  await page.type(root!, ' C:\\UE_5.7 ')
  expect(page.text()).toContain('Set manually')
  await page.click(page.button('Use auto-detection'))
  expect(page.text()).toContain('Found via default')
  expect(page.text()).not.toContain('Use auto-detection')

  // What was typed is still there to be saved.
  await page.click(page.button('Save legacy settings'))
  expect(page.settings()).toMatchObject({
    enginePathOverride: undefined,
    legacyInstallDir: undefined,
    legacyEnginePathOverride: 'C:\\UE_5.7',
  })
  expect(root!.value).toBe('C:\\UE_5.7')
})

test.each([
  { project: 'an outdated', isInstalled: true, told: 'Updating the Plotwright project' },
  { project: 'a missing', isInstalled: false, told: 'Downloading the Plotwright project' },
])('$project project is downloaded before the editor opens', async ({ isInstalled, told }) => {
  let endSync = () => {}
  const page = await openSettings({
    getInstallState: () => ({ ...installed, installed: isInstalled }),
    checkForUpdate: () => ({
      installedVersion: '1',
      latestVersion: '2',
      hasUpdate: true,
      changedFiles: 1,
      removedFiles: 0,
      downloadBytes: 1,
    }),
    syncProject: () =>
      new Promise(resolve => {
        endSync = () =>
          resolve({
            ok: true,
            version: '2',
            filesWritten: 1,
            filesDeleted: 0,
            bytesDownloaded: 1,
            cancelled: false,
          })
      }),
    launchPlotwright: () => ({ launched: false }),
  })
  await page.click(page.button('Open UE5'))
  expect(page.text()).toContain(told)
  expect(page.button('Open UE5 folder').disabled).toBe(true)
  await act(async () =>
    page.host.emit('syncProgress', {
      phase: 'downloading',
      filesDone: 0,
      filesTotal: 1,
      bytesDone: 0,
      bytesTotal: 1,
      message: 'Downloading 1 file',
    }),
  )
  expect(page.text()).toContain('Plotwright: Downloading 1 file')

  await act(async () => endSync())
  expect(toasts).toEqual(['error: Could not launch the UE5 editor.'])
  expect(page.text()).not.toContain('Plotwright: ')
  expect(page.button('Open UE5').disabled).toBe(false)
})

test('a project download that goes on is shown again, and can be cancelled', async () => {
  const cancelSync = vi.fn()
  const page = await openSettings({
    listHostJobs: () => [{ id: 1, kind: 'projectSync', hasEnded: false, news: [] }],
    cancelSync,
  })
  expect(page.button('Open UE5').disabled).toBe(true)
  expect(page.button('Change…').disabled).toBe(true)
  await page.click(page.button('Cancel'))
  expect(cancelSync).toHaveBeenCalledOnce()
  await act(async () => page.host.emit('hostJobs', []))
  expect(page.button('Open UE5').disabled).toBe(false)
})

test('engine and legacy project are for Windows, the latter for administrators', async () => {
  const player = await openSettings()
  expect(player.text()).toContain('Unreal Engine 5.8')
  expect(player.text()).not.toContain('Legacy')
  const linux = await openSettings({}, { platform: 'linux', role: 'admin' })
  expect([...document.querySelectorAll('h1, h2')].map(one => one.textContent)).toEqual([
    'Settings',
    'Install location',
  ])
  await linux.close()
})

test('a folder typed on while the one before is stored stays in its field', async () => {
  let store = () => {}
  const page = await openSettings(
    { setSettings: () => new Promise(resolve => (store = () => resolve({} as LauncherSettings))) },
    { role: 'admin' },
  )
  const folder = page.find('[placeholder$="Plotwright"]')
  await page.type(folder, 'C:\\older')
  await page.click(page.button('Save legacy settings'))
  await page.type(folder, 'C:\\older\\Course')
  await act(async () => store())
  expect(toasts).toEqual(['success: Legacy project settings saved.'])
  expect(folder).toHaveProperty('value', 'C:\\older\\Course')
})
