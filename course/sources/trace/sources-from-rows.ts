import type { Frame } from '../../geometry/frame'
import type { FailedReply } from '../document/course-failure'
import type { PreparedSources } from '../document/document'
import { prepareCourseSources } from '../document/stable-ids'
import { rowSourceProvider } from './row-source-provider'
import { traceCourse } from './trace-course'
import type { CourseRows, TraceInput } from './trace-input'

export type CourseSources = { sources: PreparedSources; frame: Frame }

/** What the page asks for; a worker gets it as its one message. */
export type CourseSourcesRequest = {
  doc: { courseId: string; input: TraceInput }
  shapes: CourseRows
}

/** The worker's one reply. Parsing one text is faster than copying a million small objects. */
export type CourseSourcesReply = { json: string } | FailedReply

export async function sourcesFromRows(
  courseId: string,
  input: TraceInput,
  rows: CourseRows,
): Promise<CourseSources> {
  const traced = { ...input, holes: [], rawHeightmapUrl: null }
  return prepareCourseSources(courseId, input, await traceCourse(traced, rowSourceProvider(rows)))
}
