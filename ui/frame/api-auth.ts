import type { ApiAuth } from '../../bridge/types/sync'
import { buildConfig } from './build-config'
import { askToSignInAgain } from './expired-login'
import { getSession } from './session'

export function currentApiAuth(): ApiAuth | null {
  const session = getSession()
  return session && { apiBaseUrl: buildConfig.apiBaseUrl, accessToken: session.tokens.accessToken }
}

/** For jobs that cannot start without a login. */
export function hostJobAuth(): ApiAuth {
  const auth = currentApiAuth()
  if (auth) return auth
  askToSignInAgain()
  throw Object.assign(new Error('Not signed in'), { status: 401 })
}
