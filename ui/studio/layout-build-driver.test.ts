import { afterEach, expect, test, vi } from 'vitest'
import type { BuildCourse } from '../../course/layout/layout-builds'
import { encodePreparedSources } from '../../course/sources/document/encode-sources'
import type { SourceEdit } from '../../course/sources/document/prepared-sources'
import type { LayoutReply } from '../../workers/course-map'
import type { LayoutResult } from './layout-build-driver'
import { settled, startedWorkers } from './map-worker.fixture'

afterEach(() => vi.unstubAllGlobals())

function courseWithGreens(...places: number[]): BuildCourse {
  const greens = places.map(x => [
    [x, 0],
    [x + 20, 0],
    [x + 20, 20],
    [x, 20],
  ])
  const none = { tees: [], fairways: [], bunkers: [], roughs: [], fringes: [], paths: [] }
  const osmGolf = { ...none, greens, pathLines: [], hazards: [], holes: [], pins: [] }
  return {
    sources: encodePreparedSources({ osmCtx: {}, osmGolf }),
    input: { center: [8.9, 49.1], canvasSize: 1000, outerCanvasSize: 1000, osmShiftMeters: null },
    layouts: null,
    ground: null,
    yardFences: [],
  }
}

const startXs = ({ shapes }: LayoutResult) => shapes?.features.map(({ points }) => points[0]![0])

async function openStudio() {
  const workers = await startedWorkers()
  const { LayoutBuildDriver } = await import('./layout-build-driver')
  function startDriver() {
    const results: LayoutResult[] = []
    const driver = new LayoutBuildDriver(result => results.push(result))
    const build = async (course: BuildCourse, edits: SourceEdit[] = []) => {
      driver.build({ course, edits, ground: 'parkland' })
      await settled()
    }
    return { results, driver, build, worker: workers.at(-1)! }
  }
  return { startDriver, course: courseWithGreens(100, 200) }
}

test('only the newest request is answered, with the changes of those before it', async () => {
  const { startDriver, course } = await openStudio()
  const { results, driver, build, worker } = startDriver()
  const remove = { op: 'remove', unitId: 'osmGolf.greens#0' } as const
  await build(course)
  await build(course, [remove])
  await worker.work()
  expect(results.map(startXs)).toEqual([[200]])
  expect(results[0]!.golf!.greens).toHaveLength(1)

  await build(course, [remove, remove])
  await worker.work()
  expect(results[1]).toMatchObject({
    shapes: null,
    golf: null,
    error: expect.stringContaining('source_unit_not_found'),
  })

  // A build of the course before is still under way.
  await build(course)
  await build(courseWithGreens(300))
  await worker.work()
  expect(results.slice(2).map(startXs)).toEqual([[300]])
  driver.end()
  await build(course)
  expect(worker.inbox).toEqual([])
})

test('a patch that does not fit has the course built anew', async () => {
  const { startDriver, course } = await openStudio()
  const { results, build, worker } = startDriver()
  await build(course)
  await worker.work()
  await build(course)
  const lost = { features: [], order: ['unknown'], sources: [], layers: null, layouts: null }
  const { courseKey, seq } = worker.inbox[0] as LayoutReply
  worker.reply({ courseKey, seq, json: JSON.stringify({ patch: lost, error: null }) })
  expect(results).toHaveLength(1)
  await settled()
  await worker.work()
  expect(results.map(startXs)).toEqual([
    [100, 200],
    [100, 200],
  ])
})

test('a course that cannot be shown at all is a damaged one', async () => {
  const { startDriver, course } = await openStudio()
  const { results, build, worker } = startDriver()
  await build(course)
  const { courseKey, seq } = worker.inbox[0] as LayoutReply
  worker.reply({ courseKey, seq, json: JSON.stringify({ patch: { features: null }, error: null }) })
  expect(results[0]!.code).toBe('damaged-course')
})

test('without workers, and when the worker breaks, the page builds itself', async () => {
  const { startDriver, course } = await openStudio()
  const broken = startDriver()
  await broken.build(course)
  broken.worker.dispatchEvent(new Event('error'))
  expect(broken.results.map(startXs)).toEqual([[100, 200]])

  vi.stubGlobal('Worker', undefined)
  const { results, build } = startDriver()
  await build(course)
  expect(results.map(startXs)).toEqual([[100, 200]])
})

test('a map that an earlier page has built shows at once, and its next version builds on it', async () => {
  const { startDriver, course } = await openStudio()
  const kept: { key: string; text: string }[] = []
  const keptMaps = await import('../frame/kept-maps')
  vi.spyOn(keptMaps, 'keptMap').mockImplementation(async from => {
    const key = JSON.stringify(from)
    return {
      text: kept.find(one => one.key === key)?.text,
      keep: text => void kept.push({ key, text }),
    }
  })
  // Its answer comes when the next map is awaited.
  const left = startDriver()
  await left.build(courseWithGreens(500))
  left.driver.end()
  const first = startDriver()
  await first.build(course)
  await first.worker.work()
  first.driver.end()
  expect(kept).toHaveLength(1)
  // Another version of the program builds its own.
  expect(kept[0]!.key).toContain('trace-captured-shapes')

  const { results, build, worker } = startDriver()
  await build(course)
  expect(results.map(startXs)).toEqual([[100, 200]])
  await build({ ...course, sources: courseWithGreens(100, 300).sources })
  await worker.work()
  expect(results.map(startXs)).toEqual([
    [100, 200],
    [100, 300],
  ])
})
