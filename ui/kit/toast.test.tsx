// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from './test-screen'
import { showToast, ToastHost } from './toast'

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
