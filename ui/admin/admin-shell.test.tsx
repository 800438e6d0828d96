// @vitest-environment happy-dom
import { Route, Routes } from 'react-router'
import { expect, test, vi } from 'vitest'
import { AdminsOnly } from '../app/admins-only'
import { openAt, testAccount } from '../frame/test-app'
import AdminShell from './admin-shell'
import { useAskWhenHalfFilled } from './shared/half-filled'

function Form() {
  useAskWhenHalfFilled(true)
  return 'Half a note'
}

const open = (role: string, isWindowsDesktop = false) =>
  openAt(
    '/app/admin/logs',
    <Routes>
      <Route
        path="/app/admin"
        element={
          <AdminsOnly>
            <AdminShell isWindowsDesktop={isWindowsDesktop} />
          </AdminsOnly>
        }
      >
        <Route path="logs" element="Log lines" />
        <Route path="content" element={<Form />} />
      </Route>
      <Route path="/app/play" element="Play" />
    </Routes>,
    { accounts: [testAccount('a', role)] },
  )

test('the support tab tells how many wait, and only administrators ask for it', async () => {
  const asked = vi.fn(async () => Response.json({ open: 12, waitingOnPlayer: 0, closed: 0 }))
  vi.stubGlobal('fetch', asked)
  const player = await open('player')
  await player.shows('Play')
  expect(asked).not.toHaveBeenCalled()
  await player.close()

  const admin = await open('admin')
  await admin.shows('Support12')
  expect(admin.find('[aria-label="12 need a reply"]').textContent).toBe('12')
  expect(admin.find('[aria-current=page]').textContent).toBe('Logs')
  expect(admin.text()).not.toContain('Upgrades')
  await admin.close()

  const onWindows = await open('admin', true)
  expect(onWindows.link('Upgrades').getAttribute('href')).toBe('/app/admin/upgrades')
  await onWindows.close()
})

test('a page with a half-filled form asks before another tab opens', async () => {
  const admin = await open('admin')
  await admin.click(admin.link('Release notes & announcements'))
  await admin.shows('Half a note')
  await admin.click(admin.link('Logs'))
  await admin.shows('not saved yet')
  await admin.click(admin.button('Continue without Saving'))
  await admin.shows('Log lines')
  await admin.click(admin.link('Release notes & announcements'))
  await admin.shows('Half a note')
  await admin.close()
})
