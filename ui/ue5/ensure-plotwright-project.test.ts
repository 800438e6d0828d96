// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../bridge/fake-bridge'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import type { SyncResult } from '../../bridge/types/sync'
import { expiredLogin } from '../frame/password-needed'
import { saveSession } from '../frame/session'
import { ensurePlotwrightProject } from './ensure-plotwright-project'

// The signed-out cases only skip signIn, so a session left over from an earlier test would turn
// them into signed-in ones.
beforeEach(() => localStorage.clear())

const signIn = (accessToken: string) =>
  saveSession({
    user: { id: 'p', email: '', displayName: '', role: 'player' },
    tokens: { accessToken },
  })
afterEach(() => vi.unstubAllGlobals())

/**
 * The answer of a sync that went through. Other answers are spread from it and change just the
 * fields that matter to their case.
 */
const done: SyncResult = {
  ok: true,
  version: '2',
  filesWritten: 1,
  filesDeleted: 0,
  bytesDownloaded: 1,
  cancelled: false,
}

const missing = { installDir: '', installed: false, installedVersion: null, fileCount: 0 }

// The outcome 'ready' means the promise resolved without a syncProject call, 'synced' that it
// resolved after one, and a sentence is the message of the rejection. An installed project gets by
// without login or check; a missing one is downloaded even when the check fails.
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
  if (player === 'signed in') signIn('token')
  const host = createFakeBridge({
    getInstallState: () => ({ ...missing, installed: project === 'installed' }),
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
  // Folds resolving and rejecting into one string, so a single expectation covers both.
  const ended = await ensurePlotwrightProject().then(
    () => (host.calls.some(({ name }) => name === 'syncProject') ? 'synced' : 'ready'),
    error => error.message,
  )
  expect(ended).toBe(outcome)
})

test('a download whose login expires goes on once the password is given', async () => {
  signIn('old')
  // The code, not the 401 in the text, has to survive requireSynced, which copies it onto the
  // error it throws inside withLogin.
  const refused = {
    ...done,
    ok: false,
    error: 'presign blobs failed (401)',
    code: loginRefusedCode,
  }
  const host = createFakeBridge({
    getInstallState: () => missing,
    listHostJobs: () => [],
    syncProject: ({ accessToken }) => (accessToken === 'new' ? done : refused),
  })
  vi.stubGlobal('qz', host.bridge)
  const ready = ensurePlotwrightProject()
  await vi.waitFor(() => expect(expiredLogin.get()).toBe('asking'))
  // The new session is saved before the question is cleared, so the second attempt finds the new
  // token.
  signIn('new')
  expiredLogin.set(null)
  await ready
  // One call was refused with 'old', and one went through with 'new'.
  expect(host.calls.filter(({ name }) => name === 'syncProject')).toHaveLength(2)
})
