/** What the studio's steps know of a course's map, and what they can do with it. */
import type { CourseStyle } from '../../../course/catalogs/look/course-look'
import type {
  GroundBlockChange,
  LayerChange,
  MapBatchChange,
} from '../../../course/draft/changes/draft-change'
import type { AlignEdits } from '../../../course/draft/content/draft-lists'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import type { OsmGolf } from '../../../course/sources/map/map-context'
import type { CaptureProgress } from '../../../server/types/directory-course'
import type { CourseTreeTiles } from '../trees/stored/tree-tiles'
import type { CourseEditorDoc, ReadyCourseEditorDoc } from './course-editor-doc'

export type CourseMapEditor = {
  state: CourseEditorDoc['state'] | 'loading' | 'error'
  /** A code such as a `CourseFailure`, or a sentence; so are the errors below. */
  reason?: string
  /** Asks for the course again, after that went wrong. */
  reload?(): void
  doc?: ReadyCourseEditorDoc
  /** While the course is captured for the first time. */
  progress?: CaptureProgress

  /** With the draft's edits; missing when one of them no longer applies. */
  sources?: PreparedSources
  golf?: OsmGolf
  /** With the draft's edits, as far as they can be built. */
  shapes?: LayoutDocument
  /** False while `shapes` are still without the newest edits, or with one that was undone. */
  isUpToDate: boolean
  /**
   * The same with edits that are filed but not shown yet. Whoever turns a gesture into edits starts
   * from these, or would undo a quick one before it.
   */
  latest(): Pick<CourseMapEditor, 'sources' | 'shapes'>
  /** As the server has the course. */
  stored?: LayoutDocument
  /** As the draft has it, and what was just submitted until the course comes with it. */
  align: AlignEdits
  /** What the draft's edits are laid over: the stored course, moved by the draft's alignment. */
  base?: { sources: PreparedSources; doc: LayoutDocument }
  /** The stored course is not built yet. It stays so after a `buildError`. */
  building: boolean
  buildError?: string
  /** Why the draft's edits do not build over the course as it is now. */
  draftError?: string
  /** Somebody deleted a shape that the draft changes. */
  isDraftPartial?: boolean

  treeTiles?: CourseTreeTiles
  treeCount?: number

  /**
   * Each call is one step to undo. False when the edits are about something that was just added: the
   * player is told, and the draft stays as it was.
   */
  apply(batch: readonly MapBatchChange[]): boolean
  applyLayer(batch: readonly LayerChange[]): boolean
  dropLayer(isGone: (change: LayerChange) => boolean): void
  applyGround(edits: readonly GroundBlockChange[]): void
  layerChanges: readonly LayerChange[]
  /** Never the same twice, also within one batch. */
  newRef(kind: 'tree' | 'rock'): string

  /** Such as "moving a tree". */
  undoWhat?: string
  redoWhat?: string

  /** As the course shows it with the draft. */
  look: CourseStyle
  /** The draft's own values. */
  lookChanges: CourseStyle
  setLook(fields: Readonly<CourseStyle>): void
}

/** With a map to work on. */
export type ReadyCourse = CourseMapEditor & Required<Pick<CourseMapEditor, 'doc' | 'shapes'>>

export const isReady = (course: CourseMapEditor): course is ReadyCourse =>
  course.doc !== undefined && course.shapes !== undefined
