import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { golfSurfaceFeatures } from '../../course-map/mapped-shapes'
import { useDraftedHoleLayout } from '../../course-map/use-course-hole-layout'
import { useCourseImagery } from '../../map/course-imagery'
import { geometryQuery } from '../terrain-queries'
import type { FootprintGolf } from './footprint-map-canvas'

const noFeatures: readonly never[] = []

/** The golf that a footprint is placed round, and the pictures of its ground. */
export function useFootprintGolf(
  directoryId: string | null,
  courseShapes: readonly LayoutFeature[] | null,
  courseCanvas: CanvasPlace | null,
) {
  const { data: geometry } = useQuery({
    ...geometryQuery(directoryId ?? ''),
    enabled: directoryId !== null,
  })
  const features = geometry?.features ?? noFeatures
  const layout = useDraftedHoleLayout(directoryId, features)
  const built = useMemo(() => golfSurfaceFeatures(courseShapes), [courseShapes])
  const golf: FootprintGolf = { ...layout, built, canvas: courseCanvas }
  const { data: imagery = null } = useCourseImagery(directoryId)
  return {
    /** As the map has them. */
    features,
    /** Missing while that is not known. */
    isMapped: features.length > 0 || (geometry?.hasGeometry === false ? false : undefined),
    golf,
    imagery,
  }
}
