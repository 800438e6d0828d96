import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const teskLinks = '00000000-0000-4000-8000-000100000001'

/** The scorecard step of a course, as its players work on it. */
function scorecard(page: Page) {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  const par = (hole: number) => page.getByLabel(`Par, hole ${hole}`, { exact: true })
  return {
    press,
    par,
    async open() {
      await page.evaluate(id => {
        localStorage.setItem('studio-tour:off', '1')
        location.href = `/app/play/courses/${id}/guide/scorecard`
      }, teskLinks)
      await par(1).waitFor()
    },
    async choose(player: string, entry: string) {
      await page.getByRole('button', { name: player }).click()
      await page.getByRole('menuitem', { name: entry }).click()
    },
    submitted: (version: number) =>
      page.getByText(`Submitted: version ${version} of the course.`).waitFor(),
  }
}

test('two players change one hole, and a version is found and reverted', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  const { open, press, par, choose, submitted } = scorecard(page)
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await open()
  await par(1).fill('5')
  await par(2).fill('8')
  await page.getByRole('button', { name: '2 changes · Submit' }).waitFor()

  await choose('Pia Player', 'Add account')
  await signIn(page, 'player2@tesk.test')
  await page.getByRole('button', { name: 'Second Player' }).waitFor()
  await open()
  await par(1).fill('3')
  await press('1 change · Submit')
  await page.getByLabel('What did you change?').fill('The first is a par 3 now')
  await press('Submit 1 change')
  await submitted(2)
  await press('Close')

  await choose('Second Player', 'Pia Player')
  await open()
  await press('2 changes · Submit')
  await press('Submit 2 changes')
  await page.getByText('Hole 1 par · now 3').waitFor()
  await press('Use mine')
  await press('Submit 2 changes')
  await page.getByText('Hole 2 par: A par is 3 to 6').waitFor()
  await press('Take off 1 refused change')
  await press('Submit 1 change')
  await submitted(3)
  await press('Close')
  await expect.poll(() => par(1).inputValue()).toBe('5')

  await press('History')
  const history = page.getByRole('dialog', { name: 'Course history' })
  await history.getByText('“The first is a par 3 now”').waitFor()
  await history.getByRole('button', { name: /^Version 2/ }).click()
  await press('Revert this version')
  await press('Revert version 2')
  await history.getByText(/^Left as it is: Hole 1 · Par: 4 → 3\. Version 3 by Pia Player/).waitFor()
  await history.getByRole('button', { name: /^Version 3/ }).click()
  await press('Revert: Par: 3 → 5')
  await press('Revert')
  await history.getByText('1 change reverted, as a new version.').waitFor()
  await history.getByText('Version 4 · Pia Player · a revert').waitFor()
  await press('Close')
  await expect.poll(() => par(1).inputValue()).toBe('3')
})
