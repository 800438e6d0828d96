import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'
import { newCourseSteps } from './new-course'

const pars = [4, 5, 3, 4, 4, 3, 5, 4, 4]
const yards = [401, 520, 165, 380, 410, 170, 530, 390, 420]

/** Opens the guide of a course in the real program, without tours. */
async function openGuide(path: string) {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  // A busy machine may not show in time that a map is still being made.
  server.holdMaps(true)
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await page.evaluate(path => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = `/app/play/courses/${path}`
  }, path)
  // Until then, a click would still meet the page before.
  await page.waitForURL(url => url.pathname.includes('/guide'))
  return { page, server }
}

test('a course is added from the keyboard', async () => {
  const { page, server } = await openGuide('new/guide')
  await page.getByRole('link', { name: 'Play', exact: true }).click()
  await page.getByRole('link', { name: 'Add a course' }).click()
  const { next, describe, place, card, tee, add } = newCourseSteps(page)
  await describe('Tern Bay')
  expect(await next.isEnabled()).toBe(false)
  await place()
  expect(await page.getByLabel('Width in metres').inputValue()).toBe('1500')
  await next.click()
  await card(pars)
  await expect.poll(() => add.getAttribute('title')).toContain('Add a tee and give it a name.')
  await tee('Blue', yards)
  // One press beside the page would lose all of it.
  for (const leave of [
    () => page.getByRole('link', { name: 'My Assets' }).click(),
    () => page.getByRole('button', { name: 'Exit', exact: true }).click(),
    // Before the first of the five steps.
    () => page.evaluate(() => history.go(-5)),
  ]) {
    await leave()
    await page.getByText('Tern Bay is not added yet').waitFor()
    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  }
  server.delayWrites(/directory\/courses$/, 1500)
  await add.click()
  await page.getByText('Adding…').waitFor()
  // What is typed by now would not become part of the course.
  await page.getByLabel('Yards, hole 1', { exact: true }).focus()
  expect(await page.locator('input:focus').count()).toBe(0)

  // The course opens where work is left.
  await page.waitForURL(/guide\/terrain$/)
  const rail = page.getByRole('navigation', { name: 'Steps' })
  expect(await rail.innerText()).toContain('9 holes carded')
})

test('what is typed and drawn outlasts a reload, and goes into the course', async () => {
  const teskLinks = '00000000-0000-4000-8000-000100000001'
  const { page } = await openGuide(`${teskLinks}/guide/scorecard`)
  const par = page.getByLabel('Par, hole 1', { exact: true })
  await par.fill('5')
  const step = (name: string) =>
    page.getByRole('navigation', { name: 'Steps' }).getByRole('button', { name }).click()

  await step('Golf 3 greens')
  await page.getByLabel('Course map').waitFor()
  // As the tour does it.
  await page.evaluate(() => dispatchEvent(new Event('studio-tour:select-shape')))
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByRole('button', { name: /Golf:? 2 greens/ }).waitFor()
  await page.getByText('Your draft: 2 changes, kept until you submit them').waitFor()
  await page.evaluate(() => dispatchEvent(new Event('studio-tour:select-shape')))
  // No Enter: the page goes while it is being typed.
  await page.getByLabel("The shape's name").fill('Home green')
  await page.reload()
  await page.getByRole('button', { name: /Golf:? 2 greens/ }).waitFor()
  await step('Scorecard')
  expect(await par.inputValue()).toBe('5')

  await page.getByRole('button', { name: '3 changes · Submit' }).click()
  await page.getByText('Home green').first().waitFor()
  await page.getByRole('button', { name: 'Submit 3 changes' }).click()
  await page.getByText('Submitted: version').waitFor()
  await page.reload()
  await page.getByText('No changes yet').waitFor()
  await page.getByRole('button', { name: /Golf:? 2 greens/ }).waitFor()
  expect(await par.inputValue()).toBe('5')
})

test('the history that is opened while the course gets ready stays open', async () => {
  const harbourView = '00000000-0000-4000-8000-000300000001'
  const { page, server } = await openGuide(`${harbourView}/guide/terrain`)
  await page.getByText("Getting the course's map ready", { exact: true }).waitFor()
  await page.getByRole('button', { name: 'History', exact: true }).click()
  const history = page.getByRole('dialog', { name: 'History' })
  await history.waitFor()
  server.holdMaps(false)
  await page.getByLabel('Width in metres').waitFor()
  expect(await history.isVisible()).toBe(true)
})

test('a small window with enlarged text keeps dialogs and tours within reach', async () => {
  const { page } = await openGuide('00000000-0000-4000-8000-000600000001/guide/club')
  const window = { width: 683, height: 427 }
  await page.setViewportSize(window)
  const keepsInWindow = async (role: 'dialog' | 'alertdialog') => {
    const box = await page.getByRole(role).boundingBox()
    expect(box!.x).toBeGreaterThanOrEqual(0)
    expect(box!.y).toBeGreaterThanOrEqual(0)
    expect(box!.x + box!.width).toBeLessThanOrEqual(window.width)
    expect(box!.y + box!.height).toBeLessThanOrEqual(window.height)
  }
  const takeTour = async (stops: number, until = stops) => {
    await page.getByRole('button', { name: 'Tour', exact: true }).click()
    for (let stop = 1; stop <= until; stop++) {
      const words = page.getByRole('alertdialog').filter({ hasText: `${stop} of ${stops}` })
      // The tour is gone through without a mouse.
      await words
        .locator('button:focus')
        .getByText(stop < stops ? 'Next' : 'Finish')
        .waitFor()
      await keepsInWindow('alertdialog')
      if (stop < until || until === stops) await page.keyboard.press('Enter')
    }
  }
  await page.getByLabel('Club name').first().waitFor()
  await takeTour(9)

  await page.getByRole('button', { name: /^6 Golf/ }).click()
  await page.getByLabel('Course map').waitFor()
  await takeTour(11, 10)
  const heading = await page.getByRole('heading', { name: 'Golf', level: 1 }).boundingBox()
  // Shown in its panel, not scrolled out of it.
  const ground = await page.locator('[data-tour="course-ground"]').boundingBox()
  expect(ground!.y).toBeGreaterThan(heading!.y)
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Show Steps' }).focus()
  for (const turned of ['Hide Steps', 'Show Steps']) {
    await page.keyboard.press('Enter')
    await page.locator(`button:focus[aria-label="${turned}"]`).waitFor()
  }

  await page.getByRole('button', { name: 'Exit', exact: true }).click()
  await page.getByRole('button', { name: /^Great Heath Golf Club — Great Heath/ }).click()
  // Its scorecard is wider than the window.
  await page.getByRole('dialog').getByRole('table').waitFor()
  await keepsInWindow('dialog')
})

test('a double click does what one click does, and whoever goes on clicking goes on', async () => {
  const { page } = await openGuide('00000000-0000-4000-8000-000100000001/guide/golf')
  const rail = page.getByRole('navigation', { name: 'Steps' })
  const doubleClick = (name: string) =>
    page.getByRole('button', { name, exact: true }).first().dblclick({ delay: 60 })

  await page.getByTitle('Select Green 1 and bring it into view').click()
  await doubleClick('Duplicate')

  await doubleClick('Next')
  await page.getByRole('heading', { name: 'Land cover', level: 1 }).waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Golf', level: 1 }).waitFor({ timeout: 10_000 })

  // The third click in a row counts again.
  const next = page.getByRole('button', { name: 'Next', exact: true })
  await next.click({ clickCount: 3, delay: 150 })
  await page.getByRole('heading', { name: 'Trees & rocks', level: 1 }).waitFor()

  await rail.getByRole('button', { name: 'Tees & yardages' }).click()
  const tees = page.getByRole('button', { name: 'Remove', exact: true })
  await tees.first().waitFor()
  const before = await tees.count()
  await doubleClick('Remove')
  expect(await tees.count()).toBe(before - 1)
  await page.getByText('Your draft: 2 changes').waitFor({ timeout: 10_000 })
})

test('undo and redo stay where they are while the draft comes and goes', async () => {
  const { page } = await openGuide('00000000-0000-4000-8000-000100000001/guide/look')
  const dryness = page.getByRole('slider', { name: 'Greens dryness' })
  const before = await dryness.inputValue()
  await dryness.press('ArrowRight')
  await dryness.press('ArrowRight')
  const after = await dryness.inputValue()
  await page.getByRole('button', { name: 'Undo', exact: true }).dblclick({ delay: 60 })
  expect(await dryness.inputValue()).toBe(before)
  await page.getByRole('button', { name: 'Redo', exact: true }).dblclick({ delay: 60 })
  expect(await dryness.inputValue()).toBe(after)
})

test('the steps after the terrain open as soon as the course has become ready', async () => {
  const { page, server } = await openGuide('00000000-0000-4000-8000-000300000001/guide/terrain')
  await page.getByText("Getting the course's map ready", { exact: true }).waitFor()
  await page.getByRole('heading', { name: 'Terrain', level: 1 }).waitFor()
  server.holdMaps(false)
  const next = page.getByRole('button', { name: 'Next', exact: true })
  await expect.poll(() => next.isEnabled(), { timeout: 10_000 }).toBe(true)
})

test('a course that was given another name is looked for in the directory again', async () => {
  const { page } = await openGuide('new/guide/find?kind=practice')
  const { next, place } = newCourseSteps(page)
  const add = page.getByRole('button', { name: 'Add this practice facility' })
  const alike = page.getByRole('region', { name: 'The directory may already have this course' })
  await page.getByLabel('Facility name').fill('Great Heath')
  await page.getByRole('button', { name: 'None of these: add my practice facility' }).click()
  await next.click()
  await place()
  await add.click()
  await alike.getByText('Great Heath Practice Ground').waitFor()

  await page.getByRole('button', { name: /^2\s*Club/ }).click()
  await page.getByLabel('Course name').fill('Tesk Links')
  await next.click()
  await add.click()
  await alike.getByText('Tesk Links').first().waitFor()
})
