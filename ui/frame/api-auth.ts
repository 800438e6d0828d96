import { buildConfig } from './build-config'
import { getSession } from './session'

/** What a long job of the host needs to call the server for the player. */
export type ApiAuth = { apiBaseUrl: string; accessToken: string }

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
