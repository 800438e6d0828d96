/** Reads a course's map beside the page: traces it, and builds its layout from that. */
import { type BuildCourse, type BuildMessage, LayoutBuilds } from '../course/layout/layout-builds'
import { type FailedReply, failedReply } from '../course/sources/document/course-failure'
import {
  applySourcesUpdate,
  diffSources,
  noSources,
  type SourcesUpdate,
} from '../course/sources/document/sources-update'
import { traceShapes } from '../course/sources/trace/sources-from-rows'
import type { TraceMemory } from '../course/sources/trace/trace-course'
import type { TraceInput } from '../course/sources/trace/trace-input'

/** The page has the answer already. Further ones build on it. */
type Kept = { isKept?: boolean }

export type TraceRequest = Kept & {
  type: 'trace'
  /** A new one for each trace. */
  traceKey: number
  /** The page has the trace before this, and is told what has changed since. */
  isKnown: boolean
  doc: { courseId: string; input: TraceInput }
  /** The server's answer. */
  shapes: Blob
}

/** What it leaves out is as it was for the layout before. */
export type LayoutRequest = Kept &
  BuildMessage & {
    /** What the page has changed in the latest trace. */
    sources?: SourcesUpdate
    around?: Omit<BuildCourse, 'sources'>
  }

/** Parsing one text is faster than copying a million small objects. */
export type TraceReply = Pick<TraceRequest, 'traceKey'> & ({ json: string } | FailedReply)
export type LayoutReply = Pick<LayoutRequest, 'seq' | 'courseKey'> & { json: string }

const memory: TraceMemory = {}
let traced = noSources
const builds = new LayoutBuilds()
let course: BuildCourse | undefined

const unanswered: (TraceRequest | LayoutRequest)[] = []
/** What can wait leaves a page its first moments. */
const restMs = 3000

self.onmessage = ({ data }: MessageEvent<TraceRequest | LayoutRequest>) => {
  unanswered.push(data)
  if (data.isKept) setTimeout(answerAll, restMs)
  else answerAll()
}

let last = Promise.resolve()

function answerAll() {
  last = last.then(async () => {
    for (const request of unanswered.splice(0)) {
      const reply = request.type === 'trace' ? await trace(request) : build(request)
      if (!request.isKept) self.postMessage(reply)
    }
  })
  // Its page then goes on without it.
  last.catch(self.reportError)
}

async function trace({ traceKey, isKnown, doc, shapes }: TraceRequest): Promise<TraceReply> {
  try {
    const answer = await traceShapes(doc, await shapes.text(), memory)
    if (!('trace' in answer)) return { traceKey, json: JSON.stringify(answer) }
    const { sources, frame } = answer.trace
    const changes = diffSources(traced, sources)
    traced = applySourcesUpdate(traced, changes)
    const update = isKnown ? changes : diffSources(noSources, sources)
    return { traceKey, json: JSON.stringify({ ...answer, trace: { sources: update, frame } }) }
  } catch (error) {
    return { traceKey, ...failedReply(error) }
  }
}

function build({ sources, around, ...message }: LayoutRequest): LayoutReply {
  const { seq, courseKey } = message
  if (sources) {
    course = { ...(around ?? course!), sources: applySourcesUpdate(traced, sources) }
    builds.receive({ type: around ? 'course' : 'new-version', courseKey, course })
  }
  const { patch, error, code, golfJson } = builds.receive(message)!
  return { seq, courseKey, json: JSON.stringify({ patch, error, code, golfJson }) }
}
