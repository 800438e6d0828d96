import { UnbuiltPage } from '../../frame/unbuilt-page'
import type { ViewerArea } from '../../terrain/viewer-area'

export type NewCourseTerrainProps = {
  /** What the map frames first. */
  area: ViewerArea | null
  /** Finishes the step. */
  done(): void
  /** Says what is still to do here; null when nothing is. */
  block(reason: string | null): void
}

/** Where the footprint of a course that is being added is placed. */
export default function NewCourseTerrain(_props: NewCourseTerrainProps) {
  return <UnbuiltPage title="Terrain" />
}
