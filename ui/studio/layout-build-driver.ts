import { type BuildCourse, type BuildReply, buildLayout } from '../../course/layout/layout-builds'
import type { LayoutDocument } from '../../course/layout/layout-document'
import { mergeBuildPatch } from '../../course/layout/layout-patch'
import type { NativeGround } from '../../course/layout/project-sources'
import { type CourseFailure, failedReply } from '../../course/sources/document/course-failure'
import type { SourceEdit } from '../../course/sources/document/prepared-sources'
import { diffSources } from '../../course/sources/document/sources-update'
import type { OsmGolf } from '../../course/sources/map/map-context'
import type { LayoutRequest as LayoutMessage, LayoutReply } from '../../workers/course-map'
import { type Content, keptMap } from '../frame/kept-maps'
import { latestTrace, mapWorker } from './trace-captured-shapes'

export interface LayoutRequest {
  course: BuildCourse
  edits: SourceEdit[]
  ground: NativeGround
}

export interface LayoutResult {
  /** What it was built for; the very object that was asked with. */
  request: LayoutRequest
  shapes: LayoutDocument | null
  golf: OsmGolf | null
  error: string | null
  /** That of the `error`, where it has one. */
  code?: CourseFailure
}

const isSameBut = (changed: keyof BuildCourse, before: BuildCourse, after: BuildCourse) =>
  (Object.keys(after) as (keyof BuildCourse)[]).every(
    key => key === changed || before[key] === after[key],
  )

/** A course that was read earlier than the latest trace is made from its own sources alone. */
function madeFrom({ course, edits, ground: nativeGround }: LayoutRequest): Content[] {
  const trace = latestTrace()
  const { sources, ground, ...around } = course
  const tiles = ground && 'tiles' in ground ? ground.tiles : []
  const heights = ground && 'raw' in ground ? [ground.raw] : tiles.map(({ bytes }) => bytes)
  const update = diffSources(trace.sources, sources)
  const rest = JSON.stringify([update, around, edits, nativeGround, tiles.map(({ key }) => key)])
  return [...trace.from, rest, ...heights]
}

// Shared by all drivers of the page, so that no key ever comes again.
let lastCourseKey = 0

/**
 * Has course layouts built beside the page, or in it where workers cannot start. Only the newest
 * request is answered. Every reply is merged all the same: each tells what changed since the one
 * before.
 */
export class LayoutBuildDriver {
  #worker = mapWorker()
  #course: BuildCourse | undefined
  #courseKey = 0
  #seq = 0
  #latest: LayoutRequest | undefined
  #merged: LayoutDocument | undefined
  /** The last build whose patch is in it. */
  #mergedSeq = 0
  #golf: OsmGolf | null = null
  /** The first build of a course, unless an earlier page has kept the same. */
  #unkept: { seq: number; keep(json: string): void } | undefined
  #asked = Promise.resolve()
  readonly #ended = new AbortController()

  constructor(private readonly onResult: (result: LayoutResult) => void) {
    const { signal } = this.#ended
    const hear = ({ data }: MessageEvent<LayoutReply>) => {
      if (data.courseKey !== this.#courseKey) return
      this.#receive(data)
      if (data.seq && data.seq === this.#unkept?.seq) this.#unkept.keep(data.json)
    }
    this.#worker?.addEventListener('message', hear, { signal })
    this.#worker?.addEventListener('error', () => this.#withoutWorker(), { signal })
  }

  build(request: LayoutRequest): void {
    if (this.#ended.signal.aborted) return
    this.#latest = request
    this.#asked = this.#asked.then(() => this.#ask(request))
  }

  async #ask(request: LayoutRequest): Promise<void> {
    const { course, edits: ops, ground } = request
    // An answer on its way is dropped with its course key, and later patches would build on it: so all is built anew.
    const before = this.#seq === this.#mergedSeq ? this.#course : undefined
    const isNew = course !== this.#course
    const isOpening = isNew && !(before && isSameBut('sources', before, course))
    const kept = isOpening && this.#worker ? await keptMap(madeFrom(request)) : undefined
    // A newer request has been made, or will be.
    if (request !== this.#latest) return
    if (!this.#worker) {
      this.#buildHere(request)
      return
    }
    if (isNew) this.#courseKey = ++lastCourseKey
    if (isOpening) {
      this.#merged = undefined
      this.#golf = null
    }
    this.#course = course
    const [courseKey, seq] = [this.#courseKey, ++this.#seq]
    const { sources, ...around } = course
    this.#worker.postMessage({
      type: 'build',
      courseKey,
      seq,
      ops,
      ground,
      isKept: kept?.text !== undefined,
      ...(isNew && { sources: diffSources(latestTrace().sources, sources) }),
      ...(isOpening && { around }),
    } satisfies LayoutMessage)
    if (kept?.text) this.#receive({ seq, json: kept.text })
    else if (kept) this.#unkept = { seq, keep: kept.keep }
  }

  /** For good. */
  end(): void {
    this.#ended.abort()
    this.#course = undefined
    this.#latest = undefined
  }

  #withoutWorker(): void {
    this.#worker = null
    if (this.#latest) this.#buildHere(this.#latest)
  }

  #receive({ seq, json }: Pick<LayoutReply, 'seq' | 'json'>): void {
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
