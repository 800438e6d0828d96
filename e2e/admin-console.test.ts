import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Admin pages' }).getByRole('link', { name }).click()

test('an administrator runs a week: news, an event, a challenge, support and logs', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const { page } = await startLauncher({
    home: await newHome(),
    environment: { TESKGOLF_API_URL: server.address },
  })
  await signIn(page, 'admin@tesk.test')
  await page.getByRole('button', { name: 'Ada Admin' }).click()
  await page.getByRole('menuitem', { name: 'Admin', exact: true }).click()

  await tab(page, 'Release notes')
  const notes = page.getByRole('list', { name: 'Release notes' })
  await page.getByLabel('Version *').fill('v2.0')
  for (const title of ['Evening light', 'Longer shadows']) {
    await page.getByLabel('Title *').fill(title)
    await page.keyboard.press('Enter')
    await notes.getByText(title).waitFor()
  }
  await notes
    .getByRole('listitem')
    .filter({ hasText: 'Evening light' })
    .getByRole('button', { name: 'Edit' })
    .click()
  await notes.getByLabel('Released at').fill('2026-05-12')
  await notes.getByRole('button', { name: 'Save' }).click()
  await notes.getByText('· May 12, 2026').first().waitFor()

  await tab(page, 'Tournaments')
  await page.getByLabel("Name — our own, never the Tour's").fill('Heath Week')
  await page.getByLabel('Venue (directory course)').fill('Great Heath')
  await page.getByRole('list', { name: 'Courses found' }).getByRole('button').first().click()
  await page.getByRole('button', { name: 'Add draft' }).click()
  await page.getByRole('button', { name: 'Heath Week' }).click()
  const publish = page.getByRole('button', { name: 'Publish', exact: true })
  await publish.click()
  await page
    .getByText(/· build /)
    .or(page.getByRole('alert'))
    .first()
    .waitFor()
  // The first try may only start the build of the course.
  if (await publish.isVisible()) await publish.click()
  await page.getByText(/· build /).waitFor()
  await page.getByText('No entries yet.').first().waitFor()
  expect(await page.getByRole('button', { name: 'Finalize' }).isDisabled()).toBe(true)

  await tab(page, 'Challenges')
  const challenge = page.getByRole('form', { name: 'Challenge' })
  const shots = challenge.getByLabel('Shots')
  const addDraft = challenge.getByRole('button', { name: 'Add draft' })
  await challenge.getByLabel('Name').fill('Long Way Home')
  await challenge.getByRole('button', { name: 'Built-in facility' }).click()
  await challenge.getByLabel('Facility').press('ArrowDown')
  await page.getByRole('option').first().click()
  await challenge.getByLabel('Type').press('ArrowDown')
  await page.getByRole('option', { name: 'Distance Ladder' }).click()
  await challenge.getByRole('button', { name: 'Add station' }).click()
  await shots.fill('51')
  await addDraft.click()
  expect(await shots.evaluate(field => (field as HTMLInputElement).validity.valid)).toBe(false)
  await shots.fill('0')
  await addDraft.click()
  await page.getByRole('button', { name: 'Long Way Home' }).click()
  await page.getByText('1. Range 150 yd → 150 yd · 1 shot').waitFor()

  await tab(page, 'Support')
  const reply = page.getByRole('form', { name: 'Reply' }).getByLabel('Reply', { exact: true })
  const subject = page
    .getByRole('region', { name: 'Conversation' })
    .getByRole('heading', { level: 2 })
  const answered = new Set<string>()
  for (let count = 0; count < 3; count++) {
    answered.add(await subject.innerText())
    await reply.fill('Thank you, we are on it.')
    await page.getByRole('button', { name: 'Send and next' }).click()
    await expect.poll(() => subject.innerText()).not.toBe([...answered].at(-1))
    expect(await reply.evaluate(field => field === document.activeElement)).toBe(true)
  }
  expect(answered.size).toBe(3)

  await tab(page, 'Insights')
  await page.getByRole('link', { name: 'Logs' }).nth(1).click()
  await page.getByRole('table', { name: 'Log lines' }).getByRole('row').first().waitFor()
  expect(await page.getByLabel('Id', { exact: true }).inputValue()).not.toBe('')
})
