import { useMemo } from 'react'
import { squareAround } from '../../../course/catalogs/canvas-plan'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { FootprintMapCanvas } from '../footprint/footprint-map-canvas'
import { useFootprintGolf } from '../footprint/use-footprint-golf'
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

/** The footprint on the course's golf, among its surroundings and the surveys that cover it. */
export function TerrainMap(props: Props) {
  const { directoryId, courseShapes, courseCanvas, place, onMove, fitKey } = props
  const { plan } = place
  const { outlines, isOff, isOwn } = props.surveys
  const { sizes, seen } = props.surroundings

  const { features, isMapped, golf, imagery } = useFootprintGolf(
    directoryId,
    courseShapes,
    courseCanvas,
  )

  const outerMeters = sizes?.outerMeters ?? plan.outerMeters
  const shownPlan = useMemo(() => ({ ...plan, outerMeters }), [plan, outerMeters])
  const { lat, lon } = plan.center
  const horizonMeters = sizes?.horizonMeters ?? null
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
        golf={golf}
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
        isOwnSurvey={isOwn}
        isMapped={isMapped}
        holes={golf.layout?.holes.length ?? 0}
        hasHorizon={horizon.length > 0}
        hasCoverage={coverage.length > 0}
        isMoved={place.isMoved}
      />
    </>
  )
}
