import { afterEach, expect, test, vi } from 'vitest'
import {
  type BuildCourse,
  type BuildMessage,
  type BuildReply,
  type CourseMessage,
  LayoutBuilds,
} from '../../course/layout/layout-builds'
import { encodePreparedSources } from '../../course/sources/document/encode-sources'
import { keptAnswer } from '../frame/kept-answers'
import { LayoutBuildDriver, type LayoutResult } from './layout-build-driver'

vi.mock('../frame/kept-answers', async original => ({
  ...(await original<object>()),
  keptAnswer: vi.fn(),
}))

/** As the worker posts it. */
const asMessage = ({ seq, courseKey, ...answer }: Pick<BuildReply, 'seq' | 'courseKey'>) => ({
  data: { seq, courseKey, json: JSON.stringify(answer) },
})

/** Works when told to, so that a test decides what is still under way. */
class SlowWorker {
  static running: SlowWorker[] = []
  readonly #builds = new LayoutBuilds()
  readonly #inbox: (CourseMessage | BuildMessage)[] = []
  onmessage?: (event: { data: unknown }) => void
  onerror?: () => void
  terminate = vi.fn()

  constructor() {
    SlowWorker.running.push(this)
  }

  postMessage(message: CourseMessage | BuildMessage) {
    this.#inbox.push(structuredClone(message))
  }

  lastMessage = () => this.#inbox.at(-1)!

  work() {
    for (const message of this.#inbox.splice(0)) {
      const reply = this.#builds.receive(message)
      if (reply) this.onmessage?.(asMessage(reply))
    }
  }
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  SlowWorker.running = []
})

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

function startDriver() {
  const results: LayoutResult[] = []
  const driver = new LayoutBuildDriver(result => results.push(result))
  const course = courseWithGreens(100, 200)
  return { results, driver, course }
}

test('only the newest request is answered, with the changes of those before it', () => {
  vi.stubGlobal('Worker', SlowWorker)
  const { results, driver, course } = startDriver()
  const remove = { op: 'remove', unitId: 'osmGolf.greens#0' } as const
  driver.build({ course, edits: [], ground: 'parkland' })
  driver.build({ course, edits: [remove], ground: 'parkland' })
  const [worker] = SlowWorker.running
  worker!.work()
  expect(results.map(startXs)).toEqual([[200]])
  expect(results[0]!.golf!.greens).toHaveLength(1)

  driver.build({ course, edits: [remove, remove], ground: 'parkland' })
  worker!.work()
  expect(results[1]).toMatchObject({
    shapes: null,
    golf: null,
    error: expect.stringContaining('source_unit_not_found'),
  })

  // A build of the course before is still under way.
  driver.build({ course, edits: [], ground: 'parkland' })
  driver.build({ course: courseWithGreens(300), edits: [], ground: 'parkland' })
  worker!.work()
  expect(results.slice(2).map(startXs)).toEqual([[300]])
  driver.end()
  expect(worker!.terminate).toHaveBeenCalled()
  driver.build({ course, edits: [], ground: 'parkland' })
  expect(SlowWorker.running).toHaveLength(1)
})

test('a patch that does not fit has the course built anew', () => {
  vi.stubGlobal('Worker', SlowWorker)
  const { results, driver, course } = startDriver()
  driver.build({ course, edits: [], ground: 'parkland' })
  const [worker] = SlowWorker.running
  worker!.work()
  driver.build({ course, edits: [], ground: 'parkland' })
  const lost = { features: [], order: ['unknown'], sources: [], layers: null, layouts: null }
  const { courseKey } = worker!.lastMessage()
  worker!.onmessage!(asMessage({ courseKey, seq: 2, ...{ patch: lost, error: null } }))
  expect(results).toHaveLength(1)
  worker!.work()
  expect(results.map(startXs)).toEqual([
    [100, 200],
    [100, 200],
  ])
})

test('a course that cannot be shown at all is a damaged one', () => {
  vi.stubGlobal('Worker', SlowWorker)
  const { results, driver, course } = startDriver()
  driver.build({ course, edits: [], ground: 'parkland' })
  const [worker] = SlowWorker.running
  const { courseKey } = worker!.lastMessage()
  worker!.onmessage!(
    asMessage({ courseKey, seq: 1, ...{ patch: { features: null }, error: null } }),
  )
  expect(results[0]!.code).toBe('damaged-course')
})

test('without workers, and when the worker breaks, the page builds itself', () => {
  vi.stubGlobal('Worker', undefined)
  const { results, driver, course } = startDriver()
  driver.build({ course, edits: [], ground: 'parkland' })
  expect(results.map(startXs)).toEqual([[100, 200]])

  vi.stubGlobal('Worker', SlowWorker)
  const broken = startDriver()
  broken.driver.build({ course: broken.course, edits: [], ground: 'parkland' })
  SlowWorker.running[0]!.onerror!()
  expect(broken.results.map(startXs)).toEqual([[100, 200]])
})

test('a course is built from its trace, with what its record adds to that', () => {
  vi.stubGlobal('Worker', SlowWorker)
  const { results, driver, course } = startDriver()
  const { sources } = courseWithGreens(100)
  const trace = { text: JSON.stringify({ trace: { sources } }), sources }
  driver.build({ course, edits: [], ground: 'parkland', trace })
  SlowWorker.running[0]!.work()
  expect(results.map(startXs)).toEqual([[100, 200]])
})

test('a map that an earlier page has built shows at once, and its next version builds on it', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', SlowWorker)
  const kept = new Map<string, string>()
  vi.mocked(keptAnswer).mockImplementation(async (_program, from) => {
    const key = JSON.stringify(from)
    return { key, text: kept.get(key), keep: async text => void kept.set(key, text) }
  })
  const { sources } = courseWithGreens(100)
  const trace = { text: JSON.stringify({ trace: { sources } }), key: 'trace', sources }
  const open = async () => {
    const { results, driver, course } = startDriver()
    driver.build({ course, edits: [], ground: 'parkland', trace })
    await vi.advanceTimersByTimeAsync(10)
    return { results, driver, course, worker: SlowWorker.running.at(-1)! }
  }
  const first = await open()
  first.worker.work()
  await vi.advanceTimersByTimeAsync(10)
  expect(kept.size).toBe(1)

  const again = await open()
  expect(again.results.map(startXs)).toEqual([[100, 200]])
  await vi.advanceTimersByTimeAsync(60_000)
  again.worker.work()
  expect(again.results).toHaveLength(1)
  const course = { ...again.course, sources: courseWithGreens(100, 300).sources }
  again.driver.build({ course, edits: [], ground: 'parkland' })
  again.worker.work()
  expect(again.results.map(startXs)).toEqual([
    [100, 200],
    [100, 300],
  ])
})
