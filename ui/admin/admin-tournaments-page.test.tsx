// @vitest-environment happy-dom
import { focusManager } from '@tanstack/react-query'
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../frame/test-app'
import AdminTournamentsPage from './admin-tournaments-page'

test("a colleague's new season does not take the place of the one being filled", async () => {
  const seasons = [{ id: 'old', name: 'Old season' }]
  vi.stubGlobal('fetch', async () =>
    Response.json({ seasons, setups: [], presets: [], divisions: [], events: [] }),
  )
  const page = await openAt('/', <AdminTournamentsPage />, {
    accounts: [testAccount('a', 'admin')],
  })
  await page.shows('Old season')
  seasons.unshift({ id: 'new', name: 'New season' })
  await act(async () => {
    focusManager.setFocused(false)
    focusManager.setFocused(true)
  })
  await page.shows('New season')
  expect(page.button('Old season').getAttribute('aria-pressed')).toBe('true')
  await page.close()
})

function Visits() {
  const [visit, setVisit] = useState(0)
  return (
    <>
      <button type="button" onClick={() => setVisit(visit + 1)}>
        Come back
      </button>
      <AdminTournamentsPage key={visit} />
    </>
  )
}

test('the season that was picked last is there again on the next visit', async () => {
  const seasons = ['Next season', 'This season'].map(name => ({ id: name, name }))
  vi.stubGlobal('fetch', async () =>
    Response.json({ seasons, setups: [], presets: [], divisions: [], events: [] }),
  )
  const page = await openAt('/', <Visits />, { accounts: [testAccount('a', 'admin')] })
  await page.shows('This season')
  await page.click(page.button('This season'))
  await page.click(page.button('Come back'))
  expect(page.button('This season').getAttribute('aria-pressed')).toBe('true')
  await page.close()
})

test('a double click adds one season', async () => {
  const seasons: object[] = []
  vi.stubGlobal('fetch', async (_address: string, { method }: RequestInit = {}) => {
    if (method === 'POST') seasons.push({ id: `s${seasons.length}`, name: 'Next season' })
    return Response.json({ seasons, setups: [], presets: [], divisions: [], events: [] })
  })
  const page = await openAt('/', <AdminTournamentsPage />, {
    accounts: [testAccount('a', 'admin')],
  })
  await page.shows('No seasons yet.')
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { detail, bubbles: true, cancelable: true })
    await act(async () => page.button('Add season').dispatchEvent(click))
    await page.shows('Next season')
    await page.until(() => !(page.button('Add season') as HTMLButtonElement).disabled, 'the end')
  }
  expect(seasons).toHaveLength(1)
  await page.close()
})
