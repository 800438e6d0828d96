/** Traces courses from what the server has captured, beside the page wherever workers can start. */
import { CourseFailureError } from '../../course/sources/document/course-failure'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { applySourcesUpdate, noSources } from '../../course/sources/document/sources-update'
import type { StoredScenery } from '../../course/sources/map/scenery'
import type { CourseSources } from '../../course/sources/trace/sources-from-rows'
import type { SharedShape, UnreadyShapes } from '../../server/types/directory-course'
import type { TraceReply, TraceRequest } from '../../workers/course-map'
import { type Content, keptMap } from '../frame/kept-maps'
import { startWorker } from '../frame/start-worker'

export type TracedCourse = {
  state: 'ready'
  trace: CourseSources
  scenery: StoredScenery | null
  /** By point list, what other courses draw too. */
  sharedShapes: Readonly<Record<string, SharedShape>>
}

/** One for as long as the studio is open, as each version of a map takes over much of the last. */
let worker: Worker | null = null
let studios = 0
let traces = 0
type LatestTrace = { sources: PreparedSources; from: readonly Content[] }
const noTrace: LatestTrace = { sources: noSources, from: [import.meta.url] }
/** What the worker has traced last, and from what. None while that may be something else. */
let latest = noTrace

export const latestTrace = () => latest

/** For whoever keeps it. Null where workers cannot start. */
export function mapWorker(): Worker | null {
  if (!worker) {
    worker = startWorker(
      () => new Worker(new URL('../../workers/course-map.ts', import.meta.url), { type: 'module' }),
    )
    // Its program did not load, or broke. What it can't read comes as a reply.
    worker?.addEventListener('error', endWorker)
  }
  return worker
}

function endWorker() {
  worker?.terminate()
  worker = null
  latest = noTrace
}

/** Keeps the worker ready until the answer is called. */
export function keepMapWorker(): () => void {
  studios++
  mapWorker()
  return () => {
    if (--studios === 0) endWorker()
  }
}

/** `isNewVersion` of what the page shows: no earlier page has had that. */
export async function traceCapturedShapes(
  { doc, shapes }: Pick<TraceRequest, 'doc' | 'shapes'>,
  signal?: AbortSignal,
  isNewVersion = false,
): Promise<TracedCourse | UnreadyShapes> {
  signal?.throwIfAborted()
  const leave = keepMapWorker()
  try {
    const tracer = mapWorker()
    if (!tracer) {
      // Few pages ever need it, so they do not load it with the rest.
      const { traceShapes } = await import('../../course/sources/trace/sources-from-rows')
      return (await traceShapes(doc, await shapes.text())) as TracedCourse | UnreadyShapes
    }
    const from = traceFrom(doc, shapes)
    const kept = isNewVersion ? undefined : await keptMap(from)
    const known = isNewVersion ? latest : noTrace
    latest = noTrace
    const traceKey = ++traces
    const request = { type: 'trace', traceKey, isKnown: known !== noTrace, doc, shapes } as const
    let json = kept?.text
    if (json) tracer.postMessage({ ...request, isKept: true })
    else {
      json = await replyOf(tracer, request, signal)
      kept?.keep(json)
    }
    const traced = JSON.parse(json)
    if (traced.state !== 'ready') return traced
    const sources = applySourcesUpdate(known.sources, traced.trace.sources)
    if (traceKey === traces) latest = { sources, from }
    return { ...traced, trace: { ...traced.trace, sources } }
  } finally {
    leave()
  }
}

function traceFrom({ courseId, input }: TraceRequest['doc'], shapes: Blob): Content[] {
  // The heightmap's address is signed anew with every answer of the server, and no trace reads it.
  const asked = JSON.stringify([courseId, { ...input, rawHeightmapUrl: null }])
  // A build names this program after its code, and after that of the worker.
  return [import.meta.url, asked, shapes]
}

async function replyOf(
  tracer: Worker,
  request: TraceRequest,
  signal: AbortSignal | undefined,
): Promise<string> {
  const done = new AbortController()
  const until = { signal: done.signal }
  try {
    const reply = await new Promise<TraceReply>((resolve, reject) => {
      const fail = ({ message }: Partial<ErrorEvent>) =>
        reject(new Error(message || "The course's map could not be read"))
      const hear = ({ data }: MessageEvent<TraceReply>) =>
        data.traceKey === request.traceKey && resolve(data)
      tracer.addEventListener('message', hear, until)
      tracer.addEventListener('error', fail, until)
      tracer.addEventListener('messageerror', () => fail({}), until)
      signal?.addEventListener('abort', () => reject(signal.reason), until)
      tracer.postMessage(request)
    })
    if ('error' in reply) throw new CourseFailureError(reply)
    return reply.json
  } finally {
    done.abort()
  }
}
