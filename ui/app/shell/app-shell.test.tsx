// @vitest-environment happy-dom
import type { ReactNode } from 'react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { lazyPage } from '../../frame/lazy-page'
import { getSession } from '../../frame/session'
import { openAt, testAccount } from '../../frame/test-app'
import { type UnsavedGuard, useLeaveGuard } from '../../frame/unsaved-changes'
import { ShellLayout } from './shell-layout'

vi.spyOn(console, 'error').mockImplementation(() => {})
afterEach(() => vi.mocked(console.error).mockClear())

const accounts = ['a', 'b', 'c'].map(id => testAccount(id))

function GuardedPage({ guard }: { guard: UnsavedGuard }) {
  useLeaveGuard(guard)
  return 'the export'
}

function FragilePage({ health }: { health: { failure?: unknown } }) {
  if (health.failure) throw health.failure
  return 'all well'
}

const openShell = (address: string, page: ReactNode, answers = {}) =>
  openAt(
    address,
    <Routes>
      <Route element={<ShellLayout />}>
        <Route path={address} element={page} />
        <Route path="*" element="another page" />
      </Route>
    </Routes>,
    { accounts, platform: 'linux', answers },
  )

test('asks once where the player is, in the desktop app and the web app', async () => {
  const getCurrentPosition = vi.fn()
  const service = { getCurrentPosition } as unknown as Geolocation
  const spy = vi.spyOn(navigator, 'geolocation', 'get').mockReturnValue(service)
  await (await openAt('/', <ShellLayout />, { accounts })).close()
  expect(getCurrentPosition).toHaveBeenCalledTimes(1)
  await (await openAt('/', <ShellLayout />, { accounts, platform: 'linux' })).close()
  expect(getCurrentPosition).toHaveBeenCalledTimes(2)
  spy.mockRestore()
})

test('news that cannot be shown leave the page alone', async () => {
  const fetchNews = vi.fn(async (address: string) =>
    Response.json(/notes/.test(address) ? { releases: [{ version: '1.4.0' }] } : { items: [null] }),
  )
  const before = fetch
  vi.stubGlobal('fetch', fetchNews)
  const app = await openShell('/', 'all well')
  await app.until(() => vi.mocked(console.error).mock.calls.length > 0, 'the failure')
  await app.click(app.button('Release notes'))
  await app.shows("The release notes couldn't be shown.")
  expect(app.text()).toContain('all well')
  await app.close()
  vi.stubGlobal('fetch', before)
})

test('leaving a busy page cancels its work first, or stays when that fails', async () => {
  let stop = () => {}
  let fail = () => {}
  const guard: UnsavedGuard = {
    isDirty: () => false,
    save: () => {},
    isBusy: () => true,
    busyMessage: 'An export is still running.',
    cancelBusy: () =>
      new Promise<void>((resolve, reject) => {
        stop = resolve
        fail = () => reject(new Error('stuck'))
      }),
  }
  const app = await openShell('/export', <GuardedPage guard={guard} />)

  await app.click(app.link('Tournaments'))
  expect(app.text()).toContain('An export is still running.')
  await app.click(app.button('Stay'))
  expect(app.address()).toBe('/export')

  await app.click(app.link('Tournaments'))
  await app.click(app.button('Cancel Operation and Leave'))
  expect(app.button('Cancelling...').disabled && app.button('Stay').disabled).toBe(true)
  fail()
  await app.until(() => !app.text().includes('Operation in Progress'), 'the answer')
  expect(app.address()).toBe('/export')

  await app.click(app.link('Tournaments'))
  await app.click(app.button('Cancel Operation and Leave'))
  stop()
  await app.goesTo('/app/tournaments')
  // The page took its guard along.
  await app.click(app.link('Challenges'))
  await app.goesTo('/app/challenges')
  await app.close()
})

test('unsaved changes hold back a switch of accounts, too', async () => {
  const save = vi.fn()
  const setGameAccounts = vi.fn()
  const page = <GuardedPage guard={{ isDirty: () => true, save }} />
  const app = await openShell('/export', page, { setGameAccounts })
  const players = () =>
    setGameAccounts.mock.lastCall?.[0].map(({ userId }: { userId: string }) => userId).join()
  expect(players()).toBe('a,b,c')

  const openMenu = async () => {
    // The menu's code is fetched after the bar has been drawn.
    const menu = '[aria-haspopup=menu]'
    await app.until(() => document.querySelector(menu) !== null, 'the account menu')
    const trigger = app.find(menu)
    await app.focus(trigger)
    await app.press('Enter')
  }
  const choose = async (name: string) => {
    await openMenu()
    const item = [...document.querySelectorAll('[role=menuitem]')].find(one =>
      one.textContent?.startsWith(name),
    )
    await app.click(item!)
  }
  await choose('Player a')
  expect(app.text()).not.toContain('Unsaved Changes')
  await app.press('Escape')

  await choose('Player b')
  await app.click(app.button('Cancel'))
  expect(getSession()?.user.id).toBe('a')

  await choose('Player b')
  await app.click(app.button('Save and Continue'))
  expect(save).toHaveBeenCalledOnce()
  await app.goesTo('/app/play')
  expect(getSession()?.user.id).toBe('b')
  expect(players()).toBe('b,a,c')
  await app.close()
})

test('a page that fails leaves the bar working, and can be tried again', async () => {
  const health: { failure?: unknown } = { failure: 'no tee' }
  const app = await openShell('/fragile', <FragilePage health={health} />)
  expect(app.text()).toContain('This page stopped working')
  expect(app.text()).toContain('no tee')
  expect(vi.mocked(console.error).mock.calls.flat().join('\n')).toMatch(
    /\[renderer\] page \/fragile crashed: .*no tee/,
  )
  await app.click(app.link('Tournaments'))
  expect(app.text()).toContain('another page')
  await app.close()

  const again = await openShell('/fragile', <FragilePage health={health} />)
  health.failure = undefined
  await again.click(again.button('Try again'))
  expect(again.text()).toContain('all well')
  await again.close()
})

test('a page whose code does not arrive says so, and is fetched again only when asked', async () => {
  const load = vi.fn().mockRejectedValue(new Error('no code'))
  const LazyPage = lazyPage(load)
  const app = await openAt(
    '/start',
    <Routes>
      <Route element={<ShellLayout />}>
        <Route path="/start" element="the start" />
        <Route path="*" element={<LazyPage />} />
      </Route>
    </Routes>,
    { accounts, platform: 'linux' },
  )
  await app.click(app.link('Tournaments'))
  await app.shows('This page stopped working')
  expect(load).toHaveBeenCalledOnce()
  const reports = vi
    .mocked(console.error)
    .mock.calls.flat()
    .filter(line => /crashed/.test(line))
  expect(reports).toHaveLength(1)

  load.mockResolvedValue({ default: () => 'all well' })
  await app.click(app.button('Try again'))
  await app.shows('all well')
  await app.close()
})
