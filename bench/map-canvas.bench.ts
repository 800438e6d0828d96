import { fileURLToPath } from 'node:url'
import type { Point } from '../course/geometry/point'
import { buildLayout } from '../course/layout/layout-builds'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import { encodePng } from '../dev/stand-in/courses/encode-png'
import { openTestPage } from '../e2e/test-page'
import { sceneUnitsPerMetre } from '../ui/map/map-scene'
import { framesWhile, reportFrames } from './frame-times'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))
const tileServer = 'http://tiles.test'
const moves = 120

/** The map that pages share, over pictures, with every shape of the generated course on it. */
export async function run() {
  process.env.NODE_ENV = 'production'
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const { layout, error } = buildLayout(course, [], 'parkland')
  if (!layout) throw new Error(error)
  const metre = sceneUnitsPerMetre(input.center[1])
  const toScene = ([x, y]: Point) =>
    `${((x - input.canvasSize / 2) * metre).toFixed(4)} ${((y - input.canvasSize / 2) * metre).toFixed(4)}`
  const shapes = layout.features.map(({ points }) => `M ${points.map(toScene).join(' L ')}`)
  console.log(`${shapes.length} shapes`)

  const pixels = Uint8Array.from({ length: 256 * 256 * 3 }, () => 80 + Math.random() * 60)
  const picture = Buffer.from(encodePng(pixels, 256, 256))
  const { page, close } = await openTestPage(root, 'e2e/map/map-page.tsx')
  try {
    await page.route(`${tileServer}/**`, route =>
      route.fulfill({ contentType: 'image/png', body: picture }),
    )
    await page.addInitScript(`globalThis.__TESK_BUILD__ = { worldImageryUrl: '${tileServer}' }`)
    await page.reload()
    await page.waitForFunction(() => window.map)
    await page.evaluate(paths => window.map.show({}, paths), shapes)
    await page.waitForTimeout(2000)

    const pan = async () => {
      await page.mouse.move(800, 450)
      await page.mouse.down()
      for (let step = 0; step < moves; step++) {
        const angle = (step / moves) * 4 * Math.PI
        await page.mouse.move(800 + 200 * Math.sin(angle), 450 + 200 * (1 - Math.cos(angle)))
      }
      await page.mouse.up()
    }
    const zoom = async () => {
      await page.mouse.move(800, 450)
      for (let notch = 0; notch < moves; notch++) {
        await page.mouse.wheel(0, notch % 30 < 15 ? -100 : 100)
        await page.waitForTimeout(8)
      }
    }
    reportFrames('pan over the whole course', await framesWhile(page, pan))
    reportFrames('zoom in and out', await framesWhile(page, zoom))
    for (let notch = 0; notch < 12; notch++) await page.mouse.wheel(0, -100)
    await page.waitForTimeout(1000)
    reportFrames('pan close by', await framesWhile(page, pan))
  } finally {
    await close()
  }
}
