import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const greatHeath = '00000000-0000-4000-8000-000600000001'

const openStep = (page: Page, step: string) =>
  page.evaluate(path => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = path
  }, `/app/play/courses/${greatHeath}/guide/${step}`)

test('what was edited a moment before the program was killed is there again', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const options = { home: await newHome(), environment: server.environment }
  const first = await startLauncher(options)
  await signIn(first.page)
  await first.page.getByRole('button', { name: 'Pia Player' }).waitFor()
  // The login itself is on the disk only after some seconds.
  await first.page.waitForTimeout(7000)
  await openStep(first.page, 'teeCard')
  await first.page.getByRole('button', { name: 'Add a tee' }).click()
  await openStep(first.page, 'scorecard')
  await first.page.getByLabel('Par, hole 1', { exact: true }).fill('5')
  await first.page.waitForTimeout(100)
  const browser = await first.page.context().browser()!.newBrowserCDPSession()
  await browser.send('Browser.crash').catch(() => {})
  await first.ended

  const { page } = await startLauncher(options)
  await openStep(page, 'scorecard')
  await expect.poll(() => page.getByLabel('Par, hole 1', { exact: true }).inputValue()).toBe('5')
  // One that has no name yet is on this machine alone.
  await page.getByRole('button', { name: '2 changes · Submit' }).waitFor()
})
