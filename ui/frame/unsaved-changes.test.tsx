// @vitest-environment happy-dom
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { UnsavedChangesProvider, useLeaveGuard, useUnsavedGuard } from './unsaved-changes'

/**
 * Filled in while the components render, so that a test can call into them from outside.
 */
const shown = { closePage: () => {}, nextPage: () => {}, confirmLeave: async () => true }

function GuardedPage() {
  useLeaveGuard({ isDirty: () => true })
  return null
}

function App() {
  const [isOpen, setOpen] = useState(true)
  shown.closePage = () => setOpen(false)
  shown.confirmLeave = useUnsavedGuard().confirmLeave
  return isOpen && <GuardedPage />
}

/**
 * dispatchEvent returns false once a listener has called preventDefault, so false means that the
 * browser would ask.
 */
const mayReload = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('a page with unsaved changes asks before a reload too, and its question goes with it', async () => {
  await openScreen(
    <UnsavedChangesProvider>
      <App />
    </UnsavedChangesProvider>,
  )
  expect(mayReload()).toBe(false)
  // Kept rather than awaited inside act: it stays pending until the question is answered, here by
  // the guard's removal when the page closes.
  let answer: Promise<boolean> | undefined
  await act(async () => {
    answer = shown.confirmLeave()
  })
  expect(document.body.textContent).toContain('Unsaved Changes')
  await act(async () => shown.closePage())
  expect(document.body.textContent).not.toContain('Unsaved Changes')
  expect(await answer).toBe(false)
  expect(mayReload()).toBe(true)
})

/**
 * Weak references, so that this list does not itself keep the pages alive.
 */
const courses: WeakRef<object>[] = []

function CoursePage() {
  const [course] = useState(() => ({ isChanged: false }))
  courses.push(new WeakRef(course))
  // The callback closes over the course, so whoever still holds a left page's guard holds its
  // course too.
  useLeaveGuard({ isDirty: () => course.isChanged })
  return null
}

function Pages() {
  const [page, setPage] = useState(0)
  shown.nextPage = () => setPage(page + 1)
  // A new key mounts a new page instead of updating the old one.
  return <CoursePage key={page} />
}

test('pages that were left are no longer held in memory', async () => {
  await openScreen(
    <UnsavedChangesProvider>
      <Pages />
    </UnsavedChangesProvider>,
  )
  for (let page = 0; page < 20; page++) await act(async () => shown.nextPage())
  // The flag affects only contexts created after it is set, so gc is fetched from a new one.
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  // React itself holds the last one or two.
  expect(courses.filter(course => course.deref()).length).toBeLessThan(5)
})
