import { afterEach, expect, test, vi } from 'vitest'
import { sourcesFromRows } from '../../course/sources/trace/sources-from-rows'
import { generateCourse } from '../../dev/course-rows'
import { settled, startedWorkers } from './map-worker.fixture'

const { courseId, input, rows } = generateCourse()
const golf = rows.golf!.slice(0, 40)
const bare = { ...rows, map: {}, treeTiles: [], golf }
const later = { ...bare, revision: 2, golf: golf.slice(1) }
const blobOf = (answer: object) =>
  new Blob([JSON.stringify({ state: 'ready', scenery: null, sharedShapes: {}, ...answer })])
const request = (answer: object) => ({ doc: { courseId, input }, shapes: blobOf(answer) })

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function openStudio() {
  vi.spyOn(console, 'log').mockReturnValue()
  const workers = await startedWorkers()
  const { keepMapWorker, traceCapturedShapes } = await import('./trace-captured-shapes')
  return { workers, trace: traceCapturedShapes, leave: keepMapWorker() }
}

test('a new version is told by what has changed, also when the trace before was left', async () => {
  const { workers, trace } = await openStudio()
  const [worker] = workers
  const sourcesOf = async (tracing: ReturnType<typeof trace>) => {
    await settled()
    await worker!.work()
    const traced = await tracing
    return traced.state === 'ready' ? traced.trace.sources : undefined
  }
  const wanted = async (version: typeof bare) =>
    JSON.stringify((await sourcesFromRows(courseId, input, version)).sources)

  const first = await sourcesOf(trace(request(bare)))
  expect(JSON.stringify(first)).toBe(await wanted(bare))
  const next = await sourcesOf(trace(request(later), undefined, true))
  expect(JSON.stringify(next)).toBe(await wanted(later))
  const isShared = next!.units.filter(unit => first!.units.includes(unit))
  expect(isShared.length).toBeGreaterThan(next!.units.length / 2)

  const left = new AbortController()
  const unheard = trace(request(bare), left.signal, true)
  await settled()
  left.abort()
  await expect(unheard).rejects.toThrow('aborted')
  const last = await sourcesOf(trace(request(later), undefined, true))
  expect(JSON.stringify(last)).toBe(await wanted(later))
})

test('the worker is there for as long as the studio is open or a trace goes on', async () => {
  const { workers, trace, leave } = await openStudio()
  const [worker] = workers
  const tracing = trace(request(bare))
  await settled()
  leave()
  expect(worker!.terminate).not.toHaveBeenCalled()
  await worker!.work()
  await tracing
  expect(worker!.terminate).toHaveBeenCalledOnce()
})

test('why a course cannot be read arrives as the worker named it', async () => {
  const { workers, trace } = await openStudio()
  const tracing = trace(request(bare)).catch(({ reply }) => reply.code)
  await settled()
  const { traceKey } = workers[0]!.inbox[0] as { traceKey: number }
  workers[0]!.reply({ traceKey, error: 'Prepared sources: duplicate_unit', code: 'damaged-course' })
  expect(await tracing).toBe('damaged-course')
})

test('a worker that breaks without a word ends, and the next trace gets another', async () => {
  const { workers, trace } = await openStudio()
  const tracing = trace(request(bare))
  await settled()
  workers[0]!.dispatchEvent(new Event('error'))
  await expect(tracing).rejects.toThrow("The course's map could not be read")
  expect(workers[0]!.terminate).toHaveBeenCalled()
  void trace(request(bare)).catch(() => {})
  await settled()
  expect(workers).toHaveLength(2)
})

test.each([
  { where: 'there are no workers', Worker: undefined },
  {
    where: 'none may start',
    Worker: class {
      constructor() {
        throw new Error('forbidden')
      }
    },
  },
])('the page traces the course itself where $where', async ({ Worker }) => {
  const { trace, leave } = await openStudio()
  leave()
  vi.stubGlobal('Worker', Worker)
  expect(await trace(request(bare))).toMatchObject({ trace: { sources: { version: 1 } } })
})
