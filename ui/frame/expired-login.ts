import { clearSession, getSession } from './session'
import { createValueStore } from './value-store'

/** Since the current player's login has expired: whether the page asks for the password just now. */
export const expiredLogin = createValueStore<'asking' | 'put off' | null>(null)

let expiredPlayer: string | undefined

/** The server refused it. */
export function forgetExpiredLogin() {
  expiredPlayer = getSession()?.user.id
  clearSession()
  expiredLogin.set('asking')
}

/** Whose page this is, also once their login has expired. */
export const playerHere = () =>
  getSession()?.user.id ?? (expiredLogin.get() ? expiredPlayer : undefined)

/** After a press that came to nothing because of it. */
export function askToSignInAgain() {
  if (expiredLogin.get()) expiredLogin.set('asking')
}

/** Whether a read or write of the page's cache failed for want of a good login. */
export const isLoginRefused = (error: unknown) =>
  (error as { status?: number } | null)?.status === 401

/** Whether a refused write is tried again: it goes on once the player has signed in. */
export function waitsForSignIn(refusals: number, error: unknown): boolean {
  if (!isLoginRefused(error)) return false
  if (refusals === 0) askToSignInAgain()
  return expiredLogin.get() === 'asking'
}
