import {
  type BuildCourse,
  type BuildReply,
  buildLayout,
  type LayoutMessage,
} from '../../course/layout/layout-builds'
import { mergeBuildPatch } from '../../course/layout/layout-patch'
import type { NativeGround } from '../../course/layout/project-sources'
import type { LayoutDocument } from '../../course/layout/records'
import { type CourseFailure, failedReply } from '../../course/sources/document/course-failure'
import type { PreparedSources, SourceEdit } from '../../course/sources/document/document'
import { sourcesUpdate } from '../../course/sources/document/sources-update'
import type { OsmGolf } from '../../course/sources/map/map-context'
import type { LayoutReply } from '../../workers/editor-build'
import { catchUpMs, type KeptAnswer, keptAnswer } from '../frame/kept-answers'
import { startWorker } from '../frame/start-worker'

export interface LayoutRequest {
  course: BuildCourse
  edits: SourceEdit[]
  ground: NativeGround
  /** What the course was read from, if its text is still at hand. Its record may add to that. */
  trace?: { text: string; key?: string; sources: PreparedSources }
}

export interface LayoutResult {
  /** What it was built for; the very object that was asked with. */
  request: LayoutRequest
  shapes: LayoutDocument | null
  golf: OsmGolf | null
  error: string | null
  /** Of the error, where it has one. */
  code?: CourseFailure
}

const isSameBut = (changed: keyof BuildCourse, before: BuildCourse, after: BuildCourse) =>
  (Object.keys(after) as (keyof BuildCourse)[]).every(
    key => key === changed || before[key] === after[key],
  )

const noSources: PreparedSources = { version: 1, context: {}, units: [], pointLists: [] }

/** `asked` is all that a layout depends on, but for the heights. */
function keptLayout(ground: BuildCourse['ground'], asked: readonly unknown[]) {
  const tiles = ground && 'tiles' in ground ? ground.tiles : []
  const heights = ground && 'raw' in ground ? [ground.raw] : tiles.map(({ bytes }) => bytes)
  const text = JSON.stringify([asked, tiles.map(({ key }) => key)])
  return keptAnswer(import.meta.url, [text, ...heights])
}

// Shared by all drivers of the page, so that no key ever comes again.
let lastCourseKey = 0

/**
 * Has course layouts built beside the page, or in it where workers cannot start. Only the newest
 * request is answered. Every reply is merged all the same: each tells what changed since the one
 * before.
 */
export class LayoutBuildDriver {
  /** Started at once, so that its program is there when the first course is. */
  #worker = this.#startWorker()
  #course: BuildCourse | undefined
  #courseKey = 0
  #seq = 0
  #latest: LayoutRequest | undefined
  #merged: LayoutDocument | undefined
  /** The last build whose patch is in it. */
  #mergedSeq = 0
  #golf: OsmGolf | null = null
  #unsent: LayoutMessage[] = []
  /** The first build of a course: maybe an earlier page has had the same. */
  #opening: { seq: number; kept: Promise<KeptAnswer> } | undefined
  #hasEnded = false

  constructor(private readonly onResult: (result: LayoutResult) => void) {}

  build(request: LayoutRequest): void {
    if (this.#hasEnded) return
    this.#latest = request
    if (!this.#worker) {
      this.#buildHere(request)
      return
    }
    const { course, edits, ground, trace } = request
    const seq = ++this.#seq
    if (course !== this.#course) {
      const courseKey = ++lastCourseKey
      // Of a build that is under way, the worker has told what this page will not take any more.
      const before = seq - 1 === this.#mergedSeq ? this.#course : undefined
      if (before && isSameBut('sources', before, course)) {
        const update = sourcesUpdate(before.sources, course.sources)
        this.#post({ type: 'update', courseKey, update })
      } else {
        this.#merged = undefined
        this.#golf = null
        const read = trace ? { ...course, sources: noSources } : course
        this.#post({ type: 'course', courseKey, course: read, trace: trace?.text })
        if (trace) {
          const update = sourcesUpdate(trace.sources, course.sources)
          this.#post({ type: 'update', courseKey, update })
          const asked = [trace.key, update, { ...read, ground: null }, edits, ground]
          if (trace.key) this.#opening = { seq, kept: keptLayout(course.ground, asked) }
        }
      }
      this.#course = course
      this.#courseKey = courseKey
    }
    const courseKey = this.#courseKey
    this.#post({ type: 'build', courseKey, seq, ops: edits, ground })
    if (this.#opening?.seq !== seq) {
      this.#send()
      return
    }
    void this.#opening.kept.then(({ text }) => {
      // The worker builds it all the same: its later answers tell only what has changed since.
      setTimeout(() => this.#send(), text ? catchUpMs : 0)
      if (text) this.#receive({ seq, courseKey, json: text })
    })
  }

  /** For good: a worker started later would have nobody to stop it. */
  end(): void {
    this.#hasEnded = true
    this.#worker?.terminate()
    this.#course = undefined
    this.#latest = undefined
  }

  #post(message: LayoutMessage): void {
    this.#unsent.push(message)
  }

  #send(): void {
    for (const message of this.#unsent.splice(0)) this.#worker?.postMessage(message)
  }

  #startWorker(): Worker | null {
    const worker = startWorker(
      () =>
        new Worker(new URL('../../workers/editor-build.ts', import.meta.url), { type: 'module' }),
    )
    if (!worker) return null
    worker.onmessage = async ({ data }: MessageEvent<LayoutReply>) => {
      this.#receive(data)
      const { seq, json } = data
      if (seq !== this.#opening?.seq) return
      const { kept } = this.#opening
      this.#opening = undefined
      if (seq !== this.#mergedSeq) return
      const { text, keep } = await kept
      if (!text) await keep(json)
    }
    worker.onerror = () => {
      // Its program did not load. Failures of a build come as replies.
      worker.terminate()
      if (this.#worker !== worker) return
      this.#worker = null
      if (this.#latest) this.#buildHere(this.#latest)
    }
    return worker
  }

  #receive({ courseKey, seq, json }: LayoutReply): void {
    if (courseKey !== this.#courseKey || seq <= this.#mergedSeq) return
    const { patch, golfJson, ...failure }: Omit<BuildReply, keyof LayoutReply> = JSON.parse(json)
    if (patch) {
      try {
        this.#merged = mergeBuildPatch(this.#merged, patch)
        this.#mergedSeq = seq
      } catch (failure) {
        this.#startOver(failure)
        return
      }
    }
    if (golfJson !== undefined) this.#golf = JSON.parse(golfJson)
    const request = this.#latest
    if (seq !== this.#seq || !request) return
    const shapes = (patch && this.#merged) ?? null
    this.onResult({ request, shapes, golf: shapes && this.#golf, ...failure })
  }

  /** Later patches build on the lost one too. The first of a course needs none before it. */
  #startOver(failure: unknown): void {
    const request = this.#latest
    if (!request) return
    const isFirst = !this.#merged
    this.#course = undefined
    if (!isFirst) this.build(request)
    else this.onResult({ request, shapes: null, golf: null, ...failedReply(failure) })
  }

  #buildHere(request: LayoutRequest): void {
    const { layout, golf, ...failure } = buildLayout(request.course, request.edits, request.ground)
    this.onResult({ request, shapes: layout, golf, ...failure })
  }
}
