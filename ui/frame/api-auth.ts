import type { ApiAuth } from '../../bridge/types/sync'
import { buildConfig } from './build-config'
import {
  expiredLogin,
  forgetRefusedLogin,
  isLoginRefused,
  loginExpiredText,
  retryAfterSignIn,
} from './password-needed'
import { getSession } from './session'

export function currentApiAuth(): ApiAuth | null {
  const session = getSession()
  return session && { apiBaseUrl: buildConfig.apiBaseUrl, accessToken: session.tokens.accessToken }
}

/** What the host reads at the server for the player. */
export async function readWithLogin<Answer>(
  ask: (auth: ApiAuth) => Promise<Answer>,
): Promise<Answer> {
  const auth = currentApiAuth()
  if (!auth) {
    const reason = expiredLogin.get() ? loginExpiredText : 'Not signed in'
    throw Object.assign(new Error(reason), { status: 401 })
  }
  try {
    return await ask(auth)
  } catch (error) {
    if (isLoginRefused(error)) forgetRefusedLogin(auth.accessToken)
    throw error
  }
}

/** The same for what the player has pressed, who signs in again where their login has expired. */
export const withLogin = <Answer>(ask: (auth: ApiAuth) => Promise<Answer>) =>
  retryAfterSignIn(() => readWithLogin(ask))
