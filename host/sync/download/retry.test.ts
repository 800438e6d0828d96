/*
 * Checks how often failing requests and downloads are tried again, how long they wait and which
 * error comes out, and how the parallel pool ends after a failure. Fake timers replace the clock,
 * so waits of many seconds pass at once and can still be measured exactly. The failure helper
 * drives those timers until the promise under test has settled, and console warnings are collected
 * for comparison.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { TransportFailure } from '../../network/http-request'
import { runParallel } from '../run-parallel'
import { HttpStatusError, isTransientFeedStatus, requestWithRetry, retryDownload } from './retry'

/**
 * Shared by the tests and emptied before each one, so an index counts only the warnings of the
 * current test.
 */
const warnings: string[] = []
beforeEach(() => {
  vi.useFakeTimers()
  warnings.length = 0
  vi.spyOn(console, 'warn').mockImplementation(text => void warnings.push(text))
})
afterEach(() => void vi.useRealTimers())

/** The error that a failing promise ends with, and the time it took. */
async function failure(promise: Promise<unknown>) {
  const started = Date.now()
  // Handlers are attached before the timers run, so a rejection along the way is never left
  // unhandled. A promise that succeeds gives an undefined error.
  const settled = promise.then(
    () => undefined,
    error => error,
  )
  // Moves the faked Date along with the timers, which is why the difference below equals the
  // waits.
  await vi.runAllTimersAsync()
  return { error: await settled, seconds: (Date.now() - started) / 1000 }
}

describe('small requests', () => {
  // Five tries wait 1 + 2 + 4 + 8 = 15 seconds. The two 404 rows differ only in the transient
  // flag, which alone decides whether the status is tried again.
  test.each([
    { status: 404, transient: false, tries: 1, seconds: 0 },
    { status: 503, transient: true, tries: 5, seconds: 15 },
    { status: 404, transient: isTransientFeedStatus(404), tries: 5, seconds: 15 },
  ])('$status, may pass: $transient', async ({ status, transient, tries, seconds }) => {
    const operation = vi.fn(async () => {
      throw new HttpStatusError('no luck', status, transient)
    })
    const ended = await failure(requestWithRetry('manifest', 'http://feed/x', operation))
    expect(ended).toMatchObject({ error: { message: 'no luck', status }, seconds })
    expect(operation).toHaveBeenCalledTimes(tries)
  })

  test('a broken connection is named with its cause and host', async () => {
    const cause = Object.assign(new Error('connect refused'), { code: 'ECONNREFUSED' })
    const broken = async () => {
      throw new TransportFailure('request failed', { cause })
    }
    const { error } = await failure(requestWithRetry('manifest', 'http://feed:81/x', broken))
    const text = 'request failed (ECONNREFUSED: connect refused) [feed:81]'
    expect(error.message).toBe(`manifest: ${text}`)
    // The fourth warning belongs to the fourth try, whose wait is 2 ** 3 = 8 seconds. The fifth
    // failure is thrown without a warning.
    expect(warnings[3]).toBe(`[sync] manifest failed (try 4/5), retrying in 8s: ${text}`)
  })
})

describe('downloads', () => {
  const never = new AbortController().signal

  test('four tries with doubling waits', async () => {
    const tries: number[] = []
    const attempt = async (tryNumber: number) => {
      tries.push(tryNumber)
      throw new Error('cut')
    }
    const ended = await failure(retryDownload('download of a', never, 2000, attempt))
    expect(ended.error.message).toBe('download of a failed after 4 tries: cut')
    // Three waits lie between four tries: 2 + 4 + 8 = 14 seconds.
    expect(ended.seconds).toBe(14)
    expect(tries).toEqual([1, 2, 3, 4])
  })

  test('a full disk is not tried again, and a cancel ends the wait at once', async () => {
    const full = Object.assign(new Error('full'), { code: 'ENOSPC' })
    const fail = (error: Error) => async () => {
      throw error
    }
    // The very same error comes out, without the "failed after" wrapping that a used-up series of
    // tries gets.
    expect(await failure(retryDownload('a', never, 2000, fail(full)))).toEqual({
      error: full,
      seconds: 0,
    })
    const cancel = new AbortController()
    // Fires inside the first wait of 2 seconds. The wait clears its own timer then, so the clock
    // stops at 0.5 seconds.
    setTimeout(() => cancel.abort(), 500)
    const cut = new Error('cut')
    expect(await failure(retryDownload('a', cancel.signal, 2000, fail(cut)))).toEqual({
      error: cut,
      seconds: 0.5,
    })
  })
})

test('a failure in the pool starts nothing new and waits for what runs', async () => {
  const log: string[] = []
  const run = runParallel(
    [1, 2, 3, 4, 5],
    2,
    new AbortController().signal,
    async (item, signal) => {
      log.push(`start ${item}`)
      await new Promise(resolve => setTimeout(resolve, item * 10))
      if (item === 1) throw new Error('first')
      log.push(`end ${item}, signalled: ${signal.aborted}`)
      throw new Error('later')
    },
  )
  expect((await failure(run)).error.message).toBe('first')
  // Item 1 fails at 10 ms while item 2 runs until 20 ms. Item 2 sees the signal, its own error is
  // dropped in favour of the first, and items 3 to 5 never start.
  expect(log).toEqual(['start 1', 'start 2', 'end 2, signalled: true'])
  // An empty list must settle rather than wait for a worker that never starts.
  await runParallel([], 8, new AbortController().signal, async () => {})
})
