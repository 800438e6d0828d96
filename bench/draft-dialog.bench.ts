import { fileURLToPath } from 'node:url'
import { buildLayout } from '../course/layout/layout-builds'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import { openTestPage } from '../e2e/test-page'
import type { Figure } from './figure'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

/** Opening the list of a draft with a thousand changes, and taking some of them back. */
export async function run(): Promise<Figure[]> {
  process.env.NODE_ENV = 'production'
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const { layout, error } = buildLayout(course, [], 'parkland')
  if (!layout) throw new Error(error)
  const { page, close } = await openTestPage(root, 'e2e/draft/draft-page.tsx')
  const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!.toFixed(0)
  try {
    await page.waitForFunction(() => window.draft)
    await page.evaluate(
      ({ sources, layout, shapeSources }) => window.draft.load(sources, layout, shapeSources),
      { sources, layout: { ...layout, sources: new Map() }, shapeSources: [...layout.sources] },
    )
    console.log(`${await page.evaluate(() => window.draft.changes())} changes`)
    const opened: number[] = []
    const filled: number[] = []
    for (let turn = 0; turn < 7; turn++) {
      const start = performance.now()
      opened.push(await page.evaluate(() => window.draft.open()))
      await page.waitForFunction(() => window.draft.rows() >= window.draft.changes())
      filled.push(performance.now() - start)
      if (turn < 6) await page.evaluate(() => window.draft.close())
    }
    const first = opened[0]!
    console.log(`open: first ${first.toFixed(0)} ms, then ${median(opened)} ms`)
    console.log(`all rows drawn after ${median(filled)} ms`)
    const taken: number[] = []
    for (let turn = 0; turn < 9; turn++) {
      taken.push(await page.evaluate(() => window.draft.takeBack()))
    }
    console.log(`take one back: ${median(taken)} ms`)
    return [{ what: 'list of 1,000 changes opens', value: first, aim: 100, unit: 'ms' }]
  } finally {
    await close()
  }
}
