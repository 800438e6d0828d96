import { serverClient } from '../../../server/server-client'
import { getSession, sessionOf } from '../session'
import { authedFetch, authedRequest, optionalAuthRequest, publicRequest } from './request'

/** Sends with the login that is current when the request leaves. */
export const pageClient = serverClient({ authedRequest, optionalAuthRequest, publicRequest })

/**
 * For work that belongs to one player and may be sent after another has signed in, or nobody: it
 * leaves with that player's login, or not at all.
 */
export function clientOf(userId = getSession()?.user.id ?? '') {
  const session = sessionOf(userId)
  return serverClient({
    publicRequest,
    optionalAuthRequest: publicRequest,
    authedRequest: async (path, options) =>
      (await authedFetch(path, options, sessionOf(userId) ?? session)).body as never,
  })
}
