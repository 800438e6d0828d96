import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import type { Point } from '../course/geometry/point'
import { poleOfInaccessibility } from '../course/geometry/pole-of-inaccessibility'
import { buildLayout } from '../course/layout/layout-builds'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import { openEditorPage, TestEditor } from '../e2e/editor/editor-driver'
import { canvasAssets } from '../ui/editor/shapes.fixture'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))
const moves = 120
const editsOfTenMinutes = 600

/** The editor on the generated course, in a real browser: frames, edits and memory. */
export async function run() {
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
    await report('a new document to its picture', await replaceDocument(page, document))

    const middle = input.canvasSize / 2
    const across = (at: Point) => circle(at, 100)
    await editor.press([middle, middle], 'right')
    await report('pan', await framesWhile(page, () => sweep(page, across([middle, middle]))))
    await editor.release('right')
    await report(
      'zoom',
      await framesWhile(page, async () => {
        for (let notch = 0; notch < moves; notch++) {
          await page.mouse.wheel(0, notch % 40 < 20 ? -100 : 100)
        }
      }),
    )
    await editor.type('0')

    const fairway = features.find(({ surface }) => surface === 'fairway')!
    await editor.page.evaluate(id => window.editor.handle.current!.selectFeature(id), fairway.id)
    const grip = poleOfInaccessibility(fairway.points)
    await editor.press(grip)
    await report('drag', await framesWhile(page, () => sweep(page, across(grip))))
    await editor.release()

    const before = await heap(page)
    await page.evaluate(async edits => {
      const { dispatch, state } = window.editor
      const ids = state().features.map(({ id }) => id)
      for (let edit = 0; edit < edits; edit++) {
        const featureId = ids[(edit * 37) % ids.length]!
        dispatch({ type: 'UPDATE_FEATURE', featureId, updates: { opacity: (edit % 10) / 10 } })
        dispatch({ type: 'MOVE_FEATURE', featureId, deltaX: 1, deltaY: 0 })
        if (edit % 10 === 9) await new Promise(requestAnimationFrame)
      }
    }, editsOfTenMinutes)
    console.log(`memory: ${before} MB, after ${editsOfTenMinutes} edits ${await heap(page)} MB`)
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

type Frames = { times: number[]; long: number }

/** The time from each frame to the next, and the tasks that held the page up. */
async function framesWhile(page: Page, act: () => Promise<unknown>): Promise<Frames> {
  await page.evaluate(() => {
    const measured = { times: [] as number[], long: 0, on: true }
    Object.assign(window, { measured })
    new PerformanceObserver(list => {
      measured.long += list.getEntries().length
    }).observe({ entryTypes: ['longtask'] })
    let last = performance.now()
    const next = (now: number) => {
      measured.times.push(now - last)
      last = now
      if (measured.on) requestAnimationFrame(next)
    }
    requestAnimationFrame(next)
  })
  await act()
  return page.evaluate(() => {
    const { measured } = window as unknown as { measured: Frames & { on: boolean } }
    measured.on = false
    return measured
  })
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

async function report(what: string, { times, long }: Frames) {
  const sorted = times.sort((a, b) => a - b)
  const at = (share: number) => sorted[Math.floor((sorted.length - 1) * share)]!.toFixed(1)
  const tasks = long ? `, ${long} tasks over 50 ms` : ''
  console.log(`${what}: median ${at(0.5)} ms, 99th percentile ${at(0.99)} ms${tasks}`)
}

const heap = (page: Page) =>
  page.evaluate(() => {
    const { gc, performance } = window as unknown as {
      gc: () => void
      performance: { memory: { usedJSHeapSize: number } }
    }
    gc()
    return Math.round(performance.memory.usedJSHeapSize / 1e6)
  })
