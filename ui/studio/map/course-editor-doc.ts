/** All that the map of a course is made from, or why it is not there yet. */
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import type { CaptureProgress, ReadyEditorRecord } from '../../../server/types/directory-course'
import type { TracedCourse } from '../trace-captured-shapes'

export type ReadyCourseEditorDoc = ReadyEditorRecord &
  Omit<TracedCourse, 'state'> & {
    /** With the pictures that players have added. */
    sources: PreparedSources
  }

export type CourseEditorDoc =
  | ReadyCourseEditorDoc
  | { state: 'capturing'; courseId: string; progress?: CaptureProgress }
  /** `terrain_not_built`, `no_footprint` or a sentence of the server. */
  | { state: 'waiting'; courseId: string; reason?: string }
  | { state: 'failed'; courseId: string; reason?: string }
