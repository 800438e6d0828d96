/**
 * Makes the files of the stand-in server's world that take a browser to make: aerial pictures of
 * the large course, the map of its last build and a swing filmed by two cameras. They are kept with the source, so run this
 * again only when the course's plan or the painting has changed: `node scripts/world-files.mjs`.
 */
import { createHash } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { makeCanvasProjector } from '../../course/geometry/canvas-projection'
import { metresPerDegree } from '../../course/geometry/degree-length'
import type { Point, Projector } from '../../course/geometry/point'
import type { ImageryManifest } from '../../server/types/course-imagery'
import { seedCourses } from '../stand-in/world/course/courses'
import type { PictureView } from './aerial-picture'
import { buildLayout, sceneOf } from './course-scene'
import type { PageJobs } from './page'

/**
 * The script for the page, the folder to fill and the browser's program, in this order. The folder
 * is deleted first, so it must hold nothing else.
 */
const [pageScript, outFolder, browserPath] = process.argv.slice(2) as [string, string, string]
const tilePixels = 256
const quality = 0.62

type World = typeof globalThis & { jobs: PageJobs }

const courses = seedCourses()
/**
 * The order of the seeds matters: the first course is the one painted.
 */
const large = courses[0]!
const practice = courses.find(({ isPractice }) => isPractice)!
const { frame, holes } = large
const project = makeCanvasProjector(frame, frame.canvasSize)

await rm(outFolder, { recursive: true, force: true })
await mkdir(outFolder, { recursive: true })

const layout = await buildLayout(large)
/**
 * Rounds every number in the tree to two decimals, 12.3456 to 12.35, which shortens the text
 * before it is packed.
 */
const rounded = JSON.stringify({ features: layout.features, layers: layout.layers }, (_, value) =>
  typeof value === 'number' ? Math.round(value * 100) / 100 : value,
)
await write('great-heath.map.json.br', brotli(rounded))

const browser = await chromium.launch({ executablePath: browserPath, args: ['--no-sandbox'] })
const page = await browser.newPage()
// Browsers encode films only for pages that came over a safe line.
await page.route('https://world.test/', route =>
  route.fulfill({ body: '<!doctype html>', contentType: 'text/html' }),
)
// The route above answers this address, so nothing goes out to the network. It has to be in place
// before the page is opened.
await page.goto('https://world.test/')
// Comes after the page is opened, since opening another would throw the script away, and before
// the first use of jobs.
await page.addScriptTag({ content: await readFile(pageScript, 'utf8') })
// Handed over once, ahead of all painting: the calls to paint below send only a view.
await page.evaluate(
  scene => (window as unknown as World).jobs.setScene(scene),
  sceneOf(large, layout, practice),
)

// Each camera saw the ground a little beside where it lies.
await paintPack('google', { x: 0.4, y: -0.3 })
// The inner picture covers exactly the canvas, the outer one a larger square around the same
// middle.
await paintWhole('bing-inner', 0, frame.canvasSize)
// Half the difference puts both middles together. With a canvas of 2000 metres and an outer one of
// 6000 the corner lies at -2000.
await paintWhole(
  'bing-outer',
  (frame.canvasSize - frame.outerCanvasSize) / 2,
  frame.outerCanvasSize,
)
for (const camera of ['dtl', 'side'] as const) {
  const { film, track, drawing } = await page.evaluate(
    name => (window as unknown as World).jobs.film(name),
    camera,
  )
  await write(`swing-${camera}.mp4`, Uint8Array.from(film))
  await write(`swing-${camera}.track`, Buffer.from(track))
  // The drawing is kept for one of the two cameras only.
  if (camera === 'dtl') await write(`swing-${camera}.drawing`, Buffer.from(drawing))
}
// An open browser would keep this process from ending.
await browser.close()

/**
 * Paints the tiles one after another and lays their bytes end to end in one pack. The manifest
 * tells where each lies, so tiles and chunks must keep the same order.
 */
async function paintPack(source: 'google', measured: { x: number; y: number }) {
  const tiles: NonNullable<ImageryManifest['sources']['google']> = []
  const chunks: Buffer[] = []
  let offset = 0
  for (const [z, x, y] of wantedTiles()) {
    const bytes = await paint(page, tileView(z, x, y, measured))
    // Place, hash, which pack, where it starts and how long it is. After a first tile of 9000
    // bytes the second starts at 9000.
    tiles.push([z, x, y, sha256(bytes), 0, offset, bytes.length])
    chunks.push(bytes)
    offset += bytes.length
  }
  const pack = Buffer.concat(chunks)
  // The 0 in each tile's row points to the first, and only, entry of packs.
  const manifest: ImageryManifest = { sources: { [source]: tiles }, packs: [sha256(pack)] }
  await write('great-heath.pack', pack)
  await write('great-heath.manifest.json', Buffer.from(JSON.stringify(manifest)))
  console.log(`${tiles.length} tiles, ${Math.round(offset / tiles.length / 1024)} KB each`)
}

/** Fine where golf is played, coarser around it. */
function* wantedTiles(): Generator<[z: number, x: number, y: number]> {
  const middle = frame.canvasSize / 2
  // Zoom levels with half the width in metres that each has to cover.
  for (const [z, reach] of [
    [14, frame.outerCanvasSize / 2],
    [15, frame.outerCanvasSize / 2],
    [16, middle],
    [17, middle],
    [18, middle],
  ] as const) {
    const side = 2 ** z
    // Web Mercator's tile numbers, with rows counted from the north. Longitude 9 at zoom 14 gives
    // 189 / 360 * 16384 = 8601.6, hence column 8601.
    const toTile = (lon: number, lat: number) => {
      const angle = (lat * Math.PI) / 180
      const y = 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI)
      return [Math.floor(((lon + 180) / 360) * side), Math.floor(y * side)] as const
    }
    // Used as the length of a degree of longitude, which shrinks towards the poles. It only sets
    // how far the tiles reach, not where they lie.
    const metres = 73_000
    const [lon, lat] = frame.center
    const [west, north] = toTile(lon - reach / metres, lat + reach / metresPerDegree)
    const [east, south] = toTile(lon + reach / metres, lat - reach / metresPerDegree)
    // Both ends are included, so tiles that the area merely touches are painted too.
    for (let y = north; y <= south; y++) {
      // The finest level has the most tiles, so there only those close to a hole are kept.
      for (let x = west; x <= east; x++) if (z < 18 || isPlayed(z, x, y)) yield [z, x, y]
    }
  }
}

/**
 * Whether a tile's middle lies within half its side plus 60 metres of a hole's line of play. For a
 * tile of 100 metres that is 110 metres.
 */
function isPlayed(z: number, x: number, y: number): boolean {
  const [nw, , sw] = tileCorners(z, x, y)
  // Half the west edge serves for both directions, which takes the tile to be square and hardly
  // turned on the canvas.
  const half = (sw[1] - nw[1]) / 2
  const middle: Point = [nw[0] + half, nw[1] + half]
  return holes.some(({ layout: { playLine = [] } }) =>
    playLine.slice(1).some((end, index) => {
      // The list starts at its second point, so the same index in the full line is the point
      // before.
      const start = playLine[index]!
      // Five points stand in for the whole stretch, 50 metres apart on one of 200, which is close
      // enough beside the 60 metres of margin.
      return [0, 0.25, 0.5, 0.75, 1].some(
        t =>
          Math.hypot(
            start[0] + (end[0] - start[0]) * t - middle[0],
            start[1] + (end[1] - start[1]) * t - middle[1],
          ) <
          half + 60,
      )
    }),
  )
}

/** North-west, north-east and south-west on the canvas. */
function tileCorners(z: number, x: number, y: number, toCanvas: Projector = project) {
  // The way back from tile numbers to degrees. Column and row may be one past the tile, which
  // gives its far edge.
  const lon = (column: number) => (column / 2 ** z) * 360 - 180
  const lat = (row: number) =>
    (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / 2 ** z))) * 180) / Math.PI
  // Three corners are enough to fix a shift, a turn and a stretch, which is all that a canvas
  // matrix can hold.
  return [
    toCanvas(lon(x), lat(y)),
    toCanvas(lon(x + 1), lat(y)),
    toCanvas(lon(x), lat(y + 1)),
  ] as const
}

function tileView(
  z: number,
  x: number,
  y: number,
  measured: { x: number; y: number },
): PictureView {
  const [[x0, y0], [x1, y1], [x2, y2]] = tileCorners(z, x, y)
  // The inverse of the tile's affine, from metres to pixels.
  const [ax, ay, bx, by] = [x1 - x0, y1 - y0, x2 - x0, y2 - y0].map(side => side / tilePixels) as [
    number,
    number,
    number,
    number,
  ]
  // For an upright tile of 128 metres both steps are 0.5 metres a pixel, the determinant is 0.25,
  // and the inverse comes to 0.5 / 0.25 = 2 pixels a metre.
  const determinant = ax * by - ay * bx
  const [a, b, c, d] = [by, -ay, -bx, ax].map(value => value / determinant) as typeof quad
  // Canvas y grows southwards while the measured y counts northwards, hence the minus. An offset
  // of 0.4 and -0.3 moves the window 0.4 metres east and 0.3 south.
  const [left, top] = [x0 + measured.x, y0 - measured.y]
  // The last two numbers bring that corner to pixel 0, 0.
  return {
    width: tilePixels,
    height: tilePixels,
    matrix: [a, b, c, d, -(a * left + c * top), -(b * left + d * top)],
  }
}
/**
 * Exists only for its type in the cast above; there is no such value at run time.
 */
declare const quad: [number, number, number, number]

/**
 * Paints one square picture of the given side in metres, its upper left at the same corner value
 * on both axes.
 */
async function paintWhole(name: string, corner: number, metres: number) {
  const pixels = 2048
  const scale = pixels / metres
  // A displacement of its own, unlike that of the tiles, so the two sources don't lie exactly on
  // each other.
  const [left, top] = [corner - 1.6, corner - 0.9]
  const view: PictureView = {
    width: pixels,
    height: pixels,
    matrix: [scale, 0, 0, scale, -left * scale, -top * scale],
  }
  // Other colours than the tiles have, so the two sources can be told apart.
  const filter = 'saturate(0.72) contrast(0.94) brightness(1.04) hue-rotate(-6deg)'
  await write(`great-heath-${name}.jpg`, await paint(page, view, filter))
}

/**
 * The picture crosses from the page as base64 text. Without a filter the page is given undefined
 * for it.
 */
async function paint(on: Page, view: PictureView, filter?: string): Promise<Buffer> {
  const text = await on.evaluate(
    ([given, how, look]) => (window as unknown as World).jobs.paint(given, how, look),
    [view, quality, filter] as const,
  )
  return Buffer.from(text, 'base64')
}

async function write(name: string, bytes: Uint8Array) {
  await writeFile(join(outFolder, name), bytes)
  console.log(`${name}: ${Math.round(bytes.length / 1024)} KB`)
}

function brotli(text: string) {
  // The highest level Brotli has: slow, but it runs once and the file is read many times.
  return brotliCompressSync(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 11 } })
}

function sha256(bytes: Uint8Array) {
  return createHash('sha256').update(bytes).digest('hex')
}
