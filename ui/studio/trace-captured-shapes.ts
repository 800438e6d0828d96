import { CourseFailureError } from '../../course/sources/document/course-failure'
import type {
  CourseSources,
  CourseSourcesReply,
  CourseSourcesRequest,
} from '../../course/sources/trace/sources-from-rows'
import { startWorker } from './start-worker'

export type TracedCourse = { sources: CourseSources['sources']; live: CourseSources }

const texts = new WeakMap<CourseSources, string>()

/** The trace as its worker wrote it, to be handed on: a text is passed to a worker at once. */
export const textOfTrace = (live: CourseSources): string | undefined => texts.get(live)

/** Traces a course from its stored rows, beside the page wherever workers can start. */
export async function traceCapturedShapes(
  doc: CourseSourcesRequest['doc'],
  shapes: CourseSourcesRequest['shapes'],
  signal?: AbortSignal,
): Promise<TracedCourse> {
  signal?.throwIfAborted()
  const worker = startWorker(
    () =>
      new Worker(new URL('../../workers/course-sources.ts', import.meta.url), { type: 'module' }),
  )
  const live = await (worker
    ? traceInWorker(worker, { doc, shapes }, signal)
    : traceInPage(doc, shapes))
  return { sources: live.sources, live }
}

async function traceInPage(
  { courseId, input }: CourseSourcesRequest['doc'],
  shapes: CourseSourcesRequest['shapes'],
): Promise<CourseSources> {
  // Few pages ever need it, so they do not load it with the rest.
  const { sourcesFromRows } = await import('../../course/sources/trace/sources-from-rows')
  return sourcesFromRows(courseId, input, shapes)
}

async function traceInWorker(
  worker: Worker,
  request: CourseSourcesRequest,
  signal?: AbortSignal,
): Promise<CourseSources> {
  let stop: (() => void) | undefined
  try {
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
    const { live }: { live: CourseSources } = JSON.parse(reply.json)
    texts.set(live, reply.json)
    return live
  } finally {
    if (stop) signal?.removeEventListener('abort', stop)
    worker.terminate()
  }
}
