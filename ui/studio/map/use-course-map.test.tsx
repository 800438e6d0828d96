// @vitest-environment happy-dom
import { act } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { InNewCourse } from '../../draft/new-course-draft.fixture'
import { openAt, testAccount } from '../../frame/test-app'
import { useCourseMap } from './use-course-map'

const MapState = () => `The map: ${useCourseMap('heath').state}`

test('the steps that need no map stay open while a map that failed is read again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const asked = vi.fn(async (_: string) => new Response('', { status: 502 }))
  vi.stubGlobal('fetch', asked)
  const page = await openAt(
    '/',
    <InNewCourse>
      <MapState />
    </InNewCourse>,
    { accounts: [testAccount('a')] },
  )
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  expect(page.text()).toBe('The map: error')
  asked.mockReset().mockReturnValue(new Promise(() => {}))
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  expect(asked).toHaveBeenCalled()
  expect(page.text()).toBe('The map: error')
})
