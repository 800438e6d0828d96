// @vitest-environment happy-dom
import { Route, Routes } from 'react-router'
import { afterEach, test, vi } from 'vitest'
import { openAt, testAccount } from '../frame/test-app'
import StudioRedirect from './studio-redirect'

afterEach(() => vi.unstubAllGlobals())

/**
 * The stub is in place before the page opens, because the query asks on its first render. The
 * catch-all route catches the address that is led to.
 */
function openBuild(course: object) {
  vi.stubGlobal('fetch', async () => Response.json({ course }))
  return openAt(
    '/app/courses/build-1/studio',
    <Routes>
      <Route path="/app/courses/:courseId/studio" element={<StudioRedirect />} />
      <Route path="*" element="the guide" />
    </Routes>,
    { accounts: [testAccount('a')], platform: 'win32' },
  )
}

test('a build leads to the guide of its course', async () => {
  const app = await openBuild({ id: 'build-1', directoryCourseId: 'harbour' })
  await app.goesTo('/app/play/courses/harbour/guide/unrealImport')
  await app.close()
})

test('a build without a course in the directory says so instead of opening forever', async () => {
  const app = await openBuild({ id: 'build-1', directoryCourseId: null })
  // The null id skips the redirect, yet the data has arrived, so the error shows and not the
  // loading words.
  await app.until(() => app.text().includes("This build couldn't be opened."), 'the answer')
  await app.close()
})
