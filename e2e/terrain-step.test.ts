import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from './launcher'

const moorlandPark = '00000000-0000-4000-8000-000200000001'

test('a footprint is moved, its terrain built after a change of mind, and the course played', async () => {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const home = await newHome()
  const launcher = await startLauncher({ home, environment: server.environment })
  const { page } = launcher
  await signIn(page)
  await page.getByRole('button', { name: 'Pia Player' }).waitFor()
  await page.evaluate(id => {
    localStorage.setItem('studio-tour:off', '1')
    location.href = `/app/play/courses/${id}/guide/terrain`
  }, moorlandPark)

  // A drag is one step to undo, however many moves it had.
  const longitude = page.getByLabel('Longitude')
  const undo = page.getByRole('button', { name: 'Undo', exact: true })
  await expect.poll(() => longitude.inputValue()).toBe('9.05')
  const handle = page.locator('g', { has: page.getByText('Drag to move the canvas') }).last()
  const { x, y, width, height } = (await handle.boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 150, y, { steps: 20 })
  await page.mouse.up()
  expect(Number(await longitude.inputValue())).toBeGreaterThan(9.051)
  await page.getByRole('button', { name: '1 change · Submit' }).click()
  await page.getByText('The moved footprint has to have its terrain built').waitFor()
  await page.keyboard.press('Escape')
  await undo.click()
  await expect.poll(() => longitude.inputValue()).toBe('9.05')
  expect(await undo.isEnabled()).toBe(false)
  // The map went along with a typed centre, and comes back with the footprint.
  await longitude.fill('9.5')
  await page.keyboard.press('Enter')
  await undo.click()
  await expect.poll(async () => Math.round((await handle.boundingBox())!.x)).toBe(Math.round(x))
  // The map's pictures come from a server on this machine, which has no certificate.
  expect(launcher.log()).not.toContain('Mixed Content')

  // A small square is built sooner.
  await page.getByLabel('Surroundings in kilometres').fill('1,2')
  await page.keyboard.press('Enter')
  const build = page.getByRole('button', { name: 'Process Terrain' })
  const job = page.getByRole('dialog')
  await build.click()
  await job.getByText('Planning the tiles the world lacks').first().waitFor()
  await job.getByRole('button', { name: 'Cancel Job' }).click()
  await page.getByRole('complementary').getByText('Terrain cancelled').waitFor()
  // The choice of surroundings became a version of its own.
  await page.getByText('No changes yet').waitFor()

  await build.click()
  await job.getByText('Planning the tiles the world lacks').first().waitFor()
  // The host builds on, and the page finds it again.
  await page.reload()
  await job.getByText('Job Complete').waitFor()
  await job.getByRole('button', { name: 'Done' }).click()
  await page.getByRole('button', { name: 'Reprocess Terrain' }).waitFor()
  await page.getByText(/^\d+\.\d–\d+\.\d m/).waitFor()

  const main = page.getByRole('main')
  await page.getByRole('link', { name: 'Play', exact: true }).click()
  await main.getByRole('button', { name: /^Install v/ }).click()
  await page.getByText(/^Game updated to/).waitFor()
  await main.getByRole('searchbox').fill('moorland')
  await main.getByRole('button', { name: /^Moorland Park/ }).click()
  await job.getByRole('button', { name: 'Play', exact: true }).click()
  await job.getByText('The game opens on this course').waitFor()
  const started = join(home, '.config/tesk-golf-launcher-local/TeskGolf/last-start.txt')
  await expect
    .poll(() => readFile(started, 'utf8').catch(() => ''))
    .toContain(`-tgdirectory=${moorlandPark}`)
  await launcher.close()
})
