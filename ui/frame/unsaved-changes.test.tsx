// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { UnsavedChangesProvider, useLeaveGuard, useUnsavedGuard } from './unsaved-changes'

const shown = { closePage: () => {}, confirmLeave: async () => true }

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

test('the question about a page goes with it', async () => {
  await openScreen(
    <UnsavedChangesProvider>
      <App />
    </UnsavedChangesProvider>,
  )
  let answer: Promise<boolean> | undefined
  await act(async () => {
    answer = shown.confirmLeave()
  })
  expect(document.body.textContent).toContain('Unsaved Changes')
  await act(async () => shown.closePage())
  expect(document.body.textContent).not.toContain('Unsaved Changes')
  expect(await answer).toBe(false)
})
