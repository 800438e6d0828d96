// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { JobProgressDialog } from './job-progress-dialog'
import { openScreen } from './test-screen'

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2024-05-01T10:00:10Z') })
})
afterEach(() => {
  vi.useRealTimers()
})

const jobState = { label: 'Building terrain', startedAt: '2024-05-01T10:00:00Z' }

test('a running job cannot be closed, a cancelled one can while its clock goes on', async () => {
  const onClose = vi.fn()
  const onCancel = vi.fn()
  const job = { open: true, jobState, onClose, onCancel }
  const screen = await openScreen(<JobProgressDialog {...job} />)
  const backdrop = screen.find('[role=dialog]').parentElement!
  expect(screen.text()).toContain('Calculating overall progress...')

  await screen.click(backdrop)
  await screen.press('Escape')
  expect(onClose).not.toHaveBeenCalled()
  await screen.click(screen.button('Cancel Job'))
  expect(onCancel).toHaveBeenCalledOnce()

  await screen.show(<JobProgressDialog {...job} isCanceled />)
  expect(screen.text()).toContain('Canceling job...')
  await act(() => vi.advanceTimersByTimeAsync(5000))
  expect(screen.text()).toContain('Elapsed 0m 15s')
  await screen.click(backdrop)
  await screen.click(screen.button('Done'))
  expect(onClose).toHaveBeenCalledTimes(2)
  await screen.close()
})

test('the panel in the page shows the same job without buttons', async () => {
  const steps = [
    { id: 'a', label: 'Fetch', percent: 140, durationMs: 4500 },
    { id: 'b', label: 'Trace' },
  ]
  const job = { open: true, inline: true, jobState: { percent: 37.25, steps } }
  const screen = await openScreen(<JobProgressDialog {...job} />)
  const panel = screen.find('[role=status]')
  expect(panel.getAttribute('aria-busy')).toBe('true')
  expect(panel.textContent).toContain('37.3% overall')
  expect(panel.textContent).toContain('Fetch100.0% | 0m 04s')
  expect(panel.textContent).toContain('Trace0.0%')

  await screen.show(<JobProgressDialog {...job} jobError="disk full" />)
  expect(panel.textContent).toContain('Details: disk full')
  expect(panel.getAttribute('aria-busy')).toBe('false')
  expect(document.querySelector('button')).toBeNull()
  await screen.close()
})
