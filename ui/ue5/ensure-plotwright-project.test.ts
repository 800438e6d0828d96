// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../bridge/fake-bridge'
import type { SyncResult } from '../../bridge/types/sync'
import { saveSession } from '../frame/session'
import { ensurePlotwrightProject } from './ensure-plotwright-project'

beforeEach(() => localStorage.clear())
afterEach(() => vi.unstubAllGlobals())

const done: SyncResult = {
  ok: true,
  version: '2',
  filesWritten: 1,
  filesDeleted: 0,
  bytesDownloaded: 1,
  cancelled: false,
}

test.each([
  { project: 'installed', player: 'signed in', check: 'fails', outcome: 'ready' },
  { project: 'installed', player: 'signed out', check: 'offers', outcome: 'ready' },
  { project: 'installed', player: 'signed in', check: 'offers', outcome: 'synced' },
  { project: 'missing', player: 'signed in', check: 'fails', outcome: 'synced' },
  {
    project: 'missing',
    player: 'signed out',
    check: 'offers',
    outcome: 'Sign in to download the Plotwright project.',
  },
  {
    project: 'missing',
    player: 'signed in',
    check: 'offers',
    result: { ...done, ok: false, cancelled: true },
    outcome: 'The Plotwright download was cancelled.',
  },
])('$project, $player, the update check $check: $outcome', async situation => {
  const { project, player, check, result = done, outcome } = situation
  if (player === 'signed in') {
    saveSession({
      user: { id: 'p', email: '', displayName: '', role: 'player' },
      tokens: { accessToken: 'token' },
    })
  }
  const host = createFakeBridge({
    getInstallState: () => ({
      installDir: '',
      installed: project === 'installed',
      installedVersion: null,
      fileCount: 0,
    }),
    checkForUpdate() {
      if (check === 'fails') throw new Error('no answer')
      return {
        installedVersion: null,
        latestVersion: '2',
        hasUpdate: true,
        changedFiles: 1,
        removedFiles: 0,
        downloadBytes: 1,
      }
    },
    syncProject: () => result,
  })
  vi.stubGlobal('qz', host.bridge)
  const ended = await ensurePlotwrightProject().then(
    () => (host.calls.some(({ name }) => name === 'syncProject') ? 'synced' : 'ready'),
    error => error.message,
  )
  expect(ended).toBe(outcome)
})
