import type { ApiAuth } from '../../bridge/types/sync'
import { buildConfig } from './build-config'
import { getSession } from './session'

export function currentApiAuth(): ApiAuth | null {
  const session = getSession()
  return session && { apiBaseUrl: buildConfig.apiBaseUrl, accessToken: session.tokens.accessToken }
}

/** For jobs that cannot start without a login. */
export function terrainJobAuth(): ApiAuth {
  const auth = currentApiAuth()
  if (!auth) throw new Error('Not signed in')
  return auth
}
