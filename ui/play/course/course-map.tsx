import { useCallback } from 'react'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import type { GeoBounds } from '../../../course/geometry/geometry-bounds'
import { CourseMapOverlay } from '../../course-map/course-map-overlay'
import { type MapFeature, shapesBounds } from '../../course-map/mapped-shapes'
import { useCourseHoleLayout } from '../../course-map/use-course-hole-layout'
import { MapLoading, StepLoading } from '../../kit/busy-note'
import { classNames } from '../../kit/class-names'
import { MapCanvas, type MapScene } from '../../map/map-canvas'
import styles from './course-map.module.css'

type CourseMapProps = {
  directoryId: string | null
  /** The back nine's course. */
  back: string | null
  /** The course on the map, shown until its layout is there. */
  features: readonly MapFeature[]
  courseBounds: GeoBounds | null
  /** `features` are on their way. */
  loading: boolean
  className?: string
}

export function CourseMap({ loading, className, ...course }: CourseMapProps) {
  return (
    <div className={classNames(styles.frame, className)}>
      {loading ? <StepLoading what="Finding what is mapped here…" /> : <LoadedMap {...course} />}
    </div>
  )
}

const leastRadiusM = 150
/** A continent, for a course that nobody has mapped. */
const anywhere = { origin: { lon: -95.2, lat: 39.2 }, openingRadiusM: 2_000_000 }

export function openingView(bounds: GeoBounds | null) {
  if (!bounds) return anywhere
  const { minLon, minLat, maxLon, maxLat } = bounds
  const origin = { lon: (minLon + maxLon) / 2, lat: (minLat + maxLat) / 2 }
  const halfHeight = ((maxLat - minLat) * metresPerDegree) / 2
  const halfWidth = ((maxLon - minLon) * metresPerLonDegree(origin.lat)) / 2
  return { origin, openingRadiusM: Math.max(leastRadiusM, 1.1 * Math.max(halfHeight, halfWidth)) }
}

function LoadedMap({
  directoryId,
  back,
  features,
  courseBounds,
}: Omit<CourseMapProps, 'loading' | 'className'>) {
  const { shapes, layout, loading } = useCourseHoleLayout(directoryId, back, features)
  const { origin, openingRadiusM } = openingView(shapesBounds(shapes) ?? courseBounds)
  const { lon, lat } = origin
  const content = useCallback(
    (scene: MapScene) => <CourseMapOverlay {...scene} {...{ shapes, layout, lat }} />,
    [shapes, layout, lat],
  )
  return (
    <MapCanvas
      className={styles.map}
      origin={origin}
      openingRadiusM={openingRadiusM}
      fitKey={[lon.toFixed(4), lat.toFixed(4), Math.round(openingRadiusM)].join()}
      status={loading && <MapLoading what="Loading the course's shapes…" />}
      zoomButtons
    >
      {content}
    </MapCanvas>
  )
}
