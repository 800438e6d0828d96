import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

test('a page stays in place while courses get stars or the password is asked for, and Back finds the chosen tab', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)

  // So tall that the favourites are in sight: further down, the browser itself keeps the list in place.
  await page.setViewportSize({ width: 1200, height: 1600 })
  const stars = page.getByRole('button', { name: 'Remove from favourites' })
  const star = (await page
    .getByRole('button', { name: 'Add to favourites' })
    .first()
    .elementHandle())!
  const top = () => star.evaluate(button => button.getBoundingClientRect().top)
  const before = await top()
  const count = await stars.count()
  await star.click()
  // Its own, and that of the new row among the favourites above.
  await expect.poll(() => stars.count()).toBe(count + 2)
  expect(Math.abs((await top()) - before)).toBeLessThan(1)

  // Given a star in its dialog, the lowest row in sight is pushed out by the new one above.
  const row = (await page
    .locator('[aria-label="Add to favourites"] + button')
    .first()
    .elementHandle())!
  const below = () =>
    row.evaluate(button => {
      const page = button.closest('main')!.getBoundingClientRect()
      return button.getBoundingClientRect().bottom - page.bottom
    })
  await page.setViewportSize({ width: 1200, height: 1600 + Math.ceil(await below()) })
  await row.click()
  await page.getByRole('dialog').getByRole('button', { name: 'Add to favourites' }).click()
  await expect.poll(below).toBeGreaterThan(1)
  await page.keyboard.press('Escape')
  await expect.poll(async () => Math.abs(await below())).toBeLessThan(1)

  await page.setViewportSize({ width: 1200, height: 800 })
  await page.getByRole('link', { name: 'Tournaments' }).click()
  await page.getByRole('tab', { name: 'Par 3' }).click()
  await page.getByRole('link', { name: 'Challenges' }).click()
  await page.getByRole('heading', { name: 'Challenges' }).waitFor()
  await page.goBack()
  await page.getByRole('tab', { name: 'Par 3', selected: true }).waitFor()

  const scrolled = () => page.locator('main').evaluate(area => area.scrollTop)
  await page.locator('main').hover()
  await page.mouse.wheel(0, 200)
  await expect.poll(scrolled).toBe(200)
  server.expireLogin('player@tesk.test')
  // The player comes back to the window a minute later, and the page reads what it shows again.
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 60_000
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  })
  const question = page.getByRole('dialog', { name: 'Your session expired' })
  await question.getByLabel('Password').fill('teskgolf')
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  expect(await scrolled()).toBe(200)
})
