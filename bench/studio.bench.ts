import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from '../e2e/launcher'
import { buildTerrain } from './built-terrain'
import { startDisplay } from './display'
import type { Figure } from './figure'

const runs = 5

const greatHeath = 'Great Heath Golf Club'
/** Its shapes need heights from terrain tiles, which its terrain has hundreds of. */
const built = { name: 'Oakminster Park', id: '00000000-0000-4000-8000-003000000001' }

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

/** How soon the studio can be worked in, on the largest course there is and on built terrain. */
export async function run(): Promise<Figure[]> {
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' })
  const display = await startDisplay()
  const server = await startStandIn({ port: 0 })
  await server.prepare()
  await buildTerrain(server.address, built.id)
  const { page, close } = await startLauncher({
    home: await newHome(),
    command: [process.execPath, `${root}/dist/host.js`],
    environment: server.environment,
  })
  try {
    await signIn(page)
    await page.getByRole('button', { name: 'Pia Player' }).waitFor()
    await page.evaluate(() => localStorage.setItem('studio-tour:off', '1'))
    const open = (course: string) => () => edit(page, course, useMap)
    const openFirst = (course: string) => async () => {
      await page.evaluate(() => caches.delete('course-maps'))
      const took = await edit(page, course, useMap)
      // A page keeps a map once it is at rest.
      await page.waitForTimeout(6000)
      return took
    }
    return [
      await median('"Edit" to a usable form', 700, () => edit(page, greatHeath, useForm)),
      await median('"Edit" to a usable map, the first time ever', 1500, openFirst(greatHeath)),
      await median('"Edit" to a usable map', 800, open(greatHeath)),
      await median('submit to the course read again', 1000, () => submit(page)),
      await median('the first time ever on built terrain', 1500, openFirst(built.name)),
      await median('again on built terrain', 800, open(built.name)),
    ]
  } finally {
    await close()
    await server.close()
    display?.kill()
  }
}

async function median(what: string, aim: number, time: () => Promise<number>): Promise<Figure> {
  const times: number[] = []
  for (let run = 0; run < runs; run++) times.push(await time())
  console.log(`${what}: ${times.join(', ')} ms`)
  return { what, value: times.sort((a, b) => a - b)[runs >> 1]!, aim, unit: 'ms' }
}

/** From the press on a course's "Edit", in a window that has just been loaded. */
async function edit(
  page: Page,
  course: string,
  use: (page: Page) => Promise<void>,
): Promise<number> {
  await page.goto('https://launcher.localhost/app/play')
  const main = page.getByRole('main')
  await main.getByRole('searchbox').fill(course)
  await main.getByRole('button', { name: new RegExp(`^${course}`) }).click()
  const link = page.getByRole('link', { name: 'Edit', exact: true })
  await link.waitFor()
  await page.waitForLoadState('networkidle')
  const began = Date.now()
  await link.click()
  await use(page)
  return Date.now() - began
}

/** Done once the page has answered. */
const useForm = (page: Page) => page.getByLabel('Club name').press('End')

async function useMap(page: Page) {
  const steps = page.getByRole('navigation', { name: 'Steps' })
  await steps.getByRole('button', { name: /^\d+ ?Golf/ }).click()
  await page.getByLabel('Course map').waitFor()
  await selectShape(page)
}

async function selectShape(page: Page) {
  // As the tour does it.
  await page.evaluate(() => dispatchEvent(new Event('studio-tour:select-shape')))
  await page.getByRole('button', { name: 'Delete', exact: true }).waitFor()
}

/** From the press on "Submit" until its dialog says that the change is in. */
async function submit(page: Page): Promise<number> {
  await selectShape(page)
  await page.keyboard.press('ArrowRight')
  await page.getByRole('button', { name: /^\d+ changes? · Submit$/ }).click()
  const draft = page.getByRole('dialog', { name: 'Your draft' })
  const began = Date.now()
  await draft.getByRole('button', { name: /^Submit \d/ }).click()
  await draft.getByText(/^Submitted/).waitFor()
  const took = Date.now() - began
  await page.keyboard.press('Escape')
  await draft.waitFor({ state: 'hidden' })
  return took
}
