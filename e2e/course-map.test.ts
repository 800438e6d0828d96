import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const greatHeath = '00000000-0000-4000-8000-000600000001'

const draftOf = (page: Page) => page.getByText(/^(Your draft: |No changes yet)/)

async function openStep(page: Page, step: string, shown = 'Visibility') {
  await page.evaluate(address => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = address
  }, `/app/play/courses/${greatHeath}/guide/${step}`)
  await page.getByText(shown).waitFor()
}

async function openGolfStep(): Promise<Page> {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)
  await page.getByRole('link', { name: 'Play' }).waitFor()
  await openStep(page, 'golf')
  return page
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
  // The fringe goes along.
  await expect.poll(() => draftOf(page).innerText()).toContain('2 changes')

  await page.reload()
  await page.getByText('Visibility').waitFor()
  const undo = page.getByRole('button', { name: /^Undo/ })
  expect(await undo.getAttribute('title')).toContain('moving or reshaping shapes')
  await undo.click()
  await expect.poll(() => draftOf(page).innerText()).toBe('No changes yet')

  // A copy gets another id as it joins the course; what is done to it until then counts too.
  await page.getByLabel('Find a shape').fill('green 5')
  await page.getByRole('button', { name: /^Green 5/ }).click()
  await page.keyboard.press('Control+d')
  await page.keyboard.press('ArrowRight')
  await expect.poll(() => undo.getAttribute('title')).toContain('moving or reshaping a shape')
  expect(await draftOf(page).innerText()).toContain('1 change')
  expect(failures).toEqual([])
})

test('copies stay selected as they join the course, unless another shape was chosen meanwhile', async () => {
  const page = await openGolfStep()
  await page.getByLabel('Find a shape').fill('green 5')
  await page.getByRole('button', { name: /^Green 5/ }).click()
  const name = page.getByLabel("The shape's name")
  await expect.poll(() => name.inputValue()).toBe('Green 5')
  const box = (await page.getByRole('application', { name: 'Course map' }).boundingBox())!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]

  await page.keyboard.press('p')
  for (const [east, south] of [
    [80, 130],
    [160, 130],
    [160, 220],
  ] as const) {
    await page.mouse.click(x + east, y + south)
  }
  await page.keyboard.press('Enter')
  await page.keyboard.press('v')
  await page.mouse.click(x, y)
  await expect.poll(() => draftOf(page).innerText()).toContain('1 change')
  await page.getByRole('button', { name: '20 greens' }).waitFor()
  expect(await name.inputValue()).toBe('Green 5')

  await page.keyboard.down('Control')
  await page.mouse.click(x + 140, y + 150)
  await page.keyboard.up('Control')
  await page.getByText('2 shapes selected').waitFor()
  await page.keyboard.press('Control+d')
  await page.getByRole('button', { name: '22 greens' }).waitFor()
  await page.getByText('2 shapes selected').waitFor()

  // The map may move meanwhile.
  await page.keyboard.press('Control+d')
  await page.mouse.down({ button: 'right' })
  await page.getByRole('button', { name: '24 greens' }).waitFor()
  await page.mouse.up({ button: 'right' })
  await page.getByText('2 shapes selected').waitFor()

  // So do shapes that become something else.
  await page.getByLabel('Type', { exact: true }).focus()
  await page.keyboard.press('ArrowDown')
  await page.getByRole('option', { name: 'Deep rough' }).click()
  await page.getByRole('button', { name: '22 greens' }).waitFor()
  await expect.poll(() => draftOf(page).innerText()).toContain('5 changes')
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect.poll(() => draftOf(page).innerText()).toContain('3 changes')
})

test('the next step shows the same place, and asks before a half-drawn shape is lost', async () => {
  const page = await openGolfStep()

  const box = (await page.getByRole('application', { name: 'Course map' }).boundingBox())!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const zoom = async () =>
    Number.parseInt(
      await page
        .getByText(/^\d+%$/)
        .first()
        .innerText(),
      10,
    )
  // Without the surroundings, which are several times as wide, as "Reset" shows it.
  const opened = await zoom()
  expect(opened).toBe(100)
  await page.mouse.move(x, y)
  for (let notch = 0; notch < 10; notch++) await page.mouse.wheel(0, -300)
  await expect.poll(zoom).toBeGreaterThan(2.5 * opened)
  const left = await zoom()

  await page.keyboard.press('p')
  await page.mouse.click(x, y)
  const trees = page
    .getByRole('navigation', { name: 'Steps' })
    .getByRole('button', { name: 'Trees & rocks' })
  await trees.click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Close Shape' }).waitFor()
  await trees.click()
  await page.getByRole('button', { name: 'Continue without Saving' }).click()
  await page.getByRole('list', { name: 'Species planted' }).waitFor()
  expect(await zoom()).toBe(left)
})

test('trees are placed, moved and copied, an area is filled, and each is one step to undo', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  const failures: string[] = []
  page.on('pageerror', error => failures.push(error.message))
  await signIn(page)
  await page.getByRole('link', { name: 'Play' }).waitFor()
  await openStep(page, 'trees')
  await page.getByRole('list', { name: 'Species planted' }).waitFor()

  const map = await page.getByRole('application', { name: 'Course map' }).boundingBox()
  const [x, y] = [map!.x + map!.width / 2, map!.y + map!.height / 2]
  await page.mouse.move(x, y)
  for (let notch = 0; notch < 40; notch++) await page.mouse.wheel(0, -300)
  const changes = (count: string) => expect.poll(() => draftOf(page).innerText()).toContain(count)

  await page.keyboard.press('p')
  await page.mouse.click(x, y)
  await changes('1 change,')
  await page.keyboard.press('v')
  await page.mouse.click(x, y)
  await page.getByText('Source: Placed in Greenloft').waitFor()
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 60, y + 30, { steps: 4 })
  await page.mouse.up()
  const undo = page.getByRole('button', { name: /^Undo/ })
  await expect.poll(() => undo.getAttribute('title')).toContain('moving a tree')
  await page.keyboard.press('Control+d')
  await changes('2 changes,')

  await page.keyboard.press('p')
  await page.getByText('Tap the map where each new tree stands.').waitFor()
  await page.getByLabel('What you draw').focus()
  await page.keyboard.press('ArrowDown')
  await page.getByRole('option', { name: 'Tree area' }).click()
  for (const [east, south] of [
    [-90, 60],
    [90, 60],
    [90, 190],
  ] as const) {
    await page.mouse.click(x + east, y + south)
    // Two quick presses would end the outline.
    await page.waitForTimeout(400)
  }
  await page.getByRole('button', { name: 'Close Shape' }).click()
  await page.getByText(/\d+ trees planted\./).waitFor()

  await page.reload()
  await page.getByRole('list', { name: 'Species planted' }).waitFor()
  for (let step = 0; step < 4; step++) await undo.click()
  await expect.poll(() => draftOf(page).innerText()).toBe('No changes yet')
  expect(failures).toEqual([])
})

const unlock = (page: Page, layer: string) =>
  page.getByRole('button', { name: `Locked: ${layer}`, exact: true }).click()

async function dragMap(page: Page, x: number, y: number) {
  const map = page.getByRole('application', { name: 'Course map' })
  const box = (await map.boundingBox())!
  const [left, top] = [box.x + box.width / 2, box.y + box.height / 2]
  await page.mouse.move(left, top)
  await page.mouse.down()
  await page.mouse.move(left + x, top + y, { steps: 4 })
  await page.mouse.up()
}

test('a picture that is lined up stays so when the terrain is rebuilt meanwhile', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  let build = 1
  await page.route(/\/api\/directory\/[^/]+\/editor(\?|$)/, async route => {
    const response = await route.fetch()
    const record = await response.json()
    record.canvas.buildId += `-${build}`
    await route.fulfill({ response, json: record })
  })
  await signIn(page)
  await page.getByRole('link', { name: 'Play' }).waitFor()
  await openStep(page, 'align', 'Shaded ground (lidar)')

  const map = page.getByRole('application', { name: 'Course map' })
  await unlock(page, 'Google')
  await dragMap(page, 20, 0)
  await expect.poll(() => draftOf(page).innerText()).toContain('1 change,')
  const undo = page.getByRole('button', { name: /^Undo/ })
  expect(await undo.isEnabled()).toBe(true)
  await page.getByTitle('Your changes to this course, and Submit').click()
  await page.getByRole('button', { name: /^Take back: / }).click()
  await page.keyboard.press('Escape')
  await expect.poll(() => undo.isEnabled()).toBe(false)
  await dragMap(page, 20, 0)
  await expect.poll(() => draftOf(page).innerText()).toContain('1 change,')

  await unlock(page, 'Bing')
  const mapBefore = await map.elementHandle()
  build++
  // The course is read again after a revert.
  await page.getByRole('button', { name: 'History' }).click()
  await page.getByRole('button', { name: /^Version 46/ }).click()
  await page.getByRole('button', { name: 'Revert this version' }).click()
  await page.getByRole('button', { name: 'Revert version 46' }).click()
  await page.getByText('reverted, as a new version.').waitFor()
  await page.keyboard.press('Escape')
  await mapBefore!.waitForElementState('hidden')
  await dragMap(page, 0, 20)
  await expect.poll(() => draftOf(page).innerText()).toContain('3 changes,')
})

test('moves of layers are undone one by one, and a picture keeps the size that it got since', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)
  await page.getByRole('link', { name: 'Play' }).waitFor()
  await openStep(page, 'align', 'Shaded ground (lidar)')
  const layers = page.getByRole('region', { name: 'Layers' })
  const moved = () => layers.getByText(/^(Not moved|[\d.]+ m [EWNS].*)$/).allInnerTexts()
  const undo = page.getByRole('button', { name: /^Undo/ })
  const before = [await moved()]
  for (const layer of ['OpenStreetMap', 'Canopy trees', 'Google']) {
    await unlock(page, layer)
    await dragMap(page, 20, 10)
    await expect.poll(moved).not.toEqual(before[0])
    before.unshift(await moved())
  }

  /** The longitude and width that were saved last. */
  const picture = () =>
    server.requests
      .map(({ body }) => /.*"center":\[([\d.]+).*"widthM":(\d+)/.exec(JSON.stringify(body) ?? ''))
      .findLast(saved => saved !== null)
      ?.slice(1)
      .map(value => Number(value).toFixed(6))
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 200, height: 100 } })
  const file = { name: 'old aerial.png', mimeType: 'image/png', buffer }
  await page.getByLabel('A picture to add').setInputFiles(file)
  await page.getByRole('button', { name: 'Unlocked: old aerial' }).waitFor()
  await expect.poll(picture).toBeDefined()
  const [longitude, width] = picture()!
  await dragMap(page, 20, 10)
  await expect.poll(() => picture()![0]).not.toBe(longitude)
  await page.getByRole('slider', { name: 'Size' }).press('ArrowLeft')
  await expect.poll(() => picture()![1]).not.toBe(width)
  const resized = picture()![1]

  await undo.click()
  await expect.poll(picture).toEqual([longitude, resized])
  for (const places of before.slice(1)) {
    await undo.click()
    await expect.poll(moved).toEqual(places)
  }
  expect(await undo.isEnabled()).toBe(false)
  // The picture itself stays.
  expect(await draftOf(page).innerText()).toContain('1 change,')
})
