// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, type ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openScreen } from '../../kit/test-screen'
import { AnnouncementBanner } from './announcement-banner'
import { ReleaseNotesDialog } from './release-notes-dialog'

beforeEach(() => localStorage.clear())
afterEach(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})

async function openWith(reply: object, element: ReactNode) {
  vi.stubGlobal('fetch', async () => Response.json(reply))
  const screen = await openScreen(
    <QueryClientProvider client={new QueryClient()}>{element}</QueryClientProvider>,
  )
  while (/^$|Loading/.test(screen.text())) await act(() => new Promise(done => setTimeout(done)))
  return screen
}

const autumn = {
  id: 'a',
  title: 'Autumn Open',
  message: 'Entries close on Sunday.',
  severity: 'info',
  linkUrl: 'https://example.org/open',
}
const pause = { id: 'b', message: 'Online rounds pause tonight.', severity: 'warning' }

test('dismissed announcements make way for the next and stay away after a restart', async () => {
  const open = () => openWith({ items: [autumn, pause] }, <AnnouncementBanner app="desktop" />)
  const first = await open()
  expect(first.find('a').textContent).toBe('Learn more')
  const dismiss = first.find('[aria-label="Dismiss announcement"]')
  await first.click(dismiss)
  // The second half of a double click must not take the next one away unread.
  await act(async () => {
    dismiss.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  })
  expect(first.text()).toBe('Online rounds pause tonight.✕')
  await first.close()

  const second = await open()
  expect(second.text()).toContain(pause.message)
  await second.click(second.find('[aria-label="Dismiss announcement"]'))
  expect(second.text()).toBe('')
  expect(localStorage.getItem('dismissedAnnouncements')).toBe('["a","b"]')
})

test('a dismissal keeps those made meanwhile in another tab', async () => {
  const screen = await openWith({ items: [autumn, pause] }, <AnnouncementBanner app="desktop" />)
  localStorage.setItem('dismissedAnnouncements', '["a","b"]')
  await screen.click(screen.find('[aria-label="Dismiss announcement"]'))
  expect(localStorage.getItem('dismissedAnnouncements')).toBe('["a","b"]')
  await screen.close()
})

test('an unreadable record of dismissals and a script address do no harm', async () => {
  localStorage.setItem('dismissedAnnouncements', '{"a":')
  const screen = await openWith(
    { items: [{ ...autumn, linkUrl: 'javascript:alert(1)' }] },
    <AnnouncementBanner app="desktop" />,
  )
  expect(screen.text()).toContain('Autumn Open Entries close on Sunday.')
  expect(document.querySelector('a')).toBeNull()
})

test.each(['America/Los_Angeles', 'Pacific/Auckland'])('release dates in %s', async zone => {
  vi.stubEnv('TZ', zone)
  const notes = [{ tag: 'improved', title: 'Finer sand' }]
  const onClose = vi.fn()
  const screen = await openWith(
    {
      releases: [
        { version: '1.4.0', date: '2026-03-05', notes },
        { version: '1.3.0', date: 'last spring', notes },
        { version: '1.2.0', date: null, notes },
      ],
    },
    <ReleaseNotesDialog open onClose={onClose} />,
  )
  const headings = [...document.querySelectorAll('h3')].map(one => one.parentElement?.textContent)
  expect(headings).toEqual(['1.4.0March 5, 2026', '1.3.0last spring', '1.2.0'])

  await screen.click(screen.find('h3'))
  expect(onClose).not.toHaveBeenCalled()
  await screen.press('Escape')
  await screen.click(screen.find('[aria-label="Close"]'))
  await screen.click(screen.find('[role=dialog]').parentElement!)
  expect(onClose).toHaveBeenCalledTimes(3)
})
