import { execFileSync } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { type StandIn, startStandIn } from '../dev/stand-in/start'
import { dragTee } from '../e2e/drag-tee'
import { signIn } from '../e2e/launcher'
import { startDisplay } from './display'
import type { Figure } from './figure'
import { type Holdings, startWatchedLauncher } from './watched-launcher'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

const greatHeath = '00000000-0000-4000-8000-000600000001'
const guide = `/app/play/courses/${greatHeath}/guide`

type Day = { server: StandIn; home: string }

let version: '1.3.0' | '1.4.0' = '1.4.0'

/** What a player and course maker does all day. Each leaves the course as it was. */
const work: Record<string, (page: Page, day: Day) => Promise<unknown>> = {
  async shapes(page) {
    await go(page, `${guide}/golf`)
    await page.getByLabel('Course map').waitFor()
    // As the tour does it.
    await page.evaluate(() => dispatchEvent(new Event('studio-tour:select-shape')))
    await page.getByRole('button', { name: 'Delete', exact: true }).waitFor()
    await page.keyboard.press('ArrowRight')
    // A green and its fringe.
    await changes(page, 2)
    await page.keyboard.press('Control+z')
    await changes(page, 0)
    await page.keyboard.press('Control+Shift+z')
    await changes(page, 2)
    await page.keyboard.press('Control+z')
    await changes(page, 0)
  },
  async trees(page) {
    await go(page, `${guide}/trees`)
    const find = page.getByRole('list', { name: 'Species planted' }).getByRole('button').first()
    await find.click()
    await page.getByLabel('Trees and rocks').waitFor()
    await find.click()
  },
  async layout(page) {
    await go(page, `${guide}/layout`)
    await page.locator('[data-element="tee-1-Blue"]').waitFor()
    await dragTee(page, 40)
    await changes(page, 1)
    await page.keyboard.press('Control+z')
    await changes(page, 0)
  },
  async look(page) {
    await go(page, `${guide}/look`)
    await page
      .getByRole('slider', { name: /dryness/i })
      .first()
      .press('ArrowRight')
    await changes(page, 6)
    await page.getByRole('button', { name: 'Undo', exact: true }).click()
    await changes(page, 0)
  },
  async terrain(page) {
    await go(page, `${guide}/terrain`)
    await page.getByLabel('Width in metres').fill('2100')
    await page.keyboard.press('Enter')
    await changes(page, 1)
    await page.getByRole('button', { name: 'Undo', exact: true }).click()
    await changes(page, 0)
  },
  async dialogs(page) {
    await go(page, `${guide}/scorecard`)
    await page.getByRole('button', { name: 'History' }).click()
    await page.getByRole('dialog', { name: 'Course history' }).getByRole('button').first().waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Release notes' }).click()
    await page.getByRole('dialog').waitFor()
    await page.keyboard.press('Escape')
  },
  async play(page) {
    await go(page, '/app/play')
    await page.getByRole('main').getByRole('searchbox').fill('great')
    await page
      .getByRole('main')
      .getByRole('button', { name: /^Great Heath Golf Club/ })
      .click()
    await page.getByRole('dialog').getByRole('button', { name: 'Play', exact: true }).waitFor()
    await page.keyboard.press('Escape')
  },
  async assets(page) {
    await go(page, '/app/assets')
    await pickModel(page)
    await page.getByRole('button', { name: 'Convert' }).click()
    await page.getByRole('button', { name: 'Upload to My Assets' }).waitFor()
    await page.getByLabel('Asset preview').waitFor()
    await page.getByRole('button', { name: 'Cancel' }).click()
  },
  async round(page) {
    await go(page, '/app/stats')
    await page.getByRole('row', { name: 'Great Heath' }).first().waitFor()
    await go(page, '/app/rounds/round-2')
    await page.getByText('Hole-by-Hole').waitFor()
    await page.getByTitle('Play swing clip').first().click()
    await page.getByRole('dialog').locator('video').first().waitFor()
    await page.keyboard.press('Escape')
  },
  async sync(page, { server }) {
    version = version === '1.3.0' ? '1.4.0' : '1.3.0'
    server.offerGame(version)
    const footer = page.getByRole('contentinfo')
    await footer.getByRole('button', { name: 'Check for updates' }).click()
    await footer.getByRole('button', { name: new RegExp(`^(Install|Update).*${version}`) }).click()
    await footer.getByText(`Game v${version}`).waitFor()
    await footer.getByText('up to date').waitFor()
  },
  async 'live preview'(page, { home }) {
    await go(page, `${guide}/golf`)
    await page.getByRole('button', { name: 'Edit in game' }).click()
    await page.getByRole('button', { name: 'Game open' }).waitFor()
    const saved = join(home, '.config/Epic/TeskGolf-Local/Saved')
    const game = await readFile(join(saved, 'stand-in-game.txt'), 'utf8')
    await fetch(`${game}/end`, { method: 'POST' })
    await page.getByRole('button', { name: 'Edit in game' }).waitFor()
  },
  async 'sign out and in'(page) {
    await chooseInAccountMenu(page, 'Pia Player', 'Sign out')
    await signIn(page, 'admin@tesk.test')
    await page.getByRole('button', { name: 'Ada Admin' }).waitFor()
  },
  async admin(page) {
    for (const tab of ['content', 'tournaments', 'challenges', 'insights', 'logs', 'support']) {
      await go(page, `/app/admin/${tab}`)
      await page.getByRole('navigation', { name: 'Admin pages' }).waitFor()
      await page.waitForLoadState('networkidle')
    }
    await chooseInAccountMenu(page, 'Ada Admin', 'Sign out')
    await signIn(page)
    await page.getByRole('button', { name: /^Pia Player/ }).waitFor()
  },
}

/** Playwright's own way to pick a file would keep the page it was picked on in memory. */
async function pickModel(page: Page) {
  const model = await readFile(join(root, 'dev/stand-in/world/asset-models/ball-washer.glb'))
  await page.getByLabel('Model files').evaluate((field, text) => {
    const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
    const picked = new DataTransfer()
    picked.items.add(new File([bytes], 'ball-washer.glb'))
    ;(field as HTMLInputElement).files = picked.files
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }, model.toString('base64'))
}

/** By the page's own router, as its links do. */
const go = (page: Page, path: string) =>
  page.evaluate(address => {
    history.pushState(null, '', address)
    dispatchEvent(new PopStateEvent('popstate'))
  }, path)

const changes = (page: Page, count: number) =>
  page
    .getByText(count === 0 ? 'No changes yet' : `Your draft: ${count} change`, { exact: false })
    .waitFor()

async function chooseInAccountMenu(page: Page, player: string, entry: string) {
  await page.getByRole('button', { name: new RegExp(`^${player}`) }).click()
  await page.getByRole('menuitem', { name: entry }).click()
}

/** As many as three hours of work have; a run of all benchmarks has no time for them. */
const rounds = process.argv.includes('day') ? 60 : 4
/** Until then pages load their code and fill their caches. */
const warmUp = 2

/** A day's work in one window: what memory, listeners, workers, processes and files are left over. */
export async function run(): Promise<Figure[]> {
  if (process.platform !== 'linux') return []
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' })
  const display = await startDisplay()
  const server = await startStandIn({ port: 0 })
  // Benchmarks are bundled, and the builder must not be.
  const builder = new URL('scripts/stand-in.mjs', pathToFileURL(root)).href
  const { buildStandInGame } = await import(/* @vite-ignore */ builder)
  const launcher = await startWatchedLauncher({
    ...server.environment,
    ...(await buildStandInGame()),
  })
  const { page, home, holdings } = launcher
  const seen: Holdings[] = []
  try {
    await signIn(page)
    await page.getByRole('button', { name: /^Pia Player/ }).waitFor()
    await page.evaluate(() => localStorage.setItem('studio-tour:off', '1'))
    for (let round = 0; round < rounds; round++) {
      for (const task of Object.values(work)) await task(page, { server, home })
      await go(page, '/app/play')
      await page.getByRole('main').getByRole('searchbox').waitFor()
      // What a page leaves to a timer is done by then.
      await page.waitForTimeout(1000)
      const held = await holdings()
      seen.push(held)
      console.log(`round ${round + 1}: ${held['window heap, MB']!.toFixed(1)} MB in the window`)
    }
  } finally {
    await launcher.close()
    await server.close()
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
    display?.kill()
  }
  const [before, after] = [seen[warmUp - 1]!, seen.at(-1)!]
  const grown = (what: string) => after[what]! - before[what]!
  console.table(
    Object.fromEntries(
      Object.keys(after).map(what => [
        what,
        {
          [`round ${warmUp}`]: Math.round(before[what]!),
          [`round ${rounds}`]: Math.round(after[what]!),
        },
      ]),
    ),
  )
  const left = countedExactly.reduce((sum, what) => sum + Math.max(0, grown(what)), 0)
  // By noon the browser's caches are almost full, and so is the test's own record of what the window
  // fetched, some 200 MB. A short run ends before that.
  const isWholeDay = rounds > 20
  const noon = isWholeDay ? rounds / 2 : warmUp
  const perRound = (what: string) =>
    Math.max(0, after[what]! - seen[noon - 1]![what]!) / (rounds - noon)
  const heaps = seen.slice(warmUp - 1).map(held => held['window heap, MB']!)
  const heldByWindow: Figure[] = isWholeDay
    ? [
        {
          what: 'a day of work, heap of the window, each round after noon',
          value: perRound('window heap, MB'),
          aim: 0.1,
          unit: 'MB',
        },
        {
          what: 'a day of work, memory of the window, each round after noon',
          value: perRound('window memory, MB'),
          // The record still notes each request: 0.7 MB a round.
          aim: 2,
          unit: 'MB',
        },
      ]
    : [
        {
          what: 'a day of work, heap of the window, least growth in a round',
          // A cache fills once. What pages leave behind comes with every round.
          value: Math.min(...heaps.slice(1).map((heap, index) => heap - heaps[index]!)),
          aim: 5,
          unit: 'MB',
        },
      ]
  return [
    ...heldByWindow,
    {
      what: 'a day of work, heap of the host, each round',
      value: perRound('host heap, MB'),
      aim: 0.1,
      unit: 'MB',
    },
    {
      what: 'a day of work, listeners, workers, processes, files left',
      value: left,
      aim: 0,
      unit: 'left',
    },
  ]
}

const countedExactly = [
  'window listeners',
  'window timers',
  'window workers',
  'object addresses',
  'child processes',
  'temporary files',
]
