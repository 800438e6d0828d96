/*
 * Keeps track of who is signed in and gives the pages the operations that change it. A change of
 * the current login goes through `setAuthState`, which publishes the session to React, stores it
 * and empties the query cache if the player is a different one. The pages draw from React state,
 * while the operations read the stored accounts anew, since they may finish long after the render
 * that started them. With `multiAccount` a stored list goes along, and when the current account
 * leaves it, the first one left takes over.
 */
import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { dismissToasts } from '../kit/toast'
import { authApi } from './api/auth'
import { forgetKeptMaps } from './kept-maps'
import { currentPlayerId, expiredLogin, isLoginRefused } from './password-needed'
import {
  type AuthSession,
  clearSession,
  getSession,
  listAccounts,
  saveAccounts,
  saveSession,
} from './session'

export type AuthContextValue = {
  authState: AuthSession | null
  isAuthenticated: boolean
  /** False only until a provider with `loadAfterHydration` has read the stored login. */
  isReady: boolean
  login(email: string, password: string, signal?: AbortSignal): Promise<void>
  /** For the current player, whose login has expired: the page goes on where it was. */
  loginAgain(email: string, password: string): Promise<void>
  logout(): Promise<void>
  setAuthState(session: AuthSession | null): void
  accounts: AuthSession[]
  switchAccount(userId: string): void
  removeAccount(userId: string): Promise<void>
}

const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const auth = useContext(AuthContext)
  if (!auth) throw new Error('useAuth needs an AuthProvider around it')
  return auth
}

type AuthProviderProps = {
  multiAccount?: boolean
  loadAfterHydration?: boolean
  children: ReactNode
}

export function AuthProvider({
  multiAccount = false,
  loadAfterHydration = false,
  children,
}: AuthProviderProps) {
  const cache = useQueryClient()
  // With `loadAfterHydration` the first render shows nobody, so that it matches markup made
  // without access to the browser's storage.
  const [authState, publishSession] = useState(() => (loadAfterHydration ? null : getSession()))
  const [isReady, setReady] = useState(!loadAfterHydration)
  const [accountList, publishAccounts] = useState(() => (multiAccount ? loadAccounts() : []))
  // Operations outlive the render they were taken from, so they read the user here.
  const shownUserId = useRef(authState?.user.id)

  // A layout effect runs before the browser paints. The ref is set along with the state, or the
  // next login of the same player would pass for a change and empty the cache.
  useLayoutEffect(() => {
    if (!loadAfterHydration) return
    const session = getSession()
    shownUserId.current = session?.user.id
    publishSession(session)
    setReady(true)
  }, [loadAfterHydration])

  const playerId = authState?.user.id
  // Taken from the last player's page while it is still there, they would have it drawn again and read for the next.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each player
  useLayoutEffect(() => () => forgetEndedWrites(cache), [cache, playerId])

  // The operations keep their identity while the player changes, so they must not use `authState`
  // from a render.
  const operations = useMemo(() => {
    function storeAccounts(accounts: AuthSession[]) {
      if (!multiAccount) return
      saveAccounts(accounts)
      publishAccounts(accounts)
    }

    function setAuthState(session: AuthSession | null) {
      publishSession(session)
      // Compares ids, not sessions: a new token for `a` keeps the cache, while going from `a` to
      // `b` or to nobody clears it.
      if (session?.user.id !== shownUserId.current) {
        shownUserId.current = session?.user.id
        clearForNextPlayer(cache)
      }
      if (session) {
        saveSession(session)
        storeAccounts(withAccount(listAccounts(), session))
      } else {
        clearSession()
      }
      expiredLogin.set(null)
      // Comes after the new login is stored, so that the reads repeated here go out with it.
      // Errors of other kinds are left alone.
      void cache.invalidateQueries({ predicate: ({ state }) => isLoginRefused(state.error) })
    }

    async function removeAccount(userId: string) {
      const isCurrent = currentPlayerId() === userId
      // Called while the login is still in place and not awaited, so a slow or unreachable server
      // holds nobody back.
      if (isCurrent) authApi.logout()
      const remaining = listAccounts().filter(account => account.user.id !== userId)
      storeAccounts(remaining)
      // From `[a, b]` the departure of `a` leads to `b`; from `[a]` it leads to `null`. Removing
      // an account that is not current leaves the session untouched.
      if (isCurrent) setAuthState((multiAccount && remaining[0]) || null)
    }

    return {
      setAuthState,
      removeAccount,

      async login(email: string, password: string, signal?: AbortSignal) {
        // A failed login throws before `setAuthState`, so the present one stays.
        setAuthState(await authApi.login(email, password, signal))
      },

      async loginAgain(email: string, password: string) {
        // Only checks the login, so that another account's can be refused before anything is
        // stored.
        const session = await authApi.checkLogin(email, password)
        if (session.user.id !== shownUserId.current) {
          throw new Error(
            'This email now belongs to another account. Choose "Add account" to use it.',
          )
        }
        setAuthState(session)
      },

      async logout() {
        const current = currentPlayerId()
        if (multiAccount && current) {
          await removeAccount(current)
        } else {
          authApi.logout()
          setAuthState(null)
        }
      },

      switchAccount(userId: string) {
        const account = listAccounts().find(({ user }) => user.id === userId)
        if (account) setAuthState(account)
      },
    }
  }, [cache, multiAccount])

  const value = useMemo(() => {
    const ownAccount = authState ? [authState] : []
    return {
      ...operations,
      authState,
      isAuthenticated: authState !== null,
      isReady,
      accounts: multiAccount ? accountList : ownAccount,
    }
  }, [operations, authState, isReady, multiAccount, accountList])

  return <AuthContext value={value}>{children}</AuthContext>
}

/** What the last player has pressed still goes out in its order, and the next one hears nothing of it. */
function clearForNextPlayer(cache: QueryClient) {
  dismissToasts()
  void forgetKeptMaps()
  cache.getQueryCache().clear()
  // Writes waiting in their scope are pending too. Keeping `mutationFn` and `scope` lets them go
  // out in order, while leaving out the rest drops the callbacks.
  for (const write of cache.getMutationCache().findAll({ status: 'pending' })) {
    const { mutationFn, scope } = write.options
    write.options = { mutationFn, scope, meta: { quiet: true } }
  }
}

function forgetEndedWrites(cache: QueryClient) {
  const writes = cache.getMutationCache()
  // Pending writes stay, as they have yet to go out.
  for (const write of writes.getAll()) if (write.state.status !== 'pending') writes.remove(write)
}

/** The stored accounts; a login from before there was a list joins it. */
function loadAccounts(): AuthSession[] {
  const accounts = listAccounts()
  const current = getSession()
  if (!current || accounts.some(({ user }) => user.id === current.user.id)) return accounts
  const completed = [...accounts, current]
  saveAccounts(completed)
  return completed
}

function withAccount(accounts: AuthSession[], session: AuthSession): AuthSession[] {
  const isListed = accounts.some(({ user }) => user.id === session.user.id)
  if (!isListed) return [...accounts, session]
  // Replaces the session in its place: the order decides who takes over after a sign-out.
  return accounts.map(account => (account.user.id === session.user.id ? session : account))
}
