import type { ApiAuth } from '../../bridge/types/sync'
import { buildConfig } from './build-config'
import { askToSignInAgain, forgetRefusedLogin, isLoginRefused } from './expired-login'
import { getSession } from './session'

export function currentApiAuth(): ApiAuth | null {
  const session = getSession()
  return session && { apiBaseUrl: buildConfig.apiBaseUrl, accessToken: session.tokens.accessToken }
}

/** For jobs that cannot start without a login. */
export function terrainJobAuth(): ApiAuth {
  const auth = currentApiAuth()
  if (auth) return auth
  askToSignInAgain()
  throw Object.assign(new Error('Not signed in'), { status: 401 })
}

/** What the host asks of the server for the player, who signs in again where their login has expired. */
export async function withLogin<Answer>(ask: (auth: ApiAuth) => Promise<Answer>): Promise<Answer> {
  const auth = terrainJobAuth()
  try {
    return await ask(auth)
  } catch (error) {
    if (isLoginRefused(error)) forgetRefusedLogin(auth.accessToken)
    throw error
  }
}
