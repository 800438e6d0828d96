/** Requests to the server: their headers, replies and errors, and who signs them. */
import { serverUnreachable, unreachableCode } from '../../../bridge/server-unreachable'
import { statusWords } from '../../../bridge/status-words'
import { arrivesWithinMs } from '../../../course/arrives-within'
import { apiHeaders } from '../../../server/api-headers'
import { authAddress } from '../../../server/auth'
import type { RequestOptions } from '../../../server/server-client'
import { buildConfig } from '../build-config'
import { expiredLogin, forgetRefusedLogin, isExpired, loginExpiredText } from '../password-needed'
import { getSession, sessionOf } from '../session'
import { parseRetryAfter } from './backoff'

export type ApiReply<Body> = {
  status: number
  /** Absent for status 204. */
  body: Body
  retryAfterSeconds: number | null
}

/** A request the server refused. The message is fit for the user. */
export class ApiError extends Error {
  override name = 'ApiError'
  /** There only when the server sent some. */
  declare details?: unknown

  constructor(
    message: string,
    readonly status: number,
    readonly code?: string,
  ) {
    super(message)
  }
}

export async function apiFetch<Body = unknown>(
  path: string,
  options: RequestOptions = {},
): Promise<ApiReply<Body>> {
  const { method = 'GET', body, token, publishId, signal, keepalive, cache, asBlob } = options
  let response: Response
  try {
    response = await fetchWithin(arrivesWithinMs, buildConfig.apiBaseUrl + path, {
      method,
      headers: {
        ...apiHeaders({ apiBaseUrl: buildConfig.apiBaseUrl, accessToken: token }),
        ...(publishId && { 'X-Course-Publish': publishId }),
      },
      ...(body && { body: JSON.stringify(body) }),
      ...(signal && { signal }),
      ...(keepalive && { keepalive }),
      ...(cache && { cache }),
    })
  } catch (error) {
    if (!signal?.aborted) logApiFailure(method, path, error)
    throw error
  }
  if (!response.ok) {
    const error = await apiErrorFromResponse(response)
    if (response.status >= 500) logApiFailure(method, path, error, response.status)
    throw error
  }
  const retryAfterSeconds = parseRetryAfter(response.headers.get('Retry-After'))
  const read = () => (asBlob ? response.blob() : bodyOf(response))
  const parsed = response.status === 204 ? undefined : await read()
  return { status: response.status, body: parsed as Body, retryAfterSeconds }
}

/**
 * After a sleep or a change of network a connection can be dead without either side knowing, and
 * whoever waits for it would wait for ever. What is posted may take its time, and must not be sent
 * twice; but signing in is quick, and harmless to repeat.
 */
async function fetchWithin(ms: number, url: string, options: RequestInit): Promise<Response> {
  const isSignIn = url.startsWith(buildConfig.apiBaseUrl + authAddress)
  if (options.method === 'POST' && !isSignIn) return fetch(url, options)
  const silence = new AbortController()
  const timer = setTimeout(() => silence.abort(new TypeError('Network error: no answer')), ms)
  const { signal } = options
  try {
    return await fetch(url, {
      ...options,
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
    })
  } finally {
    clearTimeout(timer)
  }
}

async function bodyOf(response: Response): Promise<unknown> {
  try {
    return await response.json()
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error
    // Somebody else answered, such as the sign-in page of a hotel's network.
    const unanswered = new SyntaxError(serverUnreachable, { cause: error })
    throw Object.assign(unanswered, { code: unreachableCode })
  }
}

async function apiErrorFromResponse(response: Response): Promise<ApiError> {
  const reply = (await response.json().catch(() => null)) as {
    error?: { message?: unknown; code?: unknown; details?: unknown } | null
  } | null
  const given = reply?.error
  const message =
    (typeof given?.message === 'string' && given.message) || statusWords(response.status)
  const code = typeof given?.code === 'string' ? given.code : undefined
  const error = new ApiError(message, response.status, code)
  if (given?.details !== undefined) error.details = given.details
  return error
}

function logApiFailure(method: string, path: string, error: unknown, status?: number) {
  const shownStatus = status === undefined ? '' : ` (${status})`
  console.error(`API ${method} ${path} failed${shownStatus}:`, error)
}

export async function publicRequest<Body = unknown>(path: string, options?: RequestOptions) {
  return (await apiFetch<Body>(path, options)).body
}

export async function authedFetch<Body = unknown>(
  path: string,
  options?: RequestOptions,
  session = getSession(),
): Promise<ApiReply<Body>> {
  if (!session || isExpired(session)) {
    throw new ApiError(expiredLogin.get() ? loginExpiredText : 'Please log in first', 401)
  }
  const token = session.tokens.accessToken
  try {
    return await apiFetch<Body>(path, { ...options, token })
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 401) throw error
    const latest = sessionOf(session.user.id)
    // Nothing was done, and the player has signed in again meanwhile.
    if (latest && latest.tokens.accessToken !== token) return authedFetch(path, options, latest)
    forgetRefusedLogin(token)
    throw new ApiError(loginExpiredText, 401)
  }
}

export async function authedRequest<Body = unknown>(path: string, options?: RequestOptions) {
  return (await authedFetch<Body>(path, options)).body
}

/**
 * A read open to everyone that says more to a signed-in player. One whose login has expired would be
 * told what holds for strangers.
 */
export function optionalAuthRequest<Body = unknown>(path: string): Promise<Body> {
  const hasPlayer = getSession() || expiredLogin.get()
  return hasPlayer ? authedRequest<Body>(path) : publicRequest<Body>(path)
}
