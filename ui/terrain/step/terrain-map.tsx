import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { squareAround } from '../../../course/catalogs/canvas-plan'
import type { LayoutFeature } from '../../../course/layout/records'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { golfSurfaceFeatures } from '../../course-map/mapped-shapes'
import { useDraftedHoleLayout } from '../../course-map/use-course-hole-layout'
import { useCourseImagery } from '../../map/course-imagery'
import { FootprintMapCanvas } from '../footprint/footprint-map-canvas'
import { geometryQuery } from '../terrain-queries'
import { MapNotes } from './map-notes'
import { holesOutsideFootprint } from './survey-coverage'
import type { FootprintPlace } from './use-footprint-place'
import type { ShownSurroundings } from './use-surroundings'
import type { Surveys } from './use-surveys'

type Props = {
  directoryId: string
  courseShapes: readonly LayoutFeature[] | null
  courseCanvas: CanvasPlace | null
  place: FootprintPlace
  surveys: Surveys
  surroundings: ShownSurroundings
  onMove: (to: LatLon, isUnderWay: boolean) => void
  fitKey: string
}

const noFeatures: readonly never[] = []

/** The footprint on the course's golf, among its surroundings and the surveys that cover it. */
export function TerrainMap(props: Props) {
  const { directoryId, courseShapes, courseCanvas, place, onMove, fitKey } = props
  const { plan } = place
  const { outlines, isOff } = props.surveys
  const { sizes, seen } = props.surroundings

  const { data: geometry } = useQuery(geometryQuery(directoryId))
  const features = geometry?.features ?? noFeatures
  const { data: imagery = null } = useCourseImagery(directoryId)
  const { layout, shapes, loading } = useDraftedHoleLayout(directoryId, features)
  const built = useMemo(() => golfSurfaceFeatures(courseShapes), [courseShapes])

  const outerMeters = sizes?.outerMeters ?? plan.outerMeters
  const shownPlan = useMemo(() => ({ ...plan, outerMeters }), [plan, outerMeters])
  const { lat, lon } = plan.center
  const horizonMeters = sizes?.horizonMeters
  const horizon = useMemo(
    () => (horizonMeters ? [squareAround({ lat, lon }, horizonMeters)] : []),
    [lat, lon, horizonMeters],
  )
  const seenRings = useMemo(() => (seen?.length ? [seen] : []), [seen])
  const coverage = useMemo(
    () => (outlines.length > 0 ? [{ rings: outlines, chosen: true, hovered: false }] : []),
    [outlines],
  )
  const holesOutside = useMemo(() => holesOutsideFootprint(plan, features), [plan, features])
  return (
    <>
      <FootprintMapCanvas
        plan={shownPlan}
        fitted={place.stored}
        golf={{ layout, shapes, loading, built, canvas: courseCanvas }}
        coverage={coverage}
        onMove={onMove}
        fitKey={fitKey}
        imagery={imagery}
        seen={seenRings}
        horizon={horizon}
      />
      <MapNotes
        holesOutside={holesOutside}
        isOffSurveys={isOff}
        isMapped={features.length > 0 || (geometry?.hasGeometry === false ? false : undefined)}
        holes={layout?.holes.length ?? 0}
        hasHorizon={horizon.length > 0}
        hasCoverage={coverage.length > 0}
        isMoved={place.isMoved}
      />
    </>
  )
}
