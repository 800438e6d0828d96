import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import type { Point } from '../course/geometry/point'
import { seededRandom } from '../course/geometry/seeded-random'
import { unknownTree } from '../course/sources/map/osm-tree'
import type { TreeTileText } from '../course/sources/trace/trace-input'
import { packTree } from '../course/sources/trees/placed-tree'
import { encodeTreeTile, type TreeRecord } from '../course/sources/trees/tree-tile-codec'
import { generateCourse } from '../dev/course-rows'
import { startStandIn } from '../dev/stand-in/start'
import { openTestPage } from '../e2e/test-page'
import type { Figure } from './figure'
import { framesWhile, reportFrames } from './frame-times'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))
const course = '00000000-0000-4000-8000-000600000001'
const treeCount = 100_000
/** The inner canvas. */
const widthDegrees = 0.027
const heightDegrees = 0.018
const edits = 12
const moves = 120

/** The trees step of the studio in a real browser, over a course that is one large wood. */
export async function run(): Promise<Figure[]> {
  process.env.NODE_ENV = 'production'
  const server = await startStandIn({ port: 0 })
  process.env.TESKGOLF_API_URL = server.address
  const { page, close } = await openTestPage(root, 'e2e/map/map-page.tsx')
  try {
    page.setDefaultTimeout(120_000)
    await page.addInitScript(notePaints)
    const { origin } = new URL(page.url())
    await page.goto(origin)
    await page.getByLabel('Email').fill('player@tesk.test')
    await page.getByLabel('Password').fill('teskgolf')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Pia Player' }).waitFor()
    await page.evaluate(() => localStorage.setItem('studio-tour:off', '1'))
    await plantWood(page)
    await page.goto(`${origin}/app/play/courses/${course}/guide/trees`)
    await page.getByRole('list', { name: 'Species planted' }).waitFor()
    await page.waitForTimeout(3000)

    const figures: Figure[] = []
    for (const notches of [0, 8, 8, 8, 10]) {
      const middle = await zoomIn(page, notches)
      const zoom = await page
        .getByText(/^\d+%$/)
        .first()
        .innerText()
      await page.mouse.move(...middle)
      await page.mouse.down({ button: 'right' })
      const pan = await framesWhile(page, () => circle(page, middle))
      figures.push(reportFrames(`100,000 trees, pan at ${zoom}`, pan))
      await page.mouse.up({ button: 'right' })
      figures.push(reportEdits(`100,000 trees, edit at ${zoom}`, await dragTree(page, middle)))
    }
    return figures
  } finally {
    await close()
    await server.close()
  }
}

/** Answers every request for trees out of one wood. */
async function plantWood(page: Page) {
  const blocks = new Map<string, TreeTileText[]>()
  for (const tile of woodTiles()) {
    const key = [tile.tileY, tile.tileX].map(place => Math.floor(place / 8)).join()
    blocks.set(key, [...(blocks.get(key) ?? []), tile])
  }
  await page.route('**/tree-tiles?*', route => {
    const { searchParams } = new URL(route.request().url())
    const key = ['blockY', 'blockX'].map(name => searchParams.get(name)).join()
    const headers = { 'Access-Control-Allow-Origin': '*' }
    return route.fulfill({ json: { tiles: blocks.get(key) ?? [] }, headers })
  })
}

function woodTiles(): TreeTileText[] {
  const [lon, lat] = generateCourse().input.center
  const random = seededRandom(7)
  const tiles = new Map<string, { y: number; x: number; trees: Map<string, TreeRecord> }>()
  for (let count = 0; count < treeCount; ) {
    const { tile, packed } = packTree({
      ...unknownTree,
      source: 'lidar',
      lon: lon + (random() - 0.5) * widthDegrees,
      lat: lat + (random() - 0.5) * heightDegrees,
      heightM: 4 + random() * 20,
      crownM: 3 + random() * 6,
    })
    const key = `${tile.y}:${tile.x}`
    const trees = tiles.get(key)?.trees ?? new Map<string, TreeRecord>()
    const place = `${packed.xq}:${packed.yq}`
    if (trees.has(place)) continue
    tiles.set(key, { ...tile, trees: trees.set(place, packed) })
    count++
  }
  return [...tiles.values()].map(({ y, x, trees }) => ({
    tileY: y,
    tileX: x,
    trees: Buffer.from(encodeTreeTile([...trees.values()]).bytes).toString('base64'),
    osmIds: [],
    taxa: [],
  }))
}

async function zoomIn(page: Page, notches: number): Promise<Point> {
  const map = await page.getByRole('application', { name: 'Course map' }).boundingBox()
  const middle: Point = [map!.x + map!.width / 2, map!.y + map!.height / 2]
  await page.mouse.move(...middle)
  for (let notch = 0; notch < notches; notch++) await page.mouse.wheel(0, -300)
  await page.waitForTimeout(2500)
  return middle
}

async function circle(page: Page, [x, y]: Point) {
  for (let move = 0; move < moves; move++) {
    const angle = (move / moves) * 4 * Math.PI
    await page.mouse.move(x + 100 * Math.sin(angle), y + 100 * (1 - Math.cos(angle)))
  }
}

/** Seen from near, there is ground between the trees. */
async function findTree(page: Page, [x, y]: Point): Promise<Point> {
  for (let turn = 0; turn < 60; turn++) {
    const place: Point = [x + 5 * turn * Math.cos(turn), y + 5 * turn * Math.sin(turn)]
    await page.mouse.click(...place)
    await page.waitForTimeout(100)
    if (await page.getByRole('textbox', { name: 'Tree height' }).isVisible()) return place
  }
  throw new Error('No tree was found on the map.')
}

/** From letting go of a tree until the frame that shows it in its new place is done. */
async function dragTree(page: Page, middle: Point): Promise<number[]> {
  const [x, y] = await findTree(page, middle)
  const times: number[] = []
  for (let edit = 0; edit < edits; edit++) {
    const from: Point = [x + 20 * edit, y + 20 * edit]
    await page.mouse.move(...from)
    await page.mouse.down()
    await page.mouse.move(from[0] + 20, from[1] + 20, { steps: 4 })
    await page.evaluate(() => window.plantPaints.start())
    await page.mouse.up()
    await page.waitForTimeout(400)
    times.push(await page.evaluate(() => window.plantPaints.afterRelease()))
  }
  return times
}

declare global {
  interface Window {
    plantPaints: { start(): void; afterRelease(): number }
  }
}

/** Runs in the page: notes when the layer of trees has been painted. */
function notePaints() {
  let released = 0
  let painted = 0
  const { clearRect } = CanvasRenderingContext2D.prototype
  CanvasRenderingContext2D.prototype.clearRect = function (...box) {
    clearRect.apply(this, box)
    if (this.canvas.getAttribute('aria-label') !== 'Trees and rocks') return
    // After the frame; the first one that the edit asked for counts.
    setTimeout(() => {
      if (released && !painted) painted = performance.now()
    })
  }
  addEventListener(
    'pointerup',
    event => {
      released = event.timeStamp
      painted = 0
    },
    true,
  )
  window.plantPaints = {
    start() {
      released = 0
    },
    afterRelease() {
      if (!painted) throw new Error('No tree was moved.')
      return painted - released
    },
  }
}

function reportEdits(what: string, times: number[]): Figure {
  const sorted = times.sort((a, b) => a - b)
  const [median, worst] = [sorted[sorted.length >> 1]!, sorted.at(-1)!]
  console.log(`${what}: median ${median.toFixed(1)} ms, worst ${worst.toFixed(1)} ms`)
  return { what, value: worst, aim: 50, unit: 'ms' }
}
