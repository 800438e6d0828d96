/**
 * The logins kept on this machine: the current one, and every account a player
 * has signed in with. Read afresh at each use, so all callers see the same login.
 *
 * A tab keeps to its player when another one switches: what it shows, and may hold unsaved,
 * belongs to that player. The login chosen last is the one that new tabs open with.
 */

export type AuthUser = {
  id: string
  email: string
  displayName: string
  /** `admin` for administrators. */
  role: string
}

export type AuthSession = {
  user: AuthUser
  tokens: { accessToken: string }
}

const currentKey = 'teskgolf-session'
const accountsKey = 'teskgolf-accounts'
const tabPlayerKey = 'teskgolf-tab-player'

// Values the storage refused (full or blocked). They serve until the page reloads.
const unsaved = new Map<string, unknown>()

/** This tab's player, null when signed out. Not known before the first use. */
let tabPlayer: string | null | undefined

export function getSession(): AuthSession | null {
  if (tabPlayer === undefined) {
    const beforeReload = sessionOf(readTabPlayer())
    setTabPlayer((beforeReload ?? latestSession())?.user.id ?? null)
  }
  return sessionOf(tabPlayer)
}

export function saveSession(session: AuthSession): void {
  setTabPlayer(session.user.id)
  write(currentKey, session)
}

/** Forgets this tab's login only; the account list keeps its entry. */
export function clearSession(): void {
  const leaving = getSession()?.user.id
  setTabPlayer(null)
  if (latestSession()?.user.id === leaving) write(currentKey, null)
}

export function listAccounts(): AuthSession[] {
  const stored = read(accountsKey)
  return Array.isArray(stored) ? stored.filter(isSession) : []
}

/** The login of a player who need not be the current one. */
export function sessionOf(userId: string | null | undefined): AuthSession | null {
  const isTheirs = (session: AuthSession | null) => session?.user.id === userId
  return [latestSession(), ...listAccounts()].find(isTheirs) ?? null
}

export function saveAccounts(accounts: AuthSession[]): void {
  write(accountsKey, accounts)
}

/** The login chosen last, in whichever tab. */
function latestSession(): AuthSession | null {
  const stored = read(currentKey)
  return isSession(stored) ? stored : null
}

function readTabPlayer(): string | null {
  try {
    return sessionStorage.getItem(tabPlayerKey)
  } catch {
    return null
  }
}

function setTabPlayer(userId: string | null): void {
  tabPlayer = userId
  try {
    if (userId === null) sessionStorage.removeItem(tabPlayerKey)
    else sessionStorage.setItem(tabPlayerKey, userId)
  } catch {
    // A reloaded tab then shows the login chosen last.
  }
}

function read(key: string): unknown {
  if (unsaved.has(key)) return unsaved.get(key)
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

function write(key: string, value: unknown): void {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(value))
    unsaved.delete(key)
  } catch {
    unsaved.set(key, value)
  }
}

export function isSession(value: unknown): value is AuthSession {
  const session = value as Partial<AuthSession> | null | undefined
  return typeof session?.user?.id === 'string' && typeof session.tokens?.accessToken === 'string'
}
