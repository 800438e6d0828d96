// @vitest-environment happy-dom
import {
  MutationObserver,
  QueryClient,
  QueryClientProvider,
  QueryObserver,
} from '@tanstack/react-query'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from './api/request'
import { type AuthContextValue, AuthProvider, useAuth } from './auth-provider'
import { forgetRefusedLogin } from './password-needed'
import { clearSession, getSession, listAccounts, saveAccounts, saveSession } from './session'

// Tells React that updates are wrapped in `act`; without it React warns about each use.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
beforeEach(() => localStorage.clear())

/**
 * A stored login has the token `token-a`, while one from the fake server has `new-a`. The tests
 * tell by this which of the two is in use.
 */
const session = (id: string, token = `token-${id}`) => ({
  user: { id, email: `${id}@example.org`, displayName: id, role: 'player' },
  tokens: { accessToken: token },
})

const names = (accounts: { user: { id: string } }[]) => accounts.map(({ user }) => user.id).join()

/** The server knows everyone; `hold` makes it think about a sign-out. */
function server(hold?: Promise<unknown>) {
  // Signing out waits for `hold` and then fails like a lost connection, so the tests also show
  // that a player gets out without the server's consent. Any other request is taken for a login,
  // and its email serves as the user's id.
  const fetchMock = vi.fn<typeof fetch>(async (input, init) => {
    if (String(input).endsWith('/logout')) {
      await hold
      throw new TypeError('server unreachable')
    }
    const { email } = JSON.parse(String(init?.body))
    return Response.json(session(email, `new-${email}`))
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', fetchMock)
  return fetchMock
}

const shown: { auth?: AuthContextValue } = {}

function Page() {
  // Written at each render, so `shown.auth` is the latest value. An `auth` taken from it earlier
  // keeps the state of its own render.
  shown.auth = useAuth()
  return null
}

/**
 * The default applies when no argument is given. `open({})` passes an object without the setting
 * and so gets a single-account provider.
 */
async function open(props: { multiAccount?: boolean } = { multiAccount: true }) {
  const cache = new QueryClient()
  await act(async () =>
    createRoot(document.createElement('div')).render(
      <QueryClientProvider client={cache}>
        <AuthProvider {...props}>
          <Page />
        </AuthProvider>
      </QueryClientProvider>,
    ),
  )
  return {
    cache,
    auth: () => shown.auth!,
    run: (step: (auth: AuthContextValue) => unknown) =>
      act(async () => void (await step(shown.auth!))),
    /** Puts something in the cache and tells whether the step dropped it. */
    async clearsCache(step: (auth: AuthContextValue) => unknown) {
      // The entry stands for data of the current player: it must go when the player changes and
      // stay otherwise.
      cache.setQueryData(['mine'], 1)
      await act(async () => void (await step(shown.auth!)))
      return cache.getQueryData(['mine']) === undefined
    },
  }
}

test('accounts are added, switched and signed out one after another', async () => {
  server()
  saveSession(session('a'))
  const page = await open()
  expect(names(listAccounts())).toBe('a')

  expect(await page.clearsCache(auth => auth.login('b', 'x'))).toBe(true)
  expect(names(page.auth().accounts)).toBe('a,b')
  // The same player signs in once more, so the cache stays. The unknown id in the next step
  // changes nothing either.
  expect(await page.clearsCache(auth => auth.login('b', 'x'))).toBe(false)
  expect(await page.clearsCache(auth => auth.switchAccount('nobody'))).toBe(false)
  expect(await page.clearsCache(auth => auth.switchAccount('a'))).toBe(true)
  expect(getSession()).toEqual(session('a'))

  // With `a` gone, the first account left takes over, here `b` with the token from its latest
  // login.
  expect(await page.clearsCache(auth => auth.logout())).toBe(true)
  expect(page.auth().authState).toEqual(session('b', 'new-b'))
  expect(names(listAccounts())).toBe('b')

  await page.run(auth => auth.logout())
  expect(page.auth()).toMatchObject({ isAuthenticated: false, accounts: [] })
  expect(getSession()).toBeNull()
})

test('whoever signs out once their login has expired leaves the list, too', async () => {
  server()
  saveSession(session('a'))
  saveAccounts([session('a'), session('b')])
  const page = await open()
  // Takes the stored login away as an expired one would be, while the page goes on showing `a`.
  // Signing out must still find out whom to remove.
  forgetRefusedLogin('token-a')
  await page.run(auth => auth.logout())
  expect(names(page.auth().accounts)).toBe('b')
  expect(page.auth().authState).toEqual(session('b'))
})

test('what a player has pressed goes out after a switch, in its order, and tells the next one nothing', async () => {
  server()
  saveSession(session('a'))
  const { cache, run } = await open()
  let answer = () => {}
  // Keeps the first write under way until `answer` is called. The shared scope makes the other two
  // queue behind it, so the switch to `b` meets one running write and two waiting ones.
  const line = new Promise<void>(resolve => (answer = resolve))
  const sent: string[] = []
  const tell = vi.fn()
  const stars = new MutationObserver(cache, {
    scope: { id: 'stars' },
    async mutationFn(star: string) {
      await line
      sent.push(star)
      if (star === 'second') throw new Error('refused')
    },
    onSuccess: tell,
    onError: tell,
    onSettled: tell,
  })
  // The `catch` is for the second write, which is refused on purpose; it must not stop the third
  // from going out.
  const pressed = ['first', 'second', 'third'].map(star => stars.mutate(star).catch(() => {}))
  await run(auth => auth.login('b', 'x'))
  answer()
  await Promise.all(pressed)
  expect(sent).toEqual(['first', 'second', 'third'])
  // The callbacks belonged to the page of `a`. Both success and failure arrive after the switch,
  // and neither may reach them.
  expect(tell).not.toHaveBeenCalled()
})

test('whoever signs in again finds what could not be read, and nobody else takes over', async () => {
  server()
  saveSession(session('a'))
  const { cache, run, auth } = await open()
  const queryFn = vi.fn().mockRejectedValue(new ApiError('expired', 401))
  const read = new QueryObserver(cache, { queryKey: ['x'], queryFn, retry: false })
  // A subscribed query counts as active, which is what has it fetched again when it is invalidated
  // after the new login.
  const close = read.subscribe(() => {})
  await vi.waitFor(() => expect(read.getCurrentResult().isError).toBe(true))
  clearSession()

  // The login itself is accepted by the server, but it belongs to `b`. Nothing may be stored, so
  // there is still no session and the list still holds `a`.
  await run(({ loginAgain }) => expect(loginAgain('b', 'x')).rejects.toThrow('another account'))
  expect(getSession()).toBeNull()
  expect(names(auth().accounts)).toBe('a')

  queryFn.mockResolvedValue('read')
  // The same player returns, so the cache is kept and the query that failed with 401 is read again
  // without the page asking.
  await run(({ loginAgain }) => loginAgain('a', 'x'))
  expect(auth().authState).toEqual(session('a', 'new-a'))
  expect(listAccounts()).toEqual([session('a', 'new-a')])
  await vi.waitFor(() => expect(read.getCurrentResult().data).toBe('read'))
  close()
})

test('removing another account asks nothing of the server', async () => {
  const fetchMock = server()
  saveSession(session('a'))
  saveAccounts([session('a'), session('c')])
  const page = await open()
  expect(await page.clearsCache(auth => auth.removeAccount('c'))).toBe(false)
  expect(names(page.auth().accounts)).toBe('a')
  expect(fetchMock).not.toHaveBeenCalled()
})

test('an account chosen during a slow sign-out stays current', async () => {
  let answer = () => {}
  server(new Promise<void>(resolve => (answer = resolve)))
  saveSession(session('a'))
  saveAccounts([session('a'), session('b'), session('c')])
  const page = await open()

  // Signing out is started but not awaited. By the time `switchAccount` runs, `a` has left the
  // list and `b` has taken over; the late answer must not undo the choice of `c`.
  await page.run(auth => {
    const leaving = auth.logout()
    auth.switchAccount('c')
    answer()
    return leaving
  })
  expect(page.auth().authState?.user.id).toBe('c')
  expect(getSession()?.user.id).toBe('c')
  expect(names(page.auth().accounts)).toBe('b,c')
})

test('a player who signs in anew during a slow sign-out stays in the list', async () => {
  let answer = () => {}
  server(new Promise<void>(resolve => (answer = resolve)))
  saveSession(session('a'))
  const page = await open()

  // The new login is complete before the sign-out is answered. The late answer may not remove an
  // account that has joined the list since.
  await page.run(async auth => {
    const leaving = auth.logout()
    await auth.login('a', 'x')
    answer()
    await leaving
  })
  expect(page.auth().accounts).toEqual([getSession()])
})

test('an answer without a login keeps the one there is', async () => {
  vi.stubGlobal('fetch', async () => Response.json({}))
  saveSession(session('a'))
  const page = await open()
  // The request succeeds but brings no user or token. The rejection comes before anything is
  // stored, so `a` remains in the page and in the storage.
  await page.run(auth => expect(auth.login('b', 'x')).rejects.toThrow('Could not sign in'))
  expect(page.auth().authState).toEqual(session('a'))
  expect(getSession()).toEqual(session('a'))
})

test('a tab keeps to its player when another tab switches', async () => {
  const fetchMock = server()
  saveSession(session('a'))
  const page = await open()
  // What the other tab does arrives in the storage that all tabs share.
  saveAccounts([session('a'), session('b')])
  // Written directly, as `saveSession` would also change what this tab holds for itself.
  localStorage.setItem('teskgolf-session', JSON.stringify(session('b')))
  expect(getSession()).toEqual(session('a'))

  // A fresh copy of the module has no memory of its own, as after a reload. `sessionStorage`
  // survives that and still points to `a`; once it is emptied, as in a new tab, the shared login
  // of `b` counts.
  vi.resetModules()
  const reloaded = await import('./session')
  expect(reloaded.getSession()).toEqual(session('a'))
  sessionStorage.clear()
  vi.resetModules()
  const newTab = await import('./session')
  expect(newTab.getSession()).toEqual(session('b'))

  await page.run(auth => auth.logout())
  // One request for `a`, and none for `b`, who is signed in elsewhere and simply takes over here.
  expect(fetchMock).toHaveBeenCalledOnce()
  expect(page.auth().authState).toEqual(session('b'))
  expect(newTab.getSession()).toEqual(session('b'))
  expect(names(listAccounts())).toBe('b')
})

test('a rejected login leaves the one that another tab has chosen', () => {
  saveSession(session('a'))
  saveAccounts([session('a'), session('b')])
  const latest = JSON.stringify(session('b'))
  localStorage.setItem('teskgolf-session', latest)
  // This tab loses its own login, but the shared entry holds `b` by now and must be left as it is.
  clearSession()
  expect(getSession()).toBeNull()
  expect(localStorage.getItem('teskgolf-session')).toBe(latest)
})

test('a single-account provider keeps no list', async () => {
  server()
  const page = await open({})
  await page.run(auth => auth.login('a', 'x'))
  expect(names(page.auth().accounts)).toBe('a')
  // The page sees its one account through `accounts`, yet nothing is written to the stored list.
  expect(listAccounts()).toEqual([])
  await page.run(auth => auth.logout())
  expect(page.auth().accounts).toEqual([])
})
