import { expect, test } from 'vitest'
import { backoffDelay, backoffRefetchInterval, parseRetryAfter } from './backoff'

test('waits double up to the limit, and the server may ask for more', () => {
  const steady = () => 0.5
  const waits = [0, 1, 2, 3, 4, 10, 5000].map(attempt => backoffDelay(attempt, null, steady))
  expect(waits).toEqual([2000, 4000, 8000, 16_000, 30_000, 30_000, 30_000])
  expect(backoffDelay(0, 90, steady)).toBe(90_000)
  expect(backoffDelay(0, 600, steady)).toBe(120_000)
  expect(backoffDelay(0, -3, steady)).toBe(2000)
  expect(backoffDelay(0, 90, () => 0)).toBe(72_000)
})

test('Retry-After is a number of seconds or a date', () => {
  const now = Date.parse('2030-05-01T10:00:00Z')
  const read = (header: string | null) => parseRetryAfter(header, now)
  expect(read('120')).toBe(120)
  expect(read('-3')).toBeNull()
  expect(read('Wed, 01 May 2030 10:00:30 GMT')).toBe(30)
  expect(read('Wed, 01 May 2030 09:00:00 GMT')).toBe(0)
  expect(read('soon')).toBeNull()
  expect(read(null)).toBeNull()
})

test('refetching slows down while a job runs and starts afresh with the next job', () => {
  const interval = backoffRefetchInterval<string>(data => data === 'building')
  const read = { state: { data: 'building', dataUpdateCount: 7 } }
  const next = (data: string) => {
    read.state = { data, dataUpdateCount: read.state.dataUpdateCount + 1 }
    return interval(read)
  }
  const around = (ms: number) => (delay: number | false) =>
    delay !== false && delay >= ms * 0.8 && delay <= ms * 1.2

  const first = interval(read)
  expect(first).toSatisfy(around(2000))
  // Asking again without a new reply must not restart the cache's timer.
  expect(Array.from({ length: 20 }, () => interval(read))).toEqual(Array(20).fill(first))
  expect(next('building')).toSatisfy(around(4000))
  expect(next('building')).toSatisfy(around(8000))
  expect(next('ready')).toBe(false)
  expect(next('building')).toSatisfy(around(2000))
})
