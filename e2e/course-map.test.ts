import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const greatHeath = '00000000-0000-4000-8000-000600000001'

const draftOf = (page: Page) => page.getByText(/^(Your draft: |No changes yet)/)

async function openStep(page: Page, step: string) {
  await page.evaluate(address => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = address
  }, `/app/play/courses/${greatHeath}/guide/${step}`)
  await page.getByText('Visibility').waitFor()
}

test('a shape edited on the map stays in the draft, and is taken back by its name', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  const failures: string[] = []
  page.on('pageerror', error => failures.push(error.message))
  await signIn(page)
  await page.getByRole('link', { name: 'Play' }).waitFor()
  await openStep(page, 'golf')

  await page.getByLabel('Find a shape').fill('green 5')
  await page.getByRole('button', { name: /^Green 5/ }).click()
  await page.keyboard.press('ArrowRight')
  await expect.poll(() => draftOf(page).innerText()).toContain('1 change')

  await page.reload()
  await page.getByText('Visibility').waitFor()
  const undo = page.getByRole('button', { name: /^Undo/ })
  expect(await undo.getAttribute('title')).toContain('moving or reshaping a shape')
  await undo.click()
  await expect.poll(() => draftOf(page).innerText()).toBe('No changes yet')
  expect(failures).toEqual([])
})
