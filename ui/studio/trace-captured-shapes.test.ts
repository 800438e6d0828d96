import { afterEach, expect, test, vi } from 'vitest'
import { failureReason } from '../../course/sources/document/course-failure'
import type { TraceInput } from '../../course/sources/trace/trace-input'
import { keepTracer, traceCapturedShapes } from './trace-captured-shapes'

const doc = {
  courseId: 'c',
  input: {
    center: [9, 49],
    canvasSize: 1000,
    outerCanvasSize: 2000,
    osmShiftMeters: null,
  } satisfies TraceInput,
}
const captured = {
  state: 'ready',
  scenery: null,
  sharedShapes: {},
  parkingTiers: [],
  rocks: [],
  treeTiles: [],
  treeStores: [],
}
const request = { doc, shapes: new Blob([JSON.stringify(captured)]) }

/** A worker that does one thing when it is asked. */
function stubWorker(answer: (worker: Worker) => void) {
  const terminate = vi.fn()
  class StubWorker {
    terminate = terminate
    postMessage(asked: unknown) {
      expect(asked).toBe(request)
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

const traced = { state: 'ready', trace: { sources: { version: 1 }, frame: {} } }
const answerTraced = (worker: Worker) =>
  worker.onmessage!({ data: { json: JSON.stringify(traced) } } as MessageEvent)

test('a worker traces one course after another for as long as the studio is open', async () => {
  const terminate = stubWorker(answerTraced)
  expect(await traceCapturedShapes(request)).toMatchObject(traced)
  expect(terminate).toHaveBeenCalledOnce()

  const close = keepTracer()
  await traceCapturedShapes(request)
  await traceCapturedShapes(request)
  expect(terminate).toHaveBeenCalledOnce()
  close()
  expect(terminate).toHaveBeenCalledTimes(2)
})

test('a trace that the studio was left with ends its worker', async () => {
  const terminate = stubWorker(answerTraced)
  const close = keepTracer()
  const trace = traceCapturedShapes(request)
  close()
  await trace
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
  await expect(traceCapturedShapes(request)).rejects.toThrow(message)
  expect(terminate).toHaveBeenCalledOnce()
})

test('why a course cannot be read arrives as the worker named it', async () => {
  const reply = { error: 'Prepared sources: duplicate_unit (g)', code: 'damaged-course' }
  stubWorker(worker => worker.onmessage!({ data: reply } as MessageEvent))
  const failure = await traceCapturedShapes(request).catch(error => error)
  expect(failureReason(failure)).toBe('damaged-course')
})

test('a trace that nobody waits for any more ends its worker', async () => {
  const left = new AbortController()
  const terminate = stubWorker(() => left.abort())
  await expect(traceCapturedShapes(request, left.signal)).rejects.toThrow('aborted')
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
  expect(await traceCapturedShapes(request)).toMatchObject({
    trace: { sources: { version: 1 }, frame: { canvasSize: 1000 } },
  })
})
