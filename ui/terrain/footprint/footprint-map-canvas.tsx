import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { LatLon, Ring } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import type { CourseHoleLayout } from '../../course-map/use-course-hole-layout'
import { useSameRecord } from '../../frame/use-same-record'
import { MapLoading } from '../../kit/busy-note'
import type { CourseImagery } from '../../map/course-imagery'
import { MapCanvas, type MapScene, type StoredTileLayer } from '../../map/map-canvas'
import { lonLatToScene, sceneToLonLat } from '../../map/map-scene'
import { storedTileLookup } from '../../map/map-tiles'
import type { MapViewController } from '../../map/map-view-keeper'
import type { ViewerArea } from '../viewer-area'
import { FootprintDrawing, FootprintSceneContext, type SurveyCoverage } from './footprint-drawing'
import styles from './footprint-map-canvas.module.css'
import type { FootprintPlan } from './footprint-plan'

export type FootprintGolf = CourseHoleLayout & {
  built: readonly LayoutFeature[] | null
  /** Where the built golf lies. */
  canvas: CanvasPlace | null
}

export type FootprintMapCanvasProps = {
  plan: FootprintPlan | null
  /** As the course has it. */
  fitted: FootprintPlan | null
  golf: FootprintGolf
  coverage?: readonly SurveyCoverage[]
  /** Gets where the centre should go. While a drag is under way, more will come. */
  onMove?: (to: LatLon, isUnderWay: boolean) => void
  /** The opening area without a plan. */
  frame?: ViewerArea | null
  /** A new value frames the map again. */
  fitKey: string
  showOuter?: boolean
  imagery: CourseImagery | null
  seen?: readonly Ring[]
  horizon?: readonly Ring[]
}

const usualRadiusM = 2000
const nowhere: LatLon = { lat: 0, lon: 0 }
const none: readonly never[] = []

// Always the same function, or the map would draw thousands of shapes anew for each move.
const drawFootprint = (scene: MapScene) => <FootprintDrawing scene={scene} />

/** The map on which a footprint is shown, tapped into place and dragged. */
export function FootprintMapCanvas(props: FootprintMapCanvasProps) {
  const { plan, fitted, golf, onMove, frame, fitKey, imagery, showOuter = true } = props
  const { coverage = none, seen = none, horizon = none } = props

  // The map stays still under a footprint that moves.
  const originKey = `${fitted?.center.lat},${fitted?.center.lon} ${fitKey}`
  const [held, setHeld] = useState({ key: '', origin: nowhere })
  let { origin } = held
  if (held.key !== originKey) {
    const { lat, lon } = fitted?.center ?? plan?.center ?? frame ?? nowhere
    origin = { lat, lon }
    setHeld({ key: originKey, origin })
  }
  const openingRadiusM = plan
    ? 0.75 * (showOuter ? plan.outerMeters : plan.innerMeters)
    : (frame?.radiusM ?? usualRadiusM)

  const tileLayers = useMemo((): StoredTileLayer[] => {
    const urlOf = storedTileLookup(imagery, 'esri')
    return urlOf ? [{ key: 'esri', opacity: 1, urlOf }] : []
  }, [imagery])

  /** From the pointer to the centre, in the scene. */
  const grip = useRef({ x: 0, y: 0 })
  const lastPlace = useRef<LatLon | null>(null)
  const [isDragging, setDragging] = useState(false)
  const onGrab = useCallback((offset: { x: number; y: number }) => {
    grip.current = offset
    lastPlace.current = null
    setDragging(true)
  }, [])
  const release = () => {
    setDragging(false)
    if (lastPlace.current) onMove?.(lastPlace.current, false)
    lastPlace.current = null
  }
  const canMove = onMove !== undefined

  const [view, setView] = useState<MapViewController | null>(null)
  const lat = plan?.center.lat
  const lon = plan?.center.lon
  // Undo may bring the footprint back to a place that the map has left.
  useEffect(() => {
    if (lat === undefined || lon === undefined || isDragging) return
    if (!view?.isInSight({ lat, lon })) view?.reset()
  }, [view, lat, lon, isDragging])

  const { layout, shapes, loading, built, canvas } = golf
  const shown = useSameRecord({
    plan,
    fitted,
    showOuter,
    coverage,
    seen,
    horizon,
    golf: useSameRecord({ layout, shapes, built, canvas }),
    lat: origin.lat,
    onGrab: canMove ? onGrab : undefined,
  })
  return (
    <FootprintSceneContext value={shown}>
      <MapCanvas
        zoomButtons
        className={styles.map}
        origin={origin}
        openingCentre={plan?.center ?? frame ?? null}
        openingRadiusM={openingRadiusM}
        fitKey={fitKey}
        onView={setView}
        tileLayers={tileLayers}
        onTapAt={onMove && (at => onMove(at, false))}
        onPointerMoveAt={
          isDragging
            ? at => {
                const [x, y] = lonLatToScene(at, origin)
                lastPlace.current = sceneToLonLat(x + grip.current.x, y + grip.current.y, origin)
                onMove?.(lastPlace.current, true)
              }
            : undefined
        }
        onPointerUpAt={isDragging ? release : undefined}
        status={loading && <MapLoading what="Loading the course's shapes…" />}
      >
        {drawFootprint}
      </MapCanvas>
    </FootprintSceneContext>
  )
}
