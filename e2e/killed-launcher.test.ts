import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { chooseInAccountMenu, type Launcher, newHome, signIn, startLauncher } from './launcher'

const greatHeath = '00000000-0000-4000-8000-000600000001'

const openStep = (page: Page, step: string) =>
  page.evaluate(path => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = path
  }, `/app/play/courses/${greatHeath}/guide/${step}`)

/** What was done half a second ago is on the disk; what local storage holds may take five more. */
async function kill({ page, ended }: Launcher) {
  await page.waitForTimeout(500)
  const browser = await page.context().browser()!.newBrowserCDPSession()
  await browser.send('Browser.crash').catch(() => {})
  // Else an update whose window crashes at each start would stay.
  expect(await ended).toBe(1)
}

test('what was edited a moment before the program was killed is there again', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const options = { home: await newHome(), environment: server.environment }
  const first = await startLauncher(options)
  await signIn(first.page)
  await first.page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await openStep(first.page, 'teeCard')
  await first.page.getByRole('button', { name: 'Add a tee' }).click()
  await openStep(first.page, 'scorecard')
  await first.page.getByLabel('Par, hole 1', { exact: true }).fill('5')
  await kill(first)

  const { page } = await startLauncher(options)
  await openStep(page, 'scorecard')
  await expect.poll(() => page.getByLabel('Par, hole 1', { exact: true }).inputValue()).toBe('5')
  // One that has no name yet is on this machine alone.
  await page.getByRole('button', { name: '2 changes · Submit' }).waitFor()
})

test('a login and a sign-out last when the program is killed a moment later', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const options = { home: await newHome(), environment: server.environment }
  const first = await startLauncher(options)
  await signIn(first.page)
  await first.page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await kill(first)

  const second = await startLauncher(options)
  await second.page.getByRole('button', { name: 'Pia Player' }).waitFor()
  // From now on local storage has the login, too.
  await second.page.waitForTimeout(7000)
  await chooseInAccountMenu(second.page, 'Pia Player', 'Sign out')
  await second.page.getByLabel('Password').waitFor()
  await kill(second)

  const { page } = await startLauncher(options)
  await page.getByLabel('Password').waitFor()
})
