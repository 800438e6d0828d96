import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { startStandIn } from '../dev/stand-in/start'
import { findBrowser } from '../host/shell/chromium/find-browser'
import type { Figure } from './figure'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

const visits = 8

/** Each page by its tab, and what it shows once it is there. */
const pages = {
  Tournaments: 'main:has([aria-label="New event"]) tbody tr[class]',
  Challenges: 'main:has([aria-label="Challenge"]) tbody tr[class]',
  'Release notes & announcements': '[aria-label="Release notes"] li',
  Support: '[aria-label=Messages] li',
  Insights: '[aria-label="Daily active installs"]',
  'Deep rough labels': '[aria-label="Label courses"] li',
}

/** How soon the admin console answers on a busy day, in a real browser with the built pages. */
export async function run(): Promise<Figure[]> {
  const server = await startStandIn({ port: 0 })
  const outDir = await mkdtemp(join(tmpdir(), 'tesk-admin-'))
  Object.assign(process.env, server.environment, { NODE_ENV: 'production' })
  // Benchmarks are bundled, and the builder must not be.
  const packageName = 'vite'
  const { build, preview }: typeof import('vite') = await import(/* @vite-ignore */ packageName)
  const options = {
    configFile: resolve(root, 'vite.config.ts'),
    mode: 'web',
    logLevel: 'error',
    build: { outDir, emptyOutDir: true },
  } as const
  await build(options)
  const site = await preview({ ...options, preview: { port: 0 } })
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox'],
  })
  try {
    const page = await browser.newPage({ viewport: { width: 1024, height: 700 } })
    const address = site.resolvedUrls!.local[0]!
    await page.goto(`${address}login`)
    await page.getByLabel('Email').fill('admin@tesk.test')
    await page.getByLabel('Password', { exact: true }).fill('teskgolf')
    await page.getByRole('button', { name: 'Sign in' }).click()
    await page.waitForURL('**/app/play')
    await page.goto(`${address}app/admin/logs`)

    const times = new Map<string, number[]>(Object.keys(pages).map(tab => [tab, []]))
    for (let visit = 0; visit < visits; visit++) {
      for (const [tab, shown] of Object.entries(pages)) {
        const link = `[aria-label="Admin pages"] a:has-text("${tab}")`
        times.get(tab)!.push(await timeUntil(page, link, shown))
      }
    }
    let slowest = 0
    for (const [tab, [first, ...later]] of times) {
      console.log(`${tab}: ${first} ms, then ${Math.min(...later)} to ${Math.max(...later)} ms`)
      slowest = Math.max(slowest, ...later)
    }
    await page.goto(`${address}app/admin/support`)
    await page.locator('[aria-label=Messages]').waitFor()
    const next = '[aria-label=Conversations] li:nth-child(4) button'
    console.log(`another conversation: ${await timeUntil(page, next, `${next}[aria-current]`)} ms`)

    await page.goto(`${address}app/admin/logs?hours=168`)
    await page.getByLabel('Message').fill('e')
    const rows = '[aria-label="Log lines"] tr'
    const lines = await timeUntil(page, 'form button[type=submit]', rows)
    const count = await page.locator(rows).count()
    console.log(`${count} log lines: ${lines} ms, ${await sinceAnswer(page)} ms of it to draw them`)
    console.log(`a letter typed above them: ${await timeOfLetter(page)} ms`)
    return [{ what: 'admin tab opens again, the slowest', value: slowest, aim: 100, unit: 'ms' }]
  } finally {
    await browser.close()
    await site.close()
    await server.close()
    await rm(outDir, { recursive: true, force: true })
  }
}

/** From a click to the frame that shows what it leads to. */
async function timeUntil(page: Page, click: string, shown: string): Promise<number> {
  const target = await page.locator(click).first().elementHandle()
  return page.evaluate(
    ([target, shown]) =>
      new Promise<number>(done => {
        const began = performance.now()
        const isThere = () => document.querySelector(shown) !== null
        const look = () =>
          requestAnimationFrame(() => {
            if (!isThere()) return look()
            // The next frame comes once this one was laid out and drawn.
            requestAnimationFrame(() => {
              performance.mark('shown')
              done(Math.round(performance.now() - began))
            })
          })
        ;(target as HTMLElement).click()
        look()
      }),
    [target, shown] as const,
  )
}

/** From the server's last answer to the frame that showed it. */
const sinceAnswer = (page: Page) =>
  page.evaluate(() => {
    const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const shown = performance.getEntriesByName('shown').at(-1)!.startTime
    return Math.round(shown - answers.findLast(({ name }) => name.includes('/logs?'))!.responseEnd)
  })

async function timeOfLetter(page: Page): Promise<string> {
  const field = await page.getByLabel('Message').elementHandle()
  return page.evaluate(field => {
    const input = field as HTMLInputElement
    const began = performance.now()
    input.focus()
    document.execCommand('insertText', false, 'x')
    // Forces the layout that the letter needs.
    input.getBoundingClientRect()
    return (performance.now() - began).toFixed(1)
  }, field)
}
