/** What the guide hands to the step that it shows. */
import type { GuideStep } from '../../course/draft/studio-steps'
import type { PreviewLook } from './guide/game-link'
import type { CourseMapEditor } from './map/course-map-editor'

export type StepBodyProps = {
  directoryId: string
  step: GuideStep
  /** Those of this course. */
  steps: readonly GuideStep[]
  /** Its `doc` and `shapes` are there when the row says `needsMap`. */
  course: CourseMapEditor
  /** Finishes the step and opens the next. */
  done(): void
  /** Says what is still to do here; null when nothing is. */
  block(reason: string | null): void
  openStep(id: string): void
  /** An undo of the step's own, which comes before the map's; null when the step is left. */
  onUndoChange(undo: StepUndo | null): void
  previewLook: PreviewLook
}

/** `undo` and `redo` act on the newest edits, whenever they are called. */
export type StepUndo = {
  can: boolean
  canRedo: boolean
  undo(): void
  redo(): void
}
