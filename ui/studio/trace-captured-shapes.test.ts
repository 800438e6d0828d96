import { afterEach, expect, test, vi } from 'vitest'
import { failureReason } from '../../course/sources/document/course-failure'
import type { CourseRows, TraceInput } from '../../course/sources/trace/trace-input'
import { traceCapturedShapes } from './trace-captured-shapes'

const doc = {
  courseId: 'c',
  input: {
    center: [9, 49],
    canvasSize: 1000,
    outerCanvasSize: 2000,
    osmShiftMeters: null,
  } satisfies TraceInput,
}
const shapes: CourseRows = { parkingTiers: [], rocks: [], treeTiles: [], treeStores: [] }

/** A worker that does one thing when it is asked. */
function stubWorker(answer: (worker: Worker) => void) {
  const terminate = vi.fn()
  class StubWorker {
    terminate = terminate
    postMessage(request: unknown) {
      expect(request).toEqual({ doc, shapes })
      queueMicrotask(() => answer(this as unknown as Worker))
    }
  }
  vi.stubGlobal('Worker', StubWorker)
  return terminate
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a course is traced in a worker of its own, which is ended after its reply', async () => {
  const live = { sources: { version: 1 }, frame: {} }
  const terminate = stubWorker(worker =>
    worker.onmessage!({ data: { json: JSON.stringify({ live }) } } as MessageEvent),
  )
  expect(await traceCapturedShapes(doc, shapes)).toEqual({ sources: live.sources, live })
  expect(terminate).toHaveBeenCalledOnce()
})

test.each([
  {
    failure: 'a failed trace',
    answer: (worker: Worker) => worker.onmessage!({ data: { error: 'bad row' } } as MessageEvent),
    message: 'bad row',
  },
  {
    failure: 'a broken worker',
    answer: (worker: Worker) => worker.onerror!({ message: 'out of memory' } as ErrorEvent),
    message: 'out of memory',
  },
  {
    failure: 'a worker that breaks without a word',
    answer: (worker: Worker) => worker.onerror!({} as ErrorEvent),
    message: "The course's map could not be read",
  },
])('$failure reaches the caller, and the worker is ended', async ({ answer, message }) => {
  const terminate = stubWorker(answer)
  await expect(traceCapturedShapes(doc, shapes)).rejects.toThrow(message)
  expect(terminate).toHaveBeenCalledOnce()
})

test('why a course cannot be read arrives as the worker named it', async () => {
  const reply = { error: 'Prepared sources: duplicate_unit (g)', code: 'damaged-course' }
  stubWorker(worker => worker.onmessage!({ data: reply } as MessageEvent))
  const failure = await traceCapturedShapes(doc, shapes).catch(error => error)
  expect(failureReason(failure)).toBe('damaged-course')
})

test('a trace that nobody waits for any more ends its worker', async () => {
  const left = new AbortController()
  const terminate = stubWorker(() => left.abort())
  await expect(traceCapturedShapes(doc, shapes, left.signal)).rejects.toThrow('aborted')
  expect(terminate).toHaveBeenCalledOnce()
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
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.stubGlobal('Worker', Worker)
  const { sources, live } = await traceCapturedShapes(doc, shapes)
  expect(sources).toBe(live.sources)
  expect(live).toMatchObject({ sources: { version: 1 }, frame: { canvasSize: 1000 } })
})
