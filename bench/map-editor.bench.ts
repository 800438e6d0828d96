import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import type { Point } from '../course/geometry/point'
import { poleOfInaccessibility } from '../course/geometry/pole-of-inaccessibility'
import { buildLayout } from '../course/layout/layout-builds'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import { openEditorPage, TestEditor } from '../e2e/editor/editor-driver'
import { canvasAssets } from '../ui/editor/shapes.fixture'
import type { Figure } from './figure'
import { type Frames, framesWhile, reportFrames } from './frame-times'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))
const moves = 120
const editsOfTenMinutes = 600

/** The editor on the generated course, in a real browser: frames, edits and memory. */
export async function run(): Promise<Figure[]> {
  process.env.NODE_ENV = 'production'
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const { layout, error } = buildLayout(course, [], 'parkland')
  if (!layout) throw new Error(error)
  const { layers, features } = layout
  console.log(`${features.length} shapes`)
  const { page, close } = await openEditorPage(root, ['--js-flags=--expose-gc'])
  try {
    const editor = new TestEditor(page)
    const assets = canvasAssets({ canvasSizeMeters: input.canvasSize })
    const document = { features, layers }
    await editor.show({ assets, document: { features: [], layers: [] } })
    reportFrames('a new document to its picture', await replaceDocument(page, document))

    const middle = input.canvasSize / 2
    const across = (at: Point) => circle(at, 100)
    await editor.press([middle, middle], 'right')
    const pan = await framesWhile(page, () => sweep(page, across([middle, middle])))
    await editor.release('right')
    const zoom = await framesWhile(page, async () => {
      for (let notch = 0; notch < moves; notch++) {
        await page.mouse.wheel(0, notch % 40 < 20 ? -100 : 100)
      }
    })
    await editor.type('0')

    const fairway = features.find(({ surface }) => surface === 'fairway')!
    await editor.page.evaluate(id => window.editor.handle.current!.selectFeature(id), fairway.id)
    const grip = poleOfInaccessibility(fairway.points)
    await editor.press(grip)
    const drag = await framesWhile(page, () => sweep(page, across(grip)))
    await editor.release()

    const before = await heap(page)
    await page.evaluate(async edits => {
      const { dispatch, state } = window.editor
      const ids = state().features.map(({ id }) => id)
      for (let edit = 0; edit < edits; edit++) {
        const featureId = ids[(edit * 37) % ids.length]!
        dispatch({ type: 'UPDATE_FEATURE', featureId, updates: { opacity: (edit % 10) / 10 } })
        dispatch({ type: 'MOVE_FEATURES', featureIds: [featureId], deltaX: 1, deltaY: 0 })
        if (edit % 10 === 9) await new Promise(requestAnimationFrame)
      }
    }, editsOfTenMinutes)
    console.log(`memory: ${before} MB, after ${editsOfTenMinutes} edits ${await heap(page)} MB`)
    return [
      reportFrames('editor, pan', pan),
      reportFrames('editor, zoom', zoom),
      reportFrames('editor, drag', drag),
    ]
  } finally {
    await close()
  }
}

/** Places round one, in canvas metres. */
const circle = ([x, y]: Point, radius: number): Point[] =>
  Array.from({ length: moves }, (_, step) => {
    const angle = (step / moves) * 4 * Math.PI
    return [x + radius * Math.sin(angle), y + radius * (1 - Math.cos(angle))]
  })

async function sweep(page: Page, places: Point[]) {
  const pixels = await page.evaluate(
    points => points.map(point => window.editor.onScreen(point)),
    places,
  )
  for (const [x, y] of pixels) await page.mouse.move(x, y)
}

const replaceDocument = (page: Page, document: object): Promise<Frames> =>
  page.evaluate(async next => {
    const times: number[] = []
    for (let round = 0; round < 10; round++) {
      const began = performance.now()
      window.editor.show({ document: { ...next } as never })
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      times.push(performance.now() - began)
    }
    return { times, long: 0 }
  }, document)

const heap = (page: Page) =>
  page.evaluate(() => {
    const { gc, performance } = window as unknown as {
      gc: () => void
      performance: { memory: { usedJSHeapSize: number } }
    }
    gc()
    return Math.round(performance.memory.usedJSHeapSize / 1e6)
  })
