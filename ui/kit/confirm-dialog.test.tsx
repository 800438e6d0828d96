// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { ConfirmDialog } from './confirm-dialog'
import { openScreen } from './test-screen'

test('only the two buttons answer, and a running confirmation can still be cancelled', async () => {
  const onConfirm = vi.fn()
  const onCancel = vi.fn()
  const question = { open: true, title: 'Delete this build?', onConfirm, onCancel }
  const screen = await openScreen(<ConfirmDialog {...question} />)

  await screen.press('Escape')
  await screen.click(screen.find('[role=alertdialog]').parentElement!)
  expect(onCancel).not.toHaveBeenCalled()
  // Enter on a question that just appeared must not delete anything.
  expect(document.activeElement).toBe(screen.button('Cancel'))

  await screen.show(<ConfirmDialog {...question} busy />)
  await screen.click(screen.button('Working…'))
  expect(onConfirm).not.toHaveBeenCalled()
  await screen.click(screen.button('Cancel'))
  expect(onCancel).toHaveBeenCalledOnce()

  await screen.show(<ConfirmDialog {...question} />)
  await screen.click(screen.button('Confirm'))
  expect(onConfirm).toHaveBeenCalledOnce()

  // The second half of a double click.
  const click = new MouseEvent('click', { bubbles: true, detail: 2 })
  await act(async () => screen.button('Confirm').dispatchEvent(click))
  expect(onConfirm).toHaveBeenCalledOnce()
})
