/** Traces a course beside the page: one request, one reply. The page ends the worker after it. */
import { failedReply } from '../course/sources/document/course-failure'
import {
  type CourseSourcesReply,
  type CourseSourcesRequest,
  sourcesFromRows,
} from '../course/sources/trace/sources-from-rows'

self.onmessage = async ({ data }: MessageEvent<CourseSourcesRequest>) => {
  self.postMessage(await answer(data))
}

async function answer(request: CourseSourcesRequest): Promise<CourseSourcesReply> {
  try {
    const { doc, shapes } = request
    const live = await sourcesFromRows(doc.courseId, doc.input, shapes)
    return { json: JSON.stringify({ live }) }
  } catch (error) {
    return failedReply(error)
  }
}
