// @vitest-environment happy-dom
import { QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { serverUnreachable } from '../../bridge/server-unreachable'
import { openScreen } from '../kit/test-screen'
import { ApiError } from './api/request'
import { queryClient } from './query-client'
import { ReadState } from './read-state'

/**
 * Ends in a full stop because the reason follows it in the same paragraph; the expected texts
 * below are built from both.
 */
const failed = "Your rounds couldn't be loaded."

function Rounds({ ask }: { ask: () => Promise<string> }) {
  // With `retry: false` a single rejection shows as an error at once, with no library retries
  // before it.
  const read = useQuery({ queryKey: ['rounds'], queryFn: ask, retry: false, meta: { quiet: true } })
  return read.data ?? <ReadState read={read} failed={failed} missing="No such player." />
}

function openRounds(ask: () => Promise<string>) {
  // The tests share one client and one key, so rounds left by an earlier test would otherwise be
  // shown here.
  queryClient.clear()
  return openScreen(
    <QueryClientProvider client={queryClient}>
      <Rounds ask={ask} />
    </QueryClientProvider>,
  )
}

const settled = () => act(() => new Promise(resolve => setTimeout(resolve, 20)))

test('a read that failed stays one while it is made again, by itself or by hand', async () => {
  // Only the intervals are faked: `settled` waits on a real `setTimeout` and would hang if that
  // were faked too.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  let answer = (_: string) => {}
  // The first call rejects; each later one stays pending until `answer` is called, which settles
  // the latest promise made.
  const ask = vi
    .fn(() => new Promise<string>(resolve => (answer = resolve)))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const page = await openRounds(ask)
  await settled()
  const told = `${failed} ${serverUnreachable}`
  expect(page.text()).toBe(`${told}Try again`)

  // 20 seconds cover the 15-second rest once, so exactly one more read starts. It is still
  // pending, yet the failure must stay on the page.
  await act(async () => void vi.advanceTimersByTime(20_000))
  expect(ask).toHaveBeenCalledTimes(2)
  expect(page.text()).toBe(`${told}Try again`)
  await page.click(page.button('Try again'))
  expect(page.text()).toBe(`${told}Trying…`)
  await act(async () => answer('three rounds'))
  await settled()
  expect(page.text()).toBe('three rounds')
  await page.close()
})

test('what the server does not have is missing, not failed', async () => {
  // `ReadState` gives `missing` alone for a 404, without the failure text or the button.
  const page = await openRounds(() => Promise.reject(new ApiError('Gone', 404)))
  await settled()
  expect(page.text()).toBe('No such player.')
  await page.close()
})
