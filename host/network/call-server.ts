/** Calls of the maker's server for the player who is signed in on the page. */
import type { ApiAuth } from '../../bridge/types/sync'
import { httpRequest } from './http-request'
import { parseAnswer, refusalText } from './server-answer'

export interface ServerCall {
  /** Names the call in failures. */
  what: string
  path: string
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  body?: object
  signal?: AbortSignal | undefined
}

/** Fails with "<what> failed (<status>): <body>". */
export async function callServer<T>(auth: ApiAuth, call: ServerCall): Promise<T> {
  if (typeof auth?.apiBaseUrl !== 'string' || typeof auth.accessToken !== 'string') {
    throw new Error('Please log in first')
  }
  const answer = await httpRequest(auth.apiBaseUrl.replace(/\/+$/, '') + call.path, {
    method: call.method ?? 'GET',
    headers: {
      Authorization: `Bearer ${auth.accessToken}`,
      // Many servers refuse an empty body that is announced as JSON.
      ...(call.body && { 'Content-Type': 'application/json' }),
    },
    ...(call.body && { body: JSON.stringify(call.body) }),
    signal: call.signal ?? null,
  })
  if (!answer.ok) throw new Error(await refusalText(answer, call.what))
  const text = await answer.text()
  return (text ? parseAnswer(text, call.what) : undefined) as T
}

/** A path with ids in it, each kept to its own part. */
export const serverPath = (parts: TemplateStringsArray, ...ids: unknown[]) =>
  String.raw({ raw: parts }, ...ids.map(id => encodeURIComponent(String(id))))
