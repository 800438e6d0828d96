import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

/** Types along a row of a card, from the hole that has the focus. */
async function typeRow(page: Page, numbers: readonly number[]) {
  for (const number of numbers) {
    await page.keyboard.type(String(number))
    await page.keyboard.press('Tab')
  }
}

const pars = [4, 5, 3, 4, 4, 3, 5, 4, 4]
const yards = [401, 520, 165, 380, 410, 170, 530, 390, 420]

/** Opens the guide of a course in the real program, without tours. */
async function openGuide(path: string) {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await page.evaluate(path => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = `/app/play/courses/${path}`
  }, path)
  return page
}

test('a course is added from the keyboard', async () => {
  const page = await openGuide('new/guide')
  const next = page.getByRole('button', { name: 'Next', exact: true })
  const pick = async (field: string, text: string) => {
    await page.getByLabel(field).fill(text)
    await page.getByRole('option', { name: text }).waitFor()
    await page.keyboard.press('Enter')
  }

  await page.getByLabel('Course name').fill('Tern Bay')
  await pick('Country', 'Teskland')
  await pick('State / Province', 'Heathland')
  await pick('Town / city', 'Heathbridge')
  await page.getByText('None by that name.').waitFor()
  await page.getByText('Other courses in Heathbridge').waitFor()
  await page.getByRole('button', { name: 'None of these: add my course' }).click()

  await page.getByRole('heading', { name: 'The course', exact: true }).waitFor()
  await next.click()
  await page.getByRole('heading', { name: 'Terrain', level: 1 }).first().waitFor()
  expect(await next.isEnabled()).toBe(false)
  await page.getByLabel('Find a place').fill('mill lane, heathbridge')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Mill Lane, Heathbridge' }).click()
  expect(await page.getByLabel('Width in metres').inputValue()).toBe('1500')
  await next.click()
  await page.getByLabel('Par, hole 1', { exact: true }).focus()
  await typeRow(page, pars)
  await next.click()

  const add = page.getByRole('button', { name: 'Add this course' })
  await expect.poll(() => add.getAttribute('title')).toContain('Add a tee and give it a name.')
  await page.getByRole('button', { name: 'Add a tee' }).click()
  await page.getByLabel('Tee', { exact: true }).fill('Blue')
  await page.getByLabel('Yards, hole 1', { exact: true }).focus()
  await typeRow(page, yards)
  await add.click()

  // The course opens where work is left.
  await page.waitForURL(/guide\/terrain$/)
  const rail = page.getByRole('navigation', { name: 'Steps' })
  expect(await rail.innerText()).toContain('9 holes carded')
})

test('what is typed and drawn outlasts a reload, and goes into the course', async () => {
  const teskLinks = '00000000-0000-4000-8000-000100000001'
  const page = await openGuide(`${teskLinks}/guide/scorecard`)
  const par = page.getByLabel('Par, hole 1', { exact: true })
  await par.fill('5')
  const step = (name: string) =>
    page.getByRole('navigation', { name: 'Steps' }).getByRole('button', { name }).click()

  await step('Golf 3 greens')
  await page.getByLabel('Course map').waitFor()
  // As the tour does it.
  await page.evaluate(() => dispatchEvent(new Event('studio-tour:select-shape')))
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByText('Golf2 greens').waitFor()
  await page.getByText('Your draft: 2 changes, kept until you submit them').waitFor()
  await page.reload()
  await page.getByText('Golf2 greens').waitFor()
  await step('Scorecard')
  expect(await par.inputValue()).toBe('5')

  await page.getByRole('button', { name: '2 changes · Submit' }).click()
  await page.getByRole('button', { name: 'Submit 2 changes' }).click()
  await page.getByText('Submitted: version').waitFor()
  await page.reload()
  await page.getByText('No changes yet').waitFor()
  await page.getByText('Golf2 greens').waitFor()
  expect(await par.inputValue()).toBe('5')
})
