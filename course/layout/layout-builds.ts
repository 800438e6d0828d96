/**
 * Builds the layout of one course after another, as messages ask for it. The layout worker is a
 * thin door to this; a page without workers calls `buildLayout` itself.
 */

import type { Line } from '../geometry/point'
import { applySourceEdits } from '../sources/document/apply-source-edits'
import {
  type CourseFailure,
  type FailedReply,
  failedReply,
} from '../sources/document/course-failure'
import { type DecodeMemory, newDecodeMemory } from '../sources/document/decode-sources'
import type { PreparedSources, SourceEdit } from '../sources/document/prepared-sources'
import type { OsmGolf } from '../sources/map/map-context'
import type { CanvasHeightmap } from '../sources/terrain/canvas-heightmap'
import { type CourseGround, groundHeightmap } from '../sources/terrain/ground-heightmap'
import type { TraceInput } from '../sources/trace/trace-input'
import { LayerMemory } from './layer-memory'
import type { HoleLayout, LayoutDocument } from './layout-document'
import { LayoutDiffer, type LayoutPatch } from './layout-patch'
import { decodeForLayout, layoutOfDecoded, type NativeGround } from './project-sources'

export interface BuildCourse {
  sources: PreparedSources
  input: TraceInput
  layouts: HoleLayout[] | null
  ground: CourseGround | null
  yardFences: Line[]
}

export interface CourseMessage {
  /** Of a new version, the sources alone are new. Later patches build on those before. */
  type: 'course' | 'new-version'
  /** A new one for every course that is shown. */
  courseKey: number
  course: BuildCourse
}

export interface BuildMessage {
  type: 'build'
  courseKey: number
  seq: number
  ops: SourceEdit[]
  ground?: NativeGround
}

export interface BuildReply {
  seq: number
  courseKey: number
  patch: LayoutPatch | null
  error: string | null
  /** Of the error, where it has one. */
  code?: CourseFailure
  /** The golf surfaces, when they are not those of the reply before. */
  golfJson?: string
}

export type LayoutBuild =
  | { layout: LayoutDocument; golf: OsmGolf | null; error: null; code?: undefined }
  | ({ layout: null; golf: null } & FailedReply)

interface CourseMemory {
  heightmap?: { value: CanvasHeightmap | undefined }
  decoded: DecodeMemory
  layers: LayerMemory
}

/** What one build of a course leaves to the next. */
const memories = new WeakMap<BuildCourse, CourseMemory>()

const newMemory = (): CourseMemory => ({ decoded: newDecodeMemory(), layers: new LayerMemory() })

function memoryOf(course: BuildCourse): CourseMemory {
  const memory = memories.get(course) ?? newMemory()
  memories.set(course, memory)
  return memory
}

export function buildLayout(
  course: BuildCourse,
  edits: readonly SourceEdit[],
  nativeGround?: NativeGround,
): LayoutBuild {
  try {
    const sources = edits.length > 0 ? applySourceEdits(course.sources, [...edits]) : course.sources
    const memory = memoryOf(course)
    const decoded = decodeForLayout(sources, memory.decoded)
    const golf = (decoded.prepared.osmGolf as OsmGolf | null | undefined) ?? null
    const { input, layouts, yardFences } = course
    memory.heightmap ??= {
      value: course.ground ? groundHeightmap(course.ground, input) : undefined,
    }
    const heightmap = memory.heightmap.value
    const options = { memory: memory.layers }
    const settings = { input, layouts, nativeGround, yardFences, heightmap, options }
    return { layout: layoutOfDecoded(sources, decoded, settings), golf, error: null }
  } catch (error) {
    // It may have stopped halfway through what it keeps for the next one.
    const { heightmap } = memoryOf(course)
    memories.set(course, { ...newMemory(), heightmap })
    return { layout: null, golf: null, ...failedReply(error) }
  }
}

/** Holds one course and answers every build asked of it with what changed since the last. */
export class LayoutBuilds {
  #held: CourseMessage | undefined
  #golfJson: string | undefined
  #isNewVersion = false
  readonly #differ = new LayoutDiffer()

  receive(message: CourseMessage | BuildMessage): BuildReply | undefined {
    if (message.type !== 'build') {
      this.#isNewVersion = message.type === 'new-version'
      if (this.#held && this.#isNewVersion) {
        memories.set(message.course, memoryOf(this.#held.course))
      } else {
        this.#golfJson = undefined
        this.#differ.reset()
      }
      this.#held = message
      return undefined
    }
    const { courseKey, seq, ops, ground } = message
    if (!this.#held || this.#held.courseKey !== courseKey) return undefined
    const { layout, golf, ...failure } = buildLayout(this.#held.course, ops, ground)
    if (!layout) return { seq, courseKey, patch: null, ...failure }
    const patch = this.#differ.diff(layout, this.#isNewVersion)
    this.#isNewVersion = false
    const reply: BuildReply = { seq, courseKey, patch, error: null }
    const golfJson = JSON.stringify(golf)
    if (golfJson !== this.#golfJson) reply.golfJson = this.#golfJson = golfJson
    return reply
  }
}
