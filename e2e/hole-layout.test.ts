import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { dragTee, placeOf } from './drag-tee'
import { newHome, signIn, startLauncher } from './launcher'

const teskLinks = '00000000-0000-4000-8000-000100000001'

async function openLayout() {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const environment = { TESKGOLF_API_URL: server.address }
  const { page } = await startLauncher({ home: await newHome(), environment })
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await page.evaluate(course => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = `/app/play/courses/${course}/guide/layout`
  }, teskLinks)
  await page.locator('[data-element="tee-1-Blue"]').waitFor()
  return page
}

test('a tee is dragged, a pin is cut for another day, and holes change their numbers', async () => {
  const page = await openLayout()
  const changes = (count: number) =>
    page
      .getByText(count === 0 ? 'No changes yet' : `Your draft: ${count} change`, { exact: false })
      .waitFor()
  const undo = () => page.keyboard.press('Control+z')

  // A press beside its buttons gives the list the keys.
  const heading = page.getByText('Tee Boxes')
  const top = (await heading.boundingBox())!.y
  await heading.click()
  await page.keyboard.press('End')
  await expect.poll(async () => (await heading.boundingBox())!.y).toBeLessThan(top)
  await page.keyboard.press('Home')
  await expect.poll(async () => (await heading.boundingBox())!.y).toBe(top)

  // Beside another, which is neither taken nor in the way.
  const pin = await placeOf(page, 'pin-1-sunday')
  await page.getByTitle('Place a pin on the green').click()
  await page.mouse.click(pin.x + 3, pin.y)
  await changes(1)
  await undo()

  const from = await dragTee(page, 40)
  await changes(1)
  const moved = await placeOf(page, 'tee-1-Blue')
  expect(moved).toEqual({ x: from.x + 40, y: from.y })

  await page.getByLabel('Pin 1 day', { exact: true }).focus()
  await page.keyboard.press('ArrowDown')
  await page.getByRole('option', { name: 'Thursday' }).click()
  await changes(2)

  // The first hole goes to the end, with what stands on it.
  const grip = (await page.getByLabel('Drag hole 1 to a new number').boundingBox())!
  await page.mouse.move(grip.x + 8, grip.y + 8)
  await page.mouse.down()
  // Past both others, which are folded; nearer to the window's edge the list would scroll.
  await page.mouse.move(grip.x + 8, grip.y + 300, { steps: 5 })
  await page.mouse.up()
  await changes(3)
  const third = page.getByRole('region', { name: 'Hole 3' })
  await third.getByText('Tee Boxes').waitFor()

  // Each press takes back one thing, the latest first.
  await undo()
  await changes(2)
  await undo()
  await changes(1)
  await page.reload()
  await page.locator('[data-element="tee-1-Blue"]').waitFor()
  await changes(1)
  await undo()
  await changes(0)
})

test('from afar a drag on the mark of another hole pans the map, and a click opens that hole', async () => {
  const page = await openLayout()
  const openHole = () => page.locator('section[data-active]').getAttribute('aria-label')
  const xOf = async (key: string) => (await placeOf(page, key)).x
  const drag = async (from: number, to: number) => {
    const { x, y } = await placeOf(page, 'tee-2-Blue')
    await page.mouse.move(x + from, y)
    await page.mouse.down()
    for (const part of [0.25, 0.6, 1]) await page.mouse.move(x + from + (to - from) * part, y)
    await page.mouse.up()
  }
  // Marks keep their size once the map has come to rest.
  const length = async () => {
    const [tee, pin] = [await placeOf(page, 'tee-2-Blue'), await placeOf(page, 'pin-2-sunday')]
    const mark = page.locator('[data-element="tee-2-Blue"] circle').first()
    return Math.abs(tee.y - pin.y) / (await mark.boundingBox())!.width
  }
  const before = await length()
  const { x, y } = await placeOf(page, 'tee-1-Blue')
  await page.mouse.move(x, y)
  for (let turn = 0; turn < 10; turn++) await page.mouse.wheel(0, 100)
  await expect.poll(length).toBeLessThan(before / 3)

  const [first, second] = [await xOf('tee-1-Blue'), await xOf('tee-2-Blue')]
  await drag(0, 60)
  await expect.poll(() => xOf('tee-2-Blue')).toBe(second + 60)
  expect([await xOf('tee-1-Blue'), await openHole()]).toEqual([first + 60, 'Hole 1'])
  // A hand that moves a little, off the mark, clicks it all the same.
  await drag(-4, -9)
  await expect.poll(openHole).toBe('Hole 2')
  await page.getByRole('region', { name: 'Hole 2' }).getByText('Tee Boxes').waitFor()
  // From the list the map goes to the hole, too.
  await page
    .getByRole('region', { name: 'Hole 1' })
    .getByTitle(/^Show this hole/)
    .click()
  await expect.poll(length).toBeCloseTo(before)
  await page.getByText('No changes yet').waitFor()
})
