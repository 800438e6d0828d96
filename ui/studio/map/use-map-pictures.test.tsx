// @vitest-environment happy-dom
import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { readCourseAgain } from '../../courses/course-queries'
import { openAt, testAccount } from '../../frame/test-app'
import { useReferenceImageUrls } from './use-map-pictures'

let cache: QueryClient

function Picture() {
  cache = useQueryClient()
  return useReferenceImageUrls('heath', ['scan']).get('scan')
}

// Shapes can't be edited before that.
test('a course that shows a picture to trace from counts as read after a submit', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ url: 'https://pictures/scan' }))
  const page = await openAt('/', <Picture />, { accounts: [testAccount('a')] })
  await vi.waitFor(() => expect(page.text()).toBe('https://pictures/scan'))
  await readCourseAgain(cache, 'heath')
})
