// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from './test-screen'
import { dismissToasts, showToast, ToastHost } from './toast'

test('equal messages are shown as often as they come, as errors unless told otherwise', async () => {
  await openScreen(<ToastHost>page</ToastHost>)
  await act(async () => {
    showToast('Could not sign in')
    showToast('Could not sign in')
    showToast('Course published', 'success')
  })
  expect(document.querySelectorAll('.Toastify__toast--error')).toHaveLength(2)
  expect(document.querySelector('.Toastify__toast')?.textContent).toContain('Course published')
})

test('a message that is shown once comes again while the last one is still leaving', async () => {
  await openScreen(<ToastHost>page</ToastHost>)
  const tellTwice = async () => {
    for (const _ of 'ab') await act(async () => showToast('Not saved', 'error', { onlyOnce: true }))
    return document.querySelectorAll('.Toastify__toast').length
  }
  expect(await tellTwice()).toBe(1)
  await act(async () => dismissToasts())
  // No animation ends here, so the first never leaves.
  expect(await tellTwice()).toBe(2)
})
