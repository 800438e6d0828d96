import { useMemo } from 'react'
import {
  type FootprintPlacing,
  FootprintPlacingContext,
} from '../../terrain/footprint/footprint-placing-context'
import { FootprintPlacingPage } from '../../terrain/footprint/footprint-placing-page'
import type { ViewerArea } from '../../terrain/viewer-area'

export type NewCourseTerrainProps = FootprintPlacing & {
  /** What the map frames first. */
  area: ViewerArea | null
}

/** Where the footprint of a course that is being added is placed. */
export default function NewCourseTerrain({ area, done, block }: NewCourseTerrainProps) {
  const placing = useMemo(() => ({ done, block }), [done, block])
  return (
    <FootprintPlacingContext value={placing}>
      <FootprintPlacingPage directoryId={null} frame={area} />
    </FootprintPlacingContext>
  )
}
