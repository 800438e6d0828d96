/** All that the map of a course is made from, or why it is not there yet. */
import type { PreparedSources } from '../../../course/sources/document/document'
import type { StoredScenery } from '../../../course/sources/map/scenery'
import type { CourseSources } from '../../../course/sources/trace/sources-from-rows'
import type {
  CaptureProgress,
  ReadyEditorRecord,
  SharedShape,
} from '../../../server/types/directory-course'

export type ReadyCourseEditorDoc = ReadyEditorRecord & {
  sources: PreparedSources
  /** The whole trace, as the server knows the course. */
  live: CourseSources
  /** By point list, what other courses draw too. */
  sharedShapes: Readonly<Record<string, SharedShape>>
  scenery: StoredScenery | null
}

export type CourseEditorDoc =
  | ReadyCourseEditorDoc
  | { state: 'capturing'; courseId: string; progress?: CaptureProgress }
  /** `terrain_not_built`, `no_footprint` or a sentence of the server. */
  | { state: 'waiting'; courseId: string; reason?: string }
  | { state: 'failed'; courseId: string; reason?: string }
