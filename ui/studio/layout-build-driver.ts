import {
  type BuildCourse,
  type BuildReply,
  buildLayout,
  type LayoutBuilds,
} from '../../course/layout/layout-builds'
import { mergeBuildPatch } from '../../course/layout/layout-patch'
import type { NativeGround } from '../../course/layout/project-sources'
import type { LayoutDocument } from '../../course/layout/records'
import { type CourseFailure, failedReply } from '../../course/sources/document/course-failure'
import type { PreparedSources, SourceEdit } from '../../course/sources/document/document'
import { sourcesUpdate } from '../../course/sources/document/sources-update'
import type { OsmGolf } from '../../course/sources/map/map-context'
import { startWorker } from '../frame/start-worker'

export interface LayoutRequest {
  course: BuildCourse
  edits: SourceEdit[]
  ground: NativeGround
  /** What the course was read from, if its text is still at hand. Its record may add to that. */
  trace?: { text: string; sources: PreparedSources }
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
    if (course !== this.#course) {
      const courseKey = ++lastCourseKey
      // Of a build that is under way, the worker has told what this page will not take any more.
      const before = this.#seq === this.#mergedSeq ? this.#course : undefined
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
        }
      }
      this.#course = course
      this.#courseKey = courseKey
    }
    const seq = ++this.#seq
    this.#post({ type: 'build', courseKey: this.#courseKey, seq, ops: edits, ground })
  }

  /** For good: a worker started later would have nobody to stop it. */
  end(): void {
    this.#hasEnded = true
    this.#worker?.terminate()
    this.#course = undefined
    this.#latest = undefined
  }

  #post(message: Parameters<LayoutBuilds['receive']>[0]): void {
    this.#worker?.postMessage(message)
  }

  #startWorker(): Worker | null {
    const worker = startWorker(
      () =>
        new Worker(new URL('../../workers/editor-build.ts', import.meta.url), { type: 'module' }),
    )
    if (!worker) return null
    worker.onmessage = ({ data }: MessageEvent<BuildReply>) => this.#receive(data)
    worker.onerror = () => {
      // Its program did not load. Failures of a build come as replies.
      worker.terminate()
      if (this.#worker !== worker) return
      this.#worker = null
      if (this.#latest) this.#buildHere(this.#latest)
    }
    return worker
  }

  #receive({ courseKey, seq, patch, golfJson, ...failure }: BuildReply): void {
    if (courseKey !== this.#courseKey) return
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
