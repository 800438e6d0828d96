/**
 * The logins kept on this machine: the current one, and every account a player
 * has signed in with. Read afresh at each use, so all callers see the same login.
 *
 * A tab keeps to its player when another one switches: what it shows, and may hold unsaved,
 * belongs to that player. The login chosen last is the one that new tabs open with.
 *
 * Local storage is read at once, but reaches the disk late. So each change is also kept in a journal
 * for some minutes, and what a killed program has lost comes back from there before the page starts.
 */
import { forgetLogins, type KeptLogins, keepLogins, readKeptLogins } from './login-journal'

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
/** When the two above were last changed. */
const changedAtKey = 'teskgolf-logins-at'
const tabPlayerKey = 'teskgolf-tab-player'

const longestWaitMs = 2000
/** Browsers write local storage after some seconds, and after a minute when it changes often. */
const onDiskMs = 10 * 60_000

// Values the storage refused (full or blocked). They serve until the page reloads.
const unsaved = new Map<string, unknown>()

/** This tab's player, null when signed out. Not known before the first use. */
let tabPlayer: string | null | undefined

/** For the start, before anyone asks for a login. A journal that doesn't answer is soon left alone. */
export async function bringBackLogins(): Promise<void> {
  const missing = readKeptLogins().then(kept => {
    if (!kept) return
    if (kept.at > changedAt()) store(kept)
    forgetOnceOnDisk(kept)
    // It came so late that the page had started, with a login that was signed out.
    if (tabPlayer && !sessionOf(tabPlayer)) location.reload()
  })
  const patience = new Promise(resolve => setTimeout(resolve, longestWaitMs))
  // Without a journal the page starts with what local storage has.
  await Promise.race([missing.catch(() => {}), patience])
}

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
  // Also after the clock was set back.
  const at = Math.max(Date.now(), changedAt() + 1)
  store({ at, values: { [key]: value } })
  const values = { [currentKey]: read(currentKey), [accountsKey]: read(accountsKey) }
  // A browser without databases keeps what its local storage does.
  keepLogins({ at, values }).catch(() => {})
  forgetOnceOnDisk({ at, values })
}

function forgetOnceOnDisk(logins: KeptLogins): void {
  setTimeout(() => forgetLogins(logins).catch(() => {}), onDiskMs)
}

function store({ at, values }: KeptLogins): void {
  for (const [key, value] of Object.entries(values)) {
    try {
      if (value === null) localStorage.removeItem(key)
      else localStorage.setItem(key, JSON.stringify(value))
      unsaved.delete(key)
    } catch {
      unsaved.set(key, value)
    }
  }
  // Last, and only once all is there: until then the journal's copy counts as newer.
  if (unsaved.size > 0) return
  try {
    localStorage.setItem(changedAtKey, String(at))
  } catch {
    // The journal then brings back the same once more.
  }
}

const changedAt = () => Number(read(changedAtKey))

export function isSession(value: unknown): value is AuthSession {
  const session = value as Partial<AuthSession> | null | undefined
  return typeof session?.user?.id === 'string' && typeof session.tokens?.accessToken === 'string'
}
