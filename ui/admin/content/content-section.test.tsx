// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { ReleaseNote } from '../../../server/types/release-notes'
import { openAt, testAccount } from '../../frame/test-app'
import { ReleaseNotesSection } from './release-notes-section'

test('a note that a colleague deletes while it is edited can be saved as a new one', async () => {
  const fog = { id: 'n1', product: 'game', version: '1.4', tag: 'new', title: 'Fog', body: null }
  let notes = [{ ...fog, sortOrder: 0, releasedAt: null }] as ReleaseNote[]
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit = {}) => {
    if (method === 'PATCH') return Response.json({ error: { message: 'Gone' } }, { status: 404 })
    if (method === 'POST') notes = [{ ...JSON.parse(String(body)), id: 'n2', releasedAt: null }]
    return Response.json({ notes })
  })
  const page = await openAt('/', <ReleaseNotesSection />, { accounts: [testAccount('a', 'admin')] })
  await page.shows('Fog')
  await page.click(page.button('Edit'))
  const title = [...document.querySelectorAll('input')].find(({ value }) => value === 'Fog')!
  await page.type(title, 'Morning fog')
  notes = []
  await page.click(page.button('Save'))
  await page.shows('Gone')
  const edited = title.closest('form')!
  await page.until(() => edited.textContent!.includes('Add note'), 'the offer to add it')
  expect(title.value).toBe('Morning fog')
  await page.click(edited.querySelector<HTMLElement>('[type=submit]')!)
  await page.until(() => !edited.isConnected, 'the end of the edit')
  expect(notes.map(note => note.title)).toEqual(['Morning fog'])
  await page.close()
})

test('what a colleague changes of a note meanwhile stays when another part of it is saved', async () => {
  const fog = { id: 'n1', product: 'game', version: '1.4', tag: 'new', title: 'Fog', body: 'Thin' }
  let notes = [{ ...fog, sortOrder: 0, releasedAt: null }] as ReleaseNote[]
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit = {}) => {
    if (method === 'PATCH') notes = [{ ...notes[0]!, ...JSON.parse(String(body)) }]
    return Response.json({ notes })
  })
  const page = await openAt('/', <ReleaseNotesSection />, { accounts: [testAccount('a', 'admin')] })
  await page.shows('Fog')
  await page.click(page.button('Edit'))
  const text = [...document.querySelectorAll('textarea')].find(({ value }) => value === 'Thin')!
  await page.type(text, 'Thick')
  const title = [...document.querySelectorAll('input')].find(({ value }) => value === 'Fog')!
  await page.type(title, 'Frog')
  await page.type(title, 'Fog')
  notes = [{ ...notes[0]!, title: 'Morning fog' }]
  await page.click(text.closest('form')!.querySelector<HTMLElement>('[type=submit]')!)
  await page.until(() => !text.isConnected, 'the end of the edit')
  expect(notes).toMatchObject([{ title: 'Morning fog', body: 'Thick' }])
  await page.close()
})

test('a note that is deleted goes at once, and comes back when the server refuses', async () => {
  const fog = { id: 'n1', product: 'game', version: '1.4', tag: 'new', title: 'Fog', body: null }
  let refuse = () => {}
  const refusal = new Promise<Response>(resolve => {
    refuse = () => resolve(Response.json({ error: { message: 'Not now' } }, { status: 500 }))
  })
  vi.stubGlobal('fetch', (_address: string, { method }: RequestInit = {}) =>
    method === 'DELETE' ? refusal : Promise.resolve(Response.json({ notes: [fog] })),
  )
  const page = await openAt('/', <ReleaseNotesSection />, { accounts: [testAccount('a', 'admin')] })
  await page.shows('Fog')
  await page.click(page.button('Delete'))
  await page.until(() => !document.body.textContent!.includes('Fog'), 'the end of the note')
  refuse()
  await page.shows('Fog')
  await page.close()
})
