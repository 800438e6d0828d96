import { loginRefusedCode } from '../../bridge/server-unreachable'
import { type AuthSession, clearSession, getSession } from './session'
import { createValueStore } from './value-store'

/** Null while the player's login is good; then whether the page is asking for the password. */
export const expiredLogin = createValueStore<'asking' | 'put off' | null>(null)

export const loginExpiredText = 'Your session expired. Please log in again.'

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
export const currentPlayerId = () =>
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

/** The refusals that the player was asked about: one press may stand within another. */
const asked = new WeakSet<object>()

/**
 * For what a player has pressed: refused for want of a good login, it asks for the password and goes
 * on with the new login. Putting that off is an answer, and no other player's login will do.
 */
export async function retryAfterSignIn<Answer>(press: () => Promise<Answer>): Promise<Answer> {
  const player = currentPlayerId()
  const token = getSession()?.tokens.accessToken
  try {
    return await press()
  } catch (error) {
    if (!isLoginRefused(error) || asked.has(error as object) || currentPlayerId() !== player)
      throw error
    asked.add(error as object)
    await passwordAnswer()
    const session = getSession()
    if (session?.user.id !== player || session?.tokens.accessToken === token) throw error
  }
  return retryAfterSignIn(press)
}

/** Comes at once where no login has expired. */
function passwordAnswer(): Promise<void> {
  askToSignInAgain()
  return new Promise(resolve => {
    if (expiredLogin.get() !== 'asking') return resolve()
    const stop = expiredLogin.subscribe(expiry => {
      if (expiry === 'asking') return
      stop()
      resolve()
    })
  })
}
