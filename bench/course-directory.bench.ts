import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, signIn, startLauncher } from '../e2e/launcher'
import { startDisplay } from './display'

const searches = ['heath', 'rivers', 'tesk', 'harbour', 'moorland']

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

/** From the last key to the rows it finds, and from the click on a row to a course ready to play. */
export async function run() {
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' })
  const display = await startDisplay()
  const server = await startStandIn({ port: 0 })
  const { page, close } = await startLauncher({
    home: await newHome(),
    command: [process.execPath, `${root}/dist/host.js`],
    environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
  })
  try {
    await signIn(page)
    const rows = page.getByRole('main').getByRole('button', { name: /holes|nines/ })
    await rows.first().waitFor()
    await page.evaluate(() => {
      const times = { key: 0, rows: 0, changes: 0 }
      Object.assign(globalThis, { times })
      const seen = new MutationObserver(() => {
        times.rows = performance.now()
        times.changes++
      })
      seen.observe(document.querySelector('main')!, { childList: true, subtree: true })
      document.addEventListener(
        'keydown',
        () => Object.assign(times, { key: performance.now(), changes: 0 }),
        true,
      )
    })
    const box = page.getByRole('searchbox')
    await box.click()
    for (const words of searches) {
      await page.keyboard.press('Control+A')
      await page.keyboard.type(words, { delay: 60 })
      await page.waitForTimeout(1500)
      const { key, rows, changes } = await page.evaluate(
        () =>
          (globalThis as unknown as { times: Record<'key' | 'rows' | 'changes', number> }).times,
      )
      const times = changes === 1 ? 'at once' : `in ${changes} steps`
      console.log(`"${words}": rows ${Math.round(rows - key)} ms after the last key, ${times}`)
    }
    // The stand-in server makes its world when it is first asked.
    for (const isMeasured of [false, true]) {
      await page.reload()
      await rows.first().waitFor()
      const began = Date.now()
      await rows.first().click()
      await page.getByRole('dialog').getByText('Ready to play').waitFor()
      if (isMeasured)
        console.log(`a course is ready to play ${Date.now() - began} ms after a click`)
    }
  } finally {
    await close()
    await server.close()
    display?.kill()
  }
}
