// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { KeptLogins } from './login-journal'

/** What is on the disk; null where the browser has no databases. */
let journal: KeptLogins | undefined | null
/**
 * While true, a read of the journal hangs until `answerLate` is called.
 */
let isStuck = false
let answerLate = () => {}

vi.mock('./login-journal', () => ({
  async readKeptLogins() {
    // The journal is looked at only after this wait, so a late answer gives what it holds by then.
    if (isStuck) await new Promise<void>(resolve => (answerLate = resolve))
    if (journal === null) throw new Error('blocked')
    return journal
  },
  async keepLogins(logins: KeptLogins) {
    if (journal === null) throw new Error('blocked')
    journal = logins
  },
  async forgetLogins({ at }: KeptLogins) {
    // A newer journal stays, so the timer of an earlier change can't drop the logins of a later
    // one.
    if (journal && journal.at <= at) journal = undefined
  },
}))

/** The program as it starts anew; `disk` is what local storage got there. */
async function start(disk: Record<string, string>) {
  localStorage.clear()
  sessionStorage.clear()
  for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, value)
  // Drops the module's own state, the tab's player and the unsaved values, as closing the program
  // would. The journal lives in this test file and so outlasts the restart.
  vi.resetModules()
  const session = await import('./session')
  await session.bringBackLogins()
  return session
}

const account = (id: string) => ({
  user: { id, email: `${id}@tesk.test`, displayName: id, role: 'player' },
  tokens: { accessToken: `token-${id}` },
})

beforeEach(() => {
  journal = undefined
  isStuck = false
  vi.useRealTimers()
})

test('what local storage has lost comes back, and what it has since learnt stays', async () => {
  const first = await start({})
  first.saveSession(account('a'))
  first.saveAccounts([account('a'), account('b')])
  const signedIn = { ...localStorage }

  // With empty local storage the time of the last change reads as 0, so the journal counts as
  // newer and is stored back.
  const afterKill = await start({})
  expect(afterKill.getSession()).toEqual(account('a'))
  expect(afterKill.listAccounts()).toEqual([account('a'), account('b')])

  afterKill.saveAccounts([])
  afterKill.clearSession()
  const old = journal
  const signedOut = { ...localStorage }
  // This disk still has the login, but its time is older than the journal's, which says signed
  // out.
  expect((await start(signedIn)).getSession()).toBeNull()

  // The journal missed a change, as on a full disk.
  const later = await start(signedOut)
  later.saveSession(account('c'))
  // The journal is now behind: if it was written at time n, saving `c` took at least n + 1, so
  // local storage wins.
  journal = old
  expect((await start({ ...localStorage })).getSession()).toEqual(account('c'))
})

test('no login stays in the journal once local storage is on the disk', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  const first = await start({})
  first.saveSession(account('a'))
  const kept = journal
  // Each change sets its own ten-minute timer. The one from minute 0 fires at minute 10 but finds
  // a journal from minute 5, which therefore stays at minute 11. The second fires at minute 15 and
  // empties it.
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  first.saveAccounts([account('a')])
  await vi.advanceTimersByTimeAsync(6 * 60_000)
  expect(journal).toBeDefined()
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect(journal).toBeUndefined()

  // The program was closed before that.
  journal = kept
  // A start sets the timer anew for a journal it finds, even when local storage is already up to
  // date.
  await start({ ...localStorage })
  await vi.advanceTimersByTimeAsync(11 * 60_000)
  expect(journal).toBeUndefined()
})

test('a browser without databases, or with one that never answers, starts all the same', async () => {
  journal = null
  const first = await start({})
  first.saveSession(account('a'))
  const disk = { ...localStorage }
  expect((await start(disk)).getSession()).toEqual(account('a'))

  isStuck = true
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const starting = start(disk)
  // The one timer is the two-second patience of `bringBackLogins`. Advancing the clock before it
  // is set would leave the start waiting.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1))
  await vi.advanceTimersByTimeAsync(3000)
  expect((await starting).getSession()).toEqual(account('a'))

  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  // Newer than the disk and without any login, so the late answer removes the one this tab has
  // already started with. The tab's player then has no session, and the page must reload.
  journal = { at: Date.now() + 1, values: { 'teskgolf-session': null, 'teskgolf-accounts': [] } }
  answerLate()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
})
