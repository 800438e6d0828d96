import { fileURLToPath } from 'node:url'
import { openTestPage } from '../e2e/test-page'
import { framesWhile, reportFrames } from './frame-times'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))
const [shapes, trees] = [1500, 20_000]
const moves = 120

/** The map of what joining a real course does, with a wooded course on it. */
export async function run() {
  process.env.NODE_ENV = 'production'
  const { page, close } = await openTestPage(root, 'e2e/map/join-preview-page.tsx')
  try {
    await page.waitForFunction(() => window.showJoin)
    const started = Date.now()
    await page.evaluate(([shapes, trees]) => window.showJoin(shapes!, trees!), [shapes, trees])
    await page.locator('[aria-label="Trees that come over"]').waitFor()
    console.log(`${shapes} shapes and ${trees} trees drawn in ${Date.now() - started} ms`)
    await page.waitForTimeout(2000)

    const map = (await page.getByRole('application').boundingBox())!
    const [x, y] = [map.x + map.width / 2, map.y + map.height / 2]
    const pan = async () => {
      await page.mouse.move(x, y)
      await page.mouse.down()
      for (let step = 0; step < moves; step++) {
        const angle = (step / moves) * 4 * Math.PI
        await page.mouse.move(x + 150 * Math.sin(angle), y + 100 * (1 - Math.cos(angle)))
      }
      await page.mouse.up()
    }
    reportFrames('pan', await framesWhile(page, pan))
    const focus = () => page.getByRole('button', { name: /^Added \d/ }).click()
    reportFrames('outline what is added', await framesWhile(page, focus))
    for (let notch = 0; notch < 10; notch++) await page.mouse.wheel(0, -100)
    await page.waitForTimeout(1500)
    reportFrames('pan close by', await framesWhile(page, pan))
  } finally {
    await close()
  }
}
