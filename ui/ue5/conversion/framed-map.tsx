import { useCallback, useMemo, useState } from 'react'
import { Button } from '../../kit/button'
import { useCourseImagery } from '../../map/course-imagery'
import { MapCanvas, type MapCanvasProps } from '../../map/map-canvas'
import { storedTileLookup } from '../../map/map-tiles'
import styles from './conversion-maps.module.css'
import type { MapArea } from './join-rules'

type FramedMapProps = {
  /** Whose aerial pictures lie below. */
  courseId: string
  /** Where the scene has its origin. */
  frame: MapArea
  /** What the opening view shows; the whole frame by default. */
  opening?: MapArea | null
  /** A new value shows the opening view again. */
  fitKey?: string
  children: NonNullable<MapCanvasProps['children']>
}

/** A map over a course's own pictures, with a way back to the whole course. */
export function FramedMap({ courseId, frame, opening, fitKey = '', children }: FramedMapProps) {
  const { data: imagery } = useCourseImagery(courseId)
  const [fits, setFits] = useState(0)
  const tileLayers = useMemo(() => {
    const urlOf = storedTileLookup(imagery, 'esri')
    return urlOf ? [{ key: 'esri', opacity: 1, urlOf }] : []
  }, [imagery])
  const shown = opening ?? frame
  return (
    <>
      <MapCanvas
        className={styles.canvas}
        origin={frame}
        openingCentre={shown}
        openingRadiusM={shown.radiusM}
        fitKey={`${fitKey} ${fits}`}
        tileLayers={tileLayers}
        zoomButtons
      >
        {children}
      </MapCanvas>
      <Button
        size="sm"
        className={styles.fit}
        title="Show the whole course again"
        onClick={useCallback(() => setFits(count => count + 1), [])}
      >
        Fit
      </Button>
    </>
  )
}
