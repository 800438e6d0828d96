import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from '../e2e/launcher'
import { findBrowser } from '../host/shell/chromium/find-browser'
import { startDisplay } from './display'
import type { Figure } from './figure'

const runs = 5

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

/** From the start of the process to the signed-in frame on screen, and what that loads. */
export async function run(): Promise<Figure[]> {
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' })
  const display = await startDisplay()
  const server = await startStandIn({ port: 0 })
  const home = await newHome()
  const start = () =>
    startLauncher({
      home,
      command: [process.execPath, `${root}/dist/host.js`],
      environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
    })
  try {
    const first = await start()
    await signIn(first.page)
    await first.page.getByRole('button', { name: 'Pia Player' }).waitFor()
    await first.close()

    const times: number[] = []
    const floors: number[] = []
    let loaded: Awaited<ReturnType<typeof loadedBefore>> = []
    for (let round = 0; round < runs; round++) {
      floors.push(await bareWindow())
      const began = Date.now()
      const { page, close } = await start()
      await page.getByRole('button', { name: 'Pia Player' }).waitFor()
      const painted = await lastPaint(page)
      loaded = await loadedBefore(page, painted)
      times.push(painted - began)
      await close()
    }
    const bytes = loaded.reduce((sum, file) => sum + file.bytes, 0)
    console.log(`first screen: ${kilobytes(bytes)} in ${loaded.length} files`)
    for (const { name, bytes } of loaded) console.log(`  ${kilobytes(bytes).padStart(7)} ${name}`)
    console.log(`signed-in frame painted: ${median(times)} ms after the start (median of ${runs})`)
    console.log(`floor, a bare browser window with one word: ${median(floors)} ms`)
    const ratio = median(times) / median(floors)
    return [{ what: 'start to signed-in frame', value: ratio, aim: 1.5, unit: 'times the floor' }]
  } finally {
    await server.close()
    display?.kill()
  }
}

/** When the page last painted something larger than before, on the clock of `Date.now`. */
const lastPaint = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>(resolve => {
        new PerformanceObserver(list => {
          resolve(performance.timeOrigin + (list.getEntries().at(-1)?.startTime ?? 0))
        }).observe({ type: 'largest-contentful-paint', buffered: true })
      }),
  )

const loadedBefore = (page: Page, time: number) =>
  page.evaluate(
    time =>
      [...performance.getEntriesByType('navigation'), ...performance.getEntriesByType('resource')]
        .map(entry => entry as PerformanceResourceTiming)
        .filter(({ name }) => name.startsWith(location.origin))
        .filter(({ responseEnd }) => performance.timeOrigin + responseEnd <= time)
        .map(({ name, decodedBodySize }) => ({
          name: new URL(name).pathname,
          bytes: decodedBodySize,
        })),
    time,
  )

async function bareWindow(): Promise<number> {
  const began = Date.now()
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    headless: false,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  const page = await browser.newPage()
  await page.goto('data:text/html,<h1>Golf')
  const painted = await lastPaint(page)
  await browser.close()
  return painted - began
}

const kilobytes = (bytes: number) => `${Math.round(bytes / 1000)} kB`
const median = (values: number[]) =>
  Math.round(values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0)
