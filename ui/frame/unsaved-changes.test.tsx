// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { UnsavedChangesProvider, useLeaveGuard, useUnsavedGuard } from './unsaved-changes'

type Holds = 'changes' | 'work' | 'nothing'

const shown = { closePage: () => {}, hold: (_: Holds) => {}, confirmLeave: async () => true }

function GuardedPage({ holds }: { holds: Holds }) {
  useLeaveGuard({ isDirty: () => holds === 'changes', isBusy: () => holds === 'work' })
  return null
}

function App() {
  const [isOpen, setOpen] = useState(true)
  const [holds, hold] = useState<Holds>('changes')
  shown.closePage = () => setOpen(false)
  shown.hold = hold
  shown.confirmLeave = useUnsavedGuard().confirmLeave
  return isOpen && <GuardedPage holds={holds} />
}

test.each([
  { what: 'a page that closes', holds: 'changes', end: () => shown.closePage(), mayLeave: false },
  { what: 'a save', holds: 'changes', end: () => shown.hold('nothing'), mayLeave: true },
  { what: 'running work', holds: 'work', end: () => shown.hold('nothing'), mayLeave: true },
] as const)('the question about $what ends with it', async ({ holds, end, mayLeave }) => {
  const { close } = await openScreen(
    <UnsavedChangesProvider>
      <App />
    </UnsavedChangesProvider>,
  )
  await act(async () => shown.hold(holds))
  let answer: Promise<boolean> | undefined
  await act(async () => {
    answer = shown.confirmLeave()
  })
  const isAsked = () => document.querySelector('[role=alertdialog]') !== null
  expect(isAsked()).toBe(true)
  await act(async () => end())
  expect(isAsked()).toBe(false)
  expect(await answer).toBe(mayLeave)
  await close()
})
