// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { serverUnreachable, unreachableCode } from '../../../bridge/server-unreachable'
import { statusWords } from '../../../bridge/status-words'
import { failureText } from '../failure-text'
import { expiredLogin } from '../password-needed'
import { getSession, saveSession } from '../session'
import {
  ApiError,
  apiFetch,
  authedFetch,
  authedRequest,
  optionalAuthRequest,
  publicRequest,
} from './request'

const login = (id: string) => ({
  user: { id, email: `${id}@example.org`, displayName: id, role: 'player' },
  tokens: { accessToken: `token-${id}` },
})

/**
 * Without a body object the text is deliberately not JSON, which makes the error fall back on the
 * words for its status.
 */
const refusal = (status: number, body?: object) =>
  new Response(body ? JSON.stringify(body) : 'not json', { status })

const fetchMock = vi.fn<typeof fetch>()
const logged = vi.spyOn(console, 'error').mockImplementation(() => {})

beforeEach(() => {
  localStorage.clear()
  // While this is set, a request without a session fails with the text for an expired login, so a
  // leftover value would change later tests.
  expiredLogin.set(null)
  vi.stubGlobal('fetch', fetchMock)
})
afterEach(() => {
  // A reset, so that no queued reply or implementation reaches the next test. The console spy is
  // only cleared, which keeps it silent.
  fetchMock.mockReset()
  logged.mockClear()
})

test('a failed reply becomes an error with what the server said', async () => {
  const error = { message: 'Name taken', code: 'name_taken', details: { field: 'name' } }
  fetchMock.mockResolvedValueOnce(refusal(409, { error }))
  await expect(publicRequest('/api/x')).rejects.toMatchObject({ status: 409, ...error })

  // Message and code are taken separately: the missing message is replaced by the status words,
  // and the code is kept.
  fetchMock.mockResolvedValueOnce(refusal(404, { error: { code: 'gone' } }))
  await expect(publicRequest('/api/x')).rejects.toMatchObject({
    message: statusWords(404),
    code: 'gone',
  })
  // Refusals below 500 are not logged; the 503 that follows is.
  expect(logged).not.toHaveBeenCalled()

  fetchMock.mockResolvedValueOnce(refusal(503))
  await expect(publicRequest('/api/x')).rejects.toMatchObject({
    message: statusWords(503),
    status: 503,
  })
  expect(logged).toHaveBeenCalledWith('API GET /api/x failed (503):', expect.any(ApiError))
})

test('a page that answers in the place of the server is no answer', async () => {
  // The status is 200, so the failure shows only when the body is parsed as JSON.
  fetchMock.mockResolvedValueOnce(new Response('<html>Welcome to our network</html>'))
  const unanswered = { name: 'SyntaxError', message: serverUnreachable, code: unreachableCode }
  await expect(publicRequest('/api/x')).rejects.toMatchObject(unanswered)
})

test('a reply without a body, and one that asks for a pause', async () => {
  // For 204 the body is not read and stays undefined, which `toEqual` treats as absent.
  fetchMock.mockResolvedValueOnce(new Response(null, { status: 204 }))
  expect(await apiFetch('/api/x')).toEqual({ status: 204, retryAfterSeconds: null })

  const headers = { 'Retry-After': '7' }
  fetchMock.mockResolvedValueOnce(new Response('{"a":1}', { headers }))
  expect(await apiFetch('/api/x')).toEqual({ status: 200, body: { a: 1 }, retryAfterSeconds: 7 })
})

test('the transport error passes unchanged; only a cancelled request stays unlogged', async () => {
  const down = new TypeError('fetch failed')
  // Stays in force for both calls, unlike the `Once` form.
  fetchMock.mockRejectedValue(down)
  await expect(publicRequest('/api/x')).rejects.toBe(down)
  expect(logged).toHaveBeenCalledTimes(1)

  // This mock ignores the signal and fails with the same error. The aborted signal alone decides
  // that nothing is logged, so the count stays at 1.
  await expect(publicRequest('/api/x', { signal: AbortSignal.abort() })).rejects.toBe(down)
  expect(logged).toHaveBeenCalledTimes(1)
})

test('a connection that has died is given up, but for posted work', async () => {
  vi.useFakeTimers()
  // Registered at once, so that the real clock returns even if the test fails.
  onTestFinished(() => void vi.useRealTimers())
  // Never answers; it only rejects when its signal aborts. An ordinary POST gets no signal from
  // `fetchWithin`, so its promise stays pending.
  fetchMock.mockImplementation(
    (_url, { signal } = {}) =>
      new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  const outcomes: string[] = []
  for (const call of ['GET /api/x', 'PATCH /api/x', 'POST /api/x', 'POST /api/auth/login']) {
    const [method, path] = call.split(' ') as [string, string]
    // Not awaited, since one of the four calls never settles.
    publicRequest(path, { method }).catch(error =>
      outcomes.push(`${call}: ${failureText(error, '')}`),
    )
  }
  await vi.advanceTimersByTimeAsync(600_000)
  // `POST /api/x` is missing because posted work has no time limit; the login is a POST too but
  // does have one.
  expect(outcomes).toEqual([
    `GET /api/x: ${serverUnreachable}`,
    `PATCH /api/x: ${serverUnreachable}`,
    `POST /api/auth/login: ${serverUnreachable}`,
  ])
})

test('a rejected token ends the login, and nothing is sent until there is another', async () => {
  saveSession(login('ann'))
  fetchMock.mockResolvedValueOnce(refusal(401, { error: { message: 'bad', code: 'bad' } }))
  const expired = { message: 'Your session expired. Please log in again.', status: 401 }
  // With a session stored, the optional request goes out signed, so a 401 ends the login as it
  // would for `authedRequest`.
  await expect(optionalAuthRequest('/api/x')).rejects.toMatchObject(expired)
  expect(getSession()).toBeNull()
  expect(expiredLogin.get()).toBe('asking')

  await expect(authedRequest('/api/x')).rejects.toMatchObject(expired)
  // Work that belongs to one player brings their login along.
  await expect(authedFetch('/api/x', {}, login('ann'))).rejects.toMatchObject(expired)
  // The answer for a stranger would look like the player's own.
  await expect(optionalAuthRequest('/api/x')).rejects.toMatchObject(expired)
  // Still the one call from the start: the three requests above failed before `fetch`.
  expect(fetchMock).toHaveBeenCalledTimes(1)

  // With the mark gone, the same missing session reads as never having logged in.
  expiredLogin.set(null)
  await expect(authedRequest('/api/x')).rejects.toThrow('Please log in first')
})

test('what an old token was refused is sent again when the player has signed in since', async () => {
  saveSession(login('ann'))
  let answer = (_: Response) => {}
  // The promise runs its function at once, so `answer` is the resolver before the request starts,
  // and the test decides when the refusal arrives.
  fetchMock.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  const request = authedRequest('/api/x')
  const renewed = { ...login('ann'), tokens: { accessToken: 'new' } }
  // Saved while the request is pending. On the 401 `authedFetch` compares tokens, finds 'new' in
  // place of 'token-ann', and sends the request again.
  saveSession(renewed)
  fetchMock.mockResolvedValueOnce(Response.json('done'))
  answer(refusal(401))

  expect(await request).toBe('done')
  expect(fetchMock.mock.lastCall![1]!.headers).toMatchObject({ Authorization: 'Bearer new' })
  // The repeat returns before `forgetRefusedLogin`, so the renewed login survives.
  expect(getSession()).toEqual(renewed)
})

test('a late rejection of an old token leaves the new login alone', async () => {
  saveSession(login('ann'))
  let answer = (_: Response) => {}
  fetchMock.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  const request = authedRequest('/api/x')
  // Another player this time, so there is no newer login of ann's to repeat with. The request
  // fails, and only ann's token is given up.
  saveSession(login('bob'))
  answer(refusal(401))

  await expect(request).rejects.toThrow('Your session expired')
  expect(getSession()).toEqual(login('bob'))
})
