// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { UnsavedChangesProvider, useLeaveGuard, useUnsavedGuard } from './unsaved-changes'

const shown = { closePage: () => {}, finishSave: () => {}, confirmLeave: async () => true }

function GuardedPage({ isSaved }: { isSaved: boolean }) {
  useLeaveGuard({ isDirty: () => !isSaved })
  return null
}

function App() {
  const [isOpen, setOpen] = useState(true)
  const [isSaved, setSaved] = useState(false)
  shown.closePage = () => setOpen(false)
  shown.finishSave = () => setSaved(true)
  shown.confirmLeave = useUnsavedGuard().confirmLeave
  return isOpen && <GuardedPage isSaved={isSaved} />
}

test.each([
  { what: 'a page that closes', end: () => shown.closePage(), mayLeave: false },
  { what: 'changes whose save ends', end: () => shown.finishSave(), mayLeave: true },
])('the question about $what goes with them', async ({ end, mayLeave }) => {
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
  await act(async () => end())
  expect(document.body.textContent).not.toContain('Unsaved Changes')
  expect(await answer).toBe(mayLeave)
})
