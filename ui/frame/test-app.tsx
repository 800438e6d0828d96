import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, type ReactNode } from 'react'
import { BrowserRouter, type Location, useLocation } from 'react-router'
import { vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../bridge/fake-bridge'
import type { PlatformName } from '../../bridge/platform'
import { openScreen } from '../kit/test-screen'
import { ToastHost } from '../kit/toast'
import { AuthProvider } from './auth-provider'
import { type AuthSession, saveAccounts, saveSession } from './session'
import { UnsavedChangesProvider } from './unsaved-changes'

// A test that asks the server for more says so itself.
vi.stubGlobal('fetch', async () => Response.json({ items: [] }))

/** An unpackaged launcher without a game, as the shell sees it. */
const plainHost: FakeAnswers = {
  getAppInfo: () => ({ version: '1.0.0', packaged: false }),
  getAppUpdateStatus: () => ({ state: 'idle', version: '1.0.0', supported: false }),
  checkAppUpdate: () => ({ state: 'idle', version: '1.0.0', supported: false }),
  getGameInstallState: () => ({
    installDir: '/games',
    installed: false,
    installedVersion: null,
    fileCount: 0,
  }),
  checkGameUpdate: () => ({
    installedVersion: null,
    latestVersion: '1.4.0',
    hasUpdate: true,
    changedFiles: 1,
    removedFiles: 0,
    downloadBytes: 1,
  }),
  setGameAccounts: () => undefined,
  takeOpenLink: () => null,
}

type TestApp = {
  /** The first is signed in. */
  accounts?: AuthSession[]
  /** Absent in the web app. */
  platform?: PlatformName
  answers?: FakeAnswers
}

export const testAccount = (id: string, role = 'player'): AuthSession => ({
  user: { id, email: `${id}@tesk.test`, displayName: `Player ${id}`, role },
  tokens: { accessToken: `token-${id}` },
})

function Place({ seen }: { seen: { shown?: Location } }) {
  seen.shown = useLocation()
  return null
}

/** For tests: opens part of the page at an address, with everything that stands around it. */
export async function openAt(
  address: string | { pathname: string; state: object },
  element: ReactNode,
  { accounts = [], platform, answers }: TestApp = {},
) {
  localStorage.clear()
  if (accounts[0]) saveSession(accounts[0])
  saveAccounts(accounts)
  const fake = createFakeBridge({ ...plainHost, ...answers }, platform)
  vi.stubGlobal('qz', platform && fake.bridge)

  const { pathname, state } = typeof address === 'string' ? { pathname: address } : address
  // A new entry of the window's history, to which no test before has been.
  history.replaceState({ usr: state, key: crypto.randomUUID() }, '', pathname)
  const place: { shown?: Location } = {}
  const screen = await openScreen(
    <QueryClientProvider
      client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}
    >
      <AuthProvider multiAccount>
        <ToastHost>
          <BrowserRouter>
            <UnsavedChangesProvider>{element}</UnsavedChangesProvider>
            <Place seen={place} />
          </BrowserRouter>
        </ToastHost>
      </AuthProvider>
    </QueryClientProvider>,
  )

  const current = () => `${place.shown?.pathname}${place.shown?.search}`

  // React draws only between two steps, so waiting is made of many short ones.
  async function until(isDone: () => boolean, what: string) {
    for (let step = 0; !isDone(); step++) {
      // A busy machine takes long to fetch a large page.
      if (step > 10_000) throw new Error(`waited for ${what}, but saw: ${screen.text()}`)
      await act(() => new Promise(resolve => setTimeout(resolve, 10)))
    }
  }

  return {
    ...screen,
    fake,
    address: current,
    state: () => place.shown?.state as unknown,
    until,
    goesTo: (address: string) => until(() => current() === address, address),
    /** Waits until the page shows the text; its code may have to be fetched first. */
    shows: (text: string) => until(() => screen.text().includes(text), `"${text}" to show`),
    link(name: string) {
      const found = [...document.querySelectorAll('a')].find(one => one.textContent === name)
      if (!found) throw new Error(`no link "${name}"`)
      return found
    },
  }
}
