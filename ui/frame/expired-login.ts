import { loginRefusedCode } from '../../bridge/server-unreachable'
import { type AuthSession, clearSession, getSession } from './session'
import { createValueStore } from './value-store'

/** Since the current player's login has expired: whether the page asks for the password just now. */
export const expiredLogin = createValueStore<'asking' | 'put off' | null>(null)

export const loginExpired = 'Your session expired. Please log in again.'

let refused: AuthSession | null = null

/** The server refuses this token. After a switch of accounts, or a new login, the current one is good. */
export function forgetRefusedLogin(token: string) {
  const session = getSession()
  if (session?.tokens.accessToken !== token) return
  refused = session
  clearSession()
  expiredLogin.set('asking')
}

/** Whose page this is, also once their login has expired. */
export const playerHere = () =>
  getSession()?.user.id ?? (expiredLogin.get() ? refused?.user.id : undefined)

/** The list of accounts keeps a login that has expired. */
export const isExpired = ({ tokens }: AuthSession) =>
  expiredLogin.get() !== null && tokens.accessToken === refused?.tokens.accessToken

/** After a press that came to nothing because of it. */
export function askToSignInAgain() {
  if (expiredLogin.get()) expiredLogin.set('asking')
}

/** Whether a call failed for want of a good login, also where the host had made it. */
export function isLoginRefused(error: unknown): boolean {
  const { status, code } = (error ?? {}) as { status?: unknown; code?: unknown }
  return status === 401 || code === loginRefusedCode
}

/** Whether a refused write is tried again: it goes on once the player has signed in. */
export function waitsForSignIn(refusals: number, error: unknown): boolean {
  if (!isLoginRefused(error)) return false
  if (refusals === 0) askToSignInAgain()
  return expiredLogin.get() === 'asking'
}
