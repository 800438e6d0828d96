import { CourseFailureError } from '../../course/sources/document/course-failure'
import type { StoredScenery } from '../../course/sources/map/scenery'
import type {
  CourseSources,
  CourseSourcesReply,
} from '../../course/sources/trace/sources-from-rows'
import type { SharedShape, UnreadyShapes } from '../../server/types/directory-course'
import type { CourseSourcesRequest } from '../../workers/course-sources'
import { catchUpMs, keptAnswer } from '../frame/kept-answers'
import { startWorker } from '../frame/start-worker'

export type TracedCourse = {
  state: 'ready'
  trace: CourseSources
  scenery: StoredScenery | null
  /** By point list, what other courses draw too. */
  sharedShapes: Readonly<Record<string, SharedShape>>
  /** All of this as its worker wrote it, to be handed on: a text is passed to a worker at once. */
  traceText?: string
  /** Tells its text from all others. */
  traceKey?: string
}

/** Started before it is needed, or left from the last trace, which the next can take over much of. */
let waiting: Worker | null = null
let studios = 0

/** Keeps a worker ready for as long as the studio is open: until the answer is called. */
export function keepTracer(): () => void {
  studios++
  waiting ??= startTracer()
  return () => {
    if (--studios > 0) return
    waiting?.terminate()
    waiting = null
  }
}

function startTracer(): Worker | null {
  const worker = startWorker(
    () =>
      new Worker(new URL('../../workers/course-sources.ts', import.meta.url), { type: 'module' }),
  )
  if (worker) {
    worker.onerror = () => {
      // Its program did not load, and would not answer.
      if (waiting === worker) waiting = null
    }
  }
  return worker
}

/** Traces a course from what the server has captured, beside the page wherever workers can start. */
export async function traceCapturedShapes(
  request: CourseSourcesRequest,
  signal?: AbortSignal,
): Promise<TracedCourse | UnreadyShapes> {
  signal?.throwIfAborted()
  const worker = waiting ?? startTracer()
  waiting = null
  if (!worker) {
    // Few pages ever need it, so they do not load it with the rest.
    const { traceShapes } = await import('../../course/sources/trace/sources-from-rows')
    const { doc, shapes } = request
    return (await traceShapes(doc, await shapes.text())) as TracedCourse | UnreadyShapes
  }
  const { key, text, keep } = await keptTrace(request)
  const traceText = text ?? (await thenWaiting(worker, traceInWorker(worker, request, signal)))
  const traced: TracedCourse | UnreadyShapes = JSON.parse(traceText)
  if (traced.state !== 'ready') return traced
  if (text) thenWaiting(worker, traceLater(worker, request)).catch(() => {})
  else void keep(traceText)
  return { ...traced, traceText, traceKey: key }
}

/** Once it has traced a course, a worker waits for its next version. */
async function thenWaiting<Traced>(worker: Worker, tracing: Promise<Traced>): Promise<Traced> {
  const traced = await tracing.catch(failure => {
    worker.terminate()
    throw failure
  })
  if (studios > 0 && !waiting) waiting = worker
  else worker.terminate()
  return traced
}

/** What was kept is traced all the same: the course's next version takes over much of what that leaves. */
async function traceLater(worker: Worker, request: CourseSourcesRequest) {
  await new Promise(resolve => setTimeout(resolve, catchUpMs))
  if (studios > 0) await traceInWorker(worker, request)
}

function keptTrace({ doc: { courseId, input }, shapes }: CourseSourcesRequest) {
  // The heightmap's address is signed anew with every answer of the server, and no trace reads it.
  const asked = JSON.stringify([courseId, { ...input, rawHeightmapUrl: null }])
  return keptAnswer(import.meta.url, [asked, shapes])
}

async function traceInWorker(
  worker: Worker,
  request: CourseSourcesRequest,
  signal?: AbortSignal,
): Promise<string> {
  let stop: (() => void) | undefined
  try {
    signal?.throwIfAborted()
    const reply = await new Promise<CourseSourcesReply>((resolve, reject) => {
      const fail = (message?: string) =>
        reject(new Error(message || "The course's map could not be read"))
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = ({ message }) => fail(message)
      worker.onmessageerror = () => fail()
      stop = () => reject(signal?.reason)
      signal?.addEventListener('abort', stop)
      worker.postMessage(request)
    })
    if ('error' in reply) throw new CourseFailureError(reply)
    return reply.json
  } finally {
    if (stop) signal?.removeEventListener('abort', stop)
  }
}
