import { useMemo } from 'react'
import { FootprintPlacingContext } from '../../terrain/footprint/footprint-placing-context'
import { FootprintPlacingPage } from '../../terrain/footprint/footprint-placing-page'
import type { StepBodyProps } from './step-bodies'

/** The footprint of a course and the ground that is built on it. */
export default function TerrainStep({ directoryId, course, done, block }: StepBodyProps) {
  const placing = useMemo(() => ({ done, block }), [done, block])
  return (
    <FootprintPlacingContext value={placing}>
      <FootprintPlacingPage
        directoryId={directoryId}
        courseShapes={course.shapes?.features}
        courseCanvas={course.doc?.canvas}
      />
    </FootprintPlacingContext>
  )
}
