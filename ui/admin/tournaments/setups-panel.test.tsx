// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { SetupsPanel } from './setups-panel'

test('a field that is changed during a save makes no second setup', async () => {
  const setups: object[] = []
  let answer = () => {}
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit = {}) => {
    if (method === 'POST') {
      await new Promise<void>(resolve => (answer = resolve))
      setups.push({ ...JSON.parse(String(body)), id: `s${setups.length}` })
    }
    return Response.json({ setups, presets: [] })
  })
  const page = await openAt('/', <SetupsPanel />, { accounts: [testAccount('a', 'admin')] })
  const [name, stimp] = ['Name', 'Green stimp'].map(label => {
    const field = [...document.querySelectorAll('label')].find(one => one.textContent === label)
    return document.getElementById(field!.htmlFor) as HTMLInputElement
  }) as [HTMLInputElement, HTMLInputElement]
  await page.type(name, 'Links')
  await page.click(page.button('Add setup'))
  await page.type(stimp, '11')
  answer()
  await page.shows('Edit')
  expect([name.value, stimp.value]).toEqual(['', '11'])
  expect(page.button('Add setup').disabled).toBe(true)

  // The number that was sent from its own field is not one of the next setup.
  await page.type(name, 'Heath')
  await page.focus(stimp)
  await page.type(stimp, '12')
  await page.click(page.button('Add setup'))
  answer()
  await page.shows('Heath')
  expect(stimp.value).toBe('')
  await page.close()
})

test('a refusal goes with the setup that it is about', async () => {
  vi.stubGlobal('fetch', async (_address: string, { method }: RequestInit = {}) => {
    if (method === 'PUT' || method === 'PATCH') {
      return Response.json({ error: { message: 'A published event plays it' } }, { status: 409 })
    }
    return Response.json({ setups: [{ id: 's1', name: 'Links', teeRule: 'back' }], presets: [] })
  })
  const page = await openAt('/', <SetupsPanel />, { accounts: [testAccount('a', 'admin')] })
  await page.shows('Links')
  await page.click(page.button('Edit'))
  await page.click(page.button('Save setup'))
  await page.shows('A published event plays it')
  await page.click(page.button('Cancel'))
  expect(page.text()).not.toContain('A published event plays it')
  await page.close()
})
