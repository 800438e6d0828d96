/**
 * The logins kept on this machine: the current one, and every account a player
 * has signed in with. Read afresh at each use, so all callers see the same login.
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

// Values the storage refused (full or blocked). They serve until the page reloads.
const unsaved = new Map<string, unknown>()

export function getSession(): AuthSession | null {
  const stored = read(currentKey)
  return isSession(stored) ? stored : null
}

export function saveSession(session: AuthSession): void {
  write(currentKey, session)
}

/** Forgets the current login only; the account list keeps its entry. */
export function clearSession(): void {
  write(currentKey, null)
}

export function listAccounts(): AuthSession[] {
  const stored = read(accountsKey)
  return Array.isArray(stored) ? stored.filter(isSession) : []
}

/** The login of a player who need not be the current one. */
export function sessionOf(userId: string): AuthSession | null {
  const isTheirs = (session: AuthSession | null) => session?.user.id === userId
  return [getSession(), ...listAccounts()].find(isTheirs) ?? null
}

export function saveAccounts(accounts: AuthSession[]): void {
  write(accountsKey, accounts)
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
