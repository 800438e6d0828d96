// @vitest-environment happy-dom
import { MutationObserver, QueryObserver } from '@tanstack/react-query'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { serverUnreachable, unreachableCode } from '../../bridge/server-unreachable'
import { showToast } from '../kit/toast'
import { ApiError } from './api/request'
import { expiredLogin, forgetRefusedLogin, retryAfterSignIn } from './password-needed'
import { queryClient } from './query-client'
import { saveSession } from './session'
import { testAccount } from './test-app'

/** Many reads fail together, and the player is told once. */
const once = { onlyOnce: true }

vi.mock('../kit/toast', () => ({ showToast: vi.fn() }))
beforeEach(() => {
  vi.mocked(showToast).mockReset()
  queryClient.clear()
  expiredLogin.set(null)
})

/** Reads once with the cache's own rules and tells how often the server was asked. */
async function tries(error: unknown, meta?: Record<string, unknown>) {
  const queryFn = vi.fn().mockRejectedValue(error)
  await queryClient
    .fetchQuery({
      ...queryClient.getDefaultOptions().queries,
      queryKey: ['x'],
      queryFn,
      meta,
      retryDelay: 0,
    })
    .catch(() => {})
  return queryFn.mock.calls.length
}

test('a failed read is tried once more, unless the login is no longer good', async () => {
  expect(await tries(new ApiError('Busy', 503))).toBe(2)
  expect(await tries(new ApiError('Please log in first', 401))).toBe(1)
  expect(vi.mocked(showToast).mock.calls).toEqual([
    ['Busy', 'error', once],
    ['Please log in first', 'error', once],
  ])
})

test('failures are told, but for quiet calls', async () => {
  await tries('odd')
  await tries(new Error('hidden'), { quiet: true })
  const save = (meta?: Record<string, unknown>) =>
    new MutationObserver(queryClient, {
      mutationFn: () => Promise.reject(new Error('Not saved')),
      meta,
    })
      .mutate()
      .catch(() => {})
  await save()
  await save({ quiet: true })
  expect(vi.mocked(showToast).mock.calls).toEqual([
    ['An unexpected error occurred', 'error', once],
    ['Not saved', 'error', once],
  ])
})

test('a refused press asks for the password, and goes on with the new login', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  saveSession(testAccount('a'))
  forgetRefusedLogin('token-a')
  const refused = () => Promise.reject(new ApiError('Your session expired', 401))
  const write = vi.fn(refused)
  const press = () =>
    new MutationObserver(queryClient, { mutationFn: () => retryAfterSignIn(write) }).mutate()
  expiredLogin.set('put off')
  const saved = press()
  await vi.advanceTimersByTimeAsync(5000)
  expect(expiredLogin.get()).toBe('asking')
  write.mockImplementation(async () => 'saved' as never)
  saveSession({ ...testAccount('a'), tokens: { accessToken: 'new' } })
  expiredLogin.set(null)
  await vi.advanceTimersByTimeAsync(1000)
  expect(await saved).toBe('saved')
  expect(showToast).not.toHaveBeenCalled()

  write.mockImplementation(refused)
  expiredLogin.set('asking')
  const failed = expect(press()).rejects.toThrow('Your session expired')
  await vi.advanceTimersByTimeAsync(100)
  expiredLogin.set('put off')
  await vi.advanceTimersByTimeAsync(1000)
  await failed
  expect(showToast).toHaveBeenCalledOnce()
})

test.each([
  { events: ['focus'], staleTime: 30_000 },
  { events: ['visibilitychange', 'focus'], staleTime: 0 },
])('played rounds are read once when the player comes back, as $events tell', async back => {
  queryClient.mount()
  const queryFn = vi.fn(() => new Promise(resolve => setTimeout(resolve, 20, 'rounds')))
  const read = new QueryObserver(queryClient, {
    queryKey: ['stats', 'x'],
    queryFn,
    staleTime: back.staleTime,
  })
  const close = read.subscribe(() => {})
  const settled = () => vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
  await settled()
  queryFn.mockClear()
  for (const event of back.events) {
    dispatchEvent(new Event(event))
    await new Promise(resolve => setTimeout(resolve))
  }
  await settled()
  expect(queryFn).toHaveBeenCalledOnce()
  close()
  queryClient.unmount()
})

test('a read that keeps failing in the background is told once each time a page opens it', async () => {
  const open = async () => {
    const read = new QueryObserver(queryClient, {
      queryKey: ['polled'],
      queryFn: () => Promise.reject(new ApiError('Busy', 401)),
    })
    const close = read.subscribe(() => {})
    for (const _ of 'polls') await read.refetch()
    close()
  }
  await open()
  expect(showToast).toHaveBeenCalledTimes(1)
  await open()
  expect(showToast).toHaveBeenCalledTimes(2)
})

test('that the server is away is said once for each read, until it has answered', async () => {
  const away = new TypeError('Failed to fetch')
  await tries(away)
  await tries(away)
  expect(vi.mocked(showToast).mock.calls).toEqual([[serverUnreachable, 'error', once]])
  await queryClient.fetchQuery({ queryKey: ['x'], queryFn: () => 'back' })
  await queryClient.invalidateQueries()
  await tries(away)
  expect(showToast).toHaveBeenCalledTimes(2)
})

test('what a page could not read comes by itself once the server answers again', async () => {
  vi.useFakeTimers()
  const server = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'))
  const throughHost = Object.assign(new Error('No connection'), { code: unreachableCode })
  const host = vi.fn().mockRejectedValue(throughHost)
  const refused = vi.fn().mockRejectedValue(new ApiError('Gone', 404))
  const broken = vi.fn().mockRejectedValue(new Error('No such folder'))
  const reads = Object.entries({ server, host, refused, broken }).map(([name, queryFn]) => {
    const read = new QueryObserver(queryClient, { queryKey: [name], queryFn, retry: false })
    return { read, close: read.subscribe(() => {}) }
  })
  await vi.advanceTimersByTimeAsync(20_000)
  server.mockResolvedValue('back')
  host.mockResolvedValue('back')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reads[0]!.read.getCurrentResult().data).toBe('back')
  expect([server, host, refused, broken].map(({ mock }) => mock.calls.length)).toEqual([3, 3, 1, 1])
  for (const { close } of reads) close()
  vi.useRealTimers()
})
