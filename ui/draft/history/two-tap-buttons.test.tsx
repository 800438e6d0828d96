// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { openScreen } from '../../kit/test-screen'
import { useTwoTaps } from './two-tap-buttons'

const run = vi.fn(async () => {})

function Reverts() {
  const { button } = useTwoTaps(['reverts'], () => {})
  return button('all', { label: 'Revert all', tooltip: '', armedTooltip: '', run })
}

test('a double click is one tap of the two', async () => {
  const { click, button } = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <Reverts />
    </QueryClientProvider>,
  )
  await click(button('Revert all'))
  const confirm = button('Confirm: revert all')
  const second = new MouseEvent('click', { bubbles: true, detail: 2 })
  await act(async () => confirm.dispatchEvent(second))
  expect(run).not.toHaveBeenCalled()
  await click(confirm)
  expect(run).toHaveBeenCalledOnce()
})
