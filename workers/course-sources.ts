/** Traces courses beside the page, one after another. */
import { failedReply } from '../course/sources/document/course-failure'
import { type CourseSourcesReply, traceShapes } from '../course/sources/trace/sources-from-rows'
import type { TraceMemory } from '../course/sources/trace/trace-course'
import type { TraceInput } from '../course/sources/trace/trace-input'

export type CourseSourcesRequest = {
  doc: { courseId: string; input: TraceInput }
  /** The server's answer. */
  shapes: Blob
}

const memory: TraceMemory = {}

self.onmessage = async ({ data }: MessageEvent<CourseSourcesRequest>) => {
  self.postMessage(await answer(data))
  memory.keepMap?.()
}

async function answer({ doc, shapes }: CourseSourcesRequest): Promise<CourseSourcesReply> {
  try {
    return { json: JSON.stringify(await traceShapes(doc, await shapes.text(), memory)) }
  } catch (error) {
    return failedReply(error)
  }
}
