/** Reads a course's map beside the page: traces it, and builds its layout from that. */
import { type BuildCourse, type BuildMessage, LayoutBuilds } from '../course/layout/layout-builds'
import { type FailedReply, failedReply } from '../course/sources/document/course-failure'
import {
  noSources,
  type SourcesUpdate,
  sourcesUpdate,
  updatedSources,
} from '../course/sources/document/sources-update'
import { type TracedShapes, traceShapes } from '../course/sources/trace/sources-from-rows'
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
/** The latest trace and layout, also where the page was told only what has changed: it keeps them. */
export type WholeMap = {
  trace?: Pick<TraceRequest, 'traceKey'> & { whole: Blob }
  layout?: Pick<LayoutRequest, 'seq' | 'courseKey'> & { whole: Blob }
}

const memory: TraceMemory = {}
let traced: { traceKey: number; answer: TracedShapes } | undefined
const builds = new LayoutBuilds()
let course: BuildCourse | undefined
let built: BuildMessage | undefined

const unanswered: (TraceRequest | LayoutRequest)[] = []
/** What can wait leaves a page its first moments. */
const restMs = 3000

self.onmessage = ({ data }: MessageEvent<TraceRequest | LayoutRequest>) => {
  clearTimeout(rest)
  unanswered.push(data)
  if (data.isKept) setTimeout(answerAll, restMs)
  else answerAll()
}

let rest: ReturnType<typeof setTimeout> | undefined
let last = Promise.resolve()

function answerAll() {
  last = last.then(async () => {
    for (const request of unanswered.splice(0)) {
      const reply = request.type === 'trace' ? await trace(request) : build(request)
      if (!request.isKept) self.postMessage(reply)
    }
    clearTimeout(rest)
    rest = setTimeout(tellWhole, restMs)
  })
  // Its page then goes on without it.
  last.catch(self.reportError)
}

async function trace({ traceKey, isKnown, doc, shapes }: TraceRequest): Promise<TraceReply> {
  try {
    const answer = await traceShapes(doc, await shapes.text(), memory)
    if (!('trace' in answer)) return { traceKey, json: JSON.stringify(answer) }
    const before = sourcesOf(traced?.answer)
    const changes = sourcesUpdate(before, answer.trace.sources)
    answer.trace.sources = updatedSources(before, changes)
    traced = { traceKey, answer }
    return { traceKey, json: textOf(answer, isKnown ? changes : undefined) }
  } catch (error) {
    return { traceKey, ...failedReply(error) }
  }
}

const sourcesOf = (answer: TracedShapes | undefined) => answer?.trace.sources ?? noSources

function textOf(
  { trace, ...answer }: TracedShapes,
  sources = sourcesUpdate(noSources, trace.sources),
): string {
  return JSON.stringify({ ...answer, trace: { ...trace, sources } })
}

function build({ sources, around, ...message }: LayoutRequest): LayoutReply {
  const { seq, courseKey } = message
  if (sources) {
    course = { ...(around ?? course!), sources: updatedSources(sourcesOf(traced?.answer), sources) }
    builds.receive({ type: around ? 'course' : 'new-version', courseKey, course })
  }
  built = message
  return { seq, courseKey, json: answerOf(builds, message) }
}

function answerOf(builds: LayoutBuilds, message: BuildMessage): string {
  const { patch, error, code, golfJson } = builds.receive(message)!
  return JSON.stringify({ patch, error, code, golfJson })
}

function tellWhole() {
  const whole: WholeMap = {}
  if (traced) whole.trace = { traceKey: traced.traceKey, whole: new Blob([textOf(traced.answer)]) }
  if (built && course) {
    const { seq, courseKey } = built
    const anew = new LayoutBuilds()
    anew.receive({ type: 'course', courseKey, course })
    whole.layout = { seq, courseKey, whole: new Blob([answerOf(anew, built)]) }
  }
  self.postMessage(whole)
}
