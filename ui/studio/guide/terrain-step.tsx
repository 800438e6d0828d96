import { FootprintPlacingPage } from '../../terrain/footprint/footprint-placing-page'
import type { StepBodyProps } from '../step-body-props'

/** The footprint of a course and the ground that is built on it. */
export default function TerrainStep({ directoryId, course, block }: StepBodyProps) {
  return (
    <FootprintPlacingPage
      directoryId={directoryId}
      // Until the course is built anew, its last shapes may lie on another footprint.
      courseShapes={course.building ? null : course.shapes?.features}
      courseCanvas={course.doc?.canvas}
      block={block}
    />
  )
}
