/** What the guide hands to the step that it shows. */
import type { GuideStep } from '../../course/draft/steps/studio-steps'
import type { PreviewLook } from './guide/game-link'
import type { CourseMapEditor } from './map/course-map-editor'

export type StepBodyProps = {
  directoryId: string
  step: GuideStep
  /** Those of this course. */
  steps: readonly GuideStep[]
  /** Without `doc` and `shapes` while they are on their way: a step that needs them says so itself. */
  course: CourseMapEditor
  /** Says what is still to do here; null when nothing is. */
  block(reason: string | null): void
  openStep(id: string): void
  previewLook: PreviewLook
}
