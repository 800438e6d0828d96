import type { Page } from 'playwright-core'

/** Types along a row of a card, from the hole that has the focus. */
export async function typeRow(page: Page, numbers: readonly number[]) {
  for (const number of numbers) {
    await page.keyboard.type(String(number))
    await page.keyboard.press('Tab')
  }
}

/** The steps in which a course is added, as a player goes through them from the keyboard. */
export function newCourseSteps(page: Page) {
  const next = page.getByRole('button', { name: 'Next', exact: true })
  const pick = async (field: string, text: string) => {
    await page.getByLabel(field).fill(text)
    await page.getByRole('option', { name: text }).waitFor()
    await page.keyboard.press('Enter')
  }
  return {
    next,
    add: page.getByRole('button', { name: 'Add this course' }),
    async describe(name: string) {
      await page.getByLabel('Course name').fill(name)
      await pick('Country', 'Teskland')
      await pick('State / Province', 'Heathland')
      await pick('Town / city', 'Heathbridge')
      await page.getByText('None by that name.').waitFor()
      await page.getByText('Other courses in Heathbridge').waitFor()
      await page.getByRole('button', { name: 'None of these: add my course' }).click()
      await page.getByRole('heading', { name: 'The course', exact: true }).waitFor()
      await next.click()
      await page.getByRole('heading', { name: 'Terrain', level: 1 }).first().waitFor()
    },
    async place() {
      await page.getByLabel('Find a place').fill('mill lane, heathbridge')
      await page.keyboard.press('Enter')
      await page.getByRole('button', { name: 'Mill Lane, Heathbridge' }).click()
    },
    async card(pars: readonly number[]) {
      await page.getByLabel('Par, hole 1', { exact: true }).focus()
      await typeRow(page, pars)
      await next.click()
    },
    async tee(name: string, yards: readonly number[]) {
      await page.getByRole('button', { name: 'Add a tee' }).click()
      await page.getByLabel('Tee', { exact: true }).fill(name)
      await page.getByLabel('Yards, hole 1', { exact: true }).focus()
      await typeRow(page, yards)
    },
  }
}
