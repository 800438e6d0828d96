/** The published courses at the maker's server, for the player who is signed in on the page. */
import type { ApiAuth } from '../../bridge/types/sync'
import { coursesEndpoints } from '../../server/courses'
import type { RequestOptions } from '../../server/server-client'
import { httpRequest } from './http-request'
import { parseAnswer, refusalText } from './server-answer'
import { signedInClient } from './signed-in-client'

/** `what` begins the words of a failure: "<what> failed (<status>): <body>". */
export const coursesClient = (auth: ApiAuth, what: string, signal?: AbortSignal) =>
  coursesEndpoints(
    signedInClient((path, options) => send(auth, what, path, { ...options, signal })),
  )

async function send<Reply>(
  auth: ApiAuth,
  what: string,
  path: string,
  { method = 'GET', body, signal }: RequestOptions,
): Promise<Reply> {
  if (typeof auth?.apiBaseUrl !== 'string' || typeof auth.accessToken !== 'string') {
    throw new Error('Please log in first')
  }
  const answer = await httpRequest(auth.apiBaseUrl.replace(/\/+$/, '') + path, {
    method,
    headers: {
      Authorization: `Bearer ${auth.accessToken}`,
      // Many servers refuse an empty body that is announced as JSON.
      ...(body && { 'Content-Type': 'application/json' }),
    },
    ...(body && { body: JSON.stringify(body) }),
    signal: signal ?? null,
  })
  if (!answer.ok) {
    throw Object.assign(new Error(await refusalText(answer, what)), { status: answer.status })
  }
  const text = await answer.text()
  return (text ? parseAnswer(text, what) : undefined) as Reply
}
