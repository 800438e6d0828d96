import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { CanvasChange } from '../../../course/draft/changes/draft-change'
import type { LayoutFeature } from '../../../course/layout/records'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { golfSurfaceFeatures } from '../../course-map/mapped-shapes'
import { useDraftedHoleLayout } from '../../course-map/use-course-hole-layout'
import { useDraft } from '../../draft/use-draft'
import { failureText } from '../../frame/failure-text'
import { ReadState } from '../../frame/read-state'
import { isPassing } from '../../frame/until-read'
import { useLastingError } from '../../frame/use-lasting-error'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { useCourseImagery } from '../../map/course-imagery'
import { TerrainStepPage } from '../step/terrain-step-page'
import { isCanvasChange, withSurroundingsSetByHand } from '../surroundings/surroundings-choice'
import { directoryCourseQuery, footprintViewQuery, geometryQuery } from '../terrain-queries'
import { defaultViewerArea, type ViewerArea, viewerAreaFromBounds } from '../viewer-area'
import { FootprintMapCanvas } from './footprint-map-canvas'
import { useFootprintPlacing } from './footprint-placing-context'
import styles from './footprint-placing-page.module.css'
import {
  canvasChange,
  type FootprintPlan,
  type FootprintSide,
  fitFootprintToGolf,
  matchesFit,
  movedFootprint,
  planOfCanvasOp,
  resizeFootprint,
  samePlan,
  withMarginOf,
} from './footprint-plan'
import { FootprintPlanEditor } from './footprint-plan-editor'
import { type PlaceResult, PlaceSearchBox } from './place-search-box'
import { useViewerArea } from './use-viewer-area'

type Props = {
  /** Null while the course is being added. */
  directoryId: string | null
  /** Where to open the map. */
  frame?: ViewerArea | null
  courseShapes?: readonly LayoutFeature[] | null
  courseCanvas?: CanvasPlace | null
}

const townRadiusM = 6000
const placeRadiusM = 3000
const leastRadiusM = 1500
const noFeatures: readonly never[] = []

/** Where a course is: placed by hand at first, then the Terrain step's. */
export function FootprintPlacingPage(props: Props) {
  const { directoryId, frame = null, courseShapes = null, courseCanvas = null } = props
  const cache = useQueryClient()
  const placing = useFootprintPlacing()
  const { changes, setSlot, submitNow } = useDraft(draft => ({
    changes: draft.slot('terrain'),
    setSlot: draft.setSlot,
    submitNow: draft.submitNow,
  }))
  const canvas = changes.find(isCanvasChange)
  const isKnown = directoryId !== null
  const course = useQuery({ ...directoryCourseQuery(directoryId ?? ''), enabled: isKnown })
  const geometry = useQuery({ ...geometryQuery(directoryId ?? ''), enabled: isKnown })
  const features = geometry.data?.features ?? noFeatures
  const stored: FootprintPlan | null = course.data?.footprint ?? null
  const drafted = useMemo(() => canvas && planOfCanvasOp(canvas), [canvas])
  const resting = drafted ?? stored
  /** Of a drag under way. The draft learns of it at its end, as one step to undo. */
  const [dragged, setDragged] = useState<FootprintPlan | null>(null)
  const plan = dragged ?? resting
  const { data: view } = useQuery({
    ...footprintViewQuery(directoryId ?? ''),
    enabled: isKnown && stored !== null,
  })
  /** What a move starts from, and what it is compared with. */
  const unmoved = useMemo(
    () => stored && withSurroundingsSetByHand(stored, view, changes),
    [stored, view, changes],
  )
  const movable = useMemo(
    // Surroundings that the draft's footprint took along may have been taken back since.
    () => (drafted && unmoved && view ? withMarginOf(unmoved, drafted) : (drafted ?? unmoved)),
    [drafted, unmoved, view],
  )

  const viewer = useViewerArea()
  const [chosenArea, setChosenArea] = useState<ViewerArea | null>(null)
  const town = course.data?.cityCenter
  const area =
    chosenArea ??
    frame ??
    (town && { ...town, radiusM: townRadiusM }) ??
    viewer ??
    defaultViewerArea
  const areaKey = `start:${area.lat.toFixed(4)},${area.lon.toFixed(4)},${Math.round(area.radiusM)}`
  const [fitKey, setFitKey] = useState('start')
  const isPlaced = plan !== null
  useEffect(() => {
    if (!isPlaced) setFitKey(key => (key.startsWith('start') ? areaKey : key))
  }, [isPlaced, areaKey])

  const submission = useSingleMutation({
    mutationKey: ['courses', 'place', directoryId],
    toast: ['Footprint', 'placed'],
    async mutationFn(canvas: CanvasChange) {
      await submitNow([canvas], "Placed the course's footprint")
      // First, or the page would have no footprint at all for a moment.
      await cache.invalidateQueries({ queryKey: directoryCourseQuery(directoryId!).queryKey })
      setSlot('terrain', [])
    },
    // The page says what failed.
    meta: { quiet: true },
  })
  const { isPending: isSubmitting, isSuccess, error: refusal } = submission

  const setPlan = (next: FootprintPlan | null) => {
    // The draft is emptied once the footprint is submitted, and a move meanwhile would be lost.
    if (isSubmitting) return
    submission.reset()
    const others = changes.filter(change => !isCanvasChange(change))
    if (!next || (unmoved && samePlan(next, unmoved))) return setSlot('terrain', others)
    setSlot('terrain', [...others, canvasChange(next, unmoved)])
  }
  const latest = useRef({ movable, setPlan })
  useEffect(() => {
    latest.current = { movable, setPlan }
  })
  const moveTo = useCallback((to: LatLon, isUnderWay = false) => {
    const next = movedFootprint(latest.current.movable, to)
    setDragged(isUnderWay ? next : null)
    if (!isUnderWay) latest.current.setPlan(next)
  }, [])

  const goTo = (key: string, at: LatLon, radiusM: number) => {
    setChosenArea({ lat: at.lat, lon: at.lon, radiusM })
    setFitKey(key)
  }
  const typeCentre = (typed: Partial<LatLon>) => {
    const { lat, lon } = { ...(resting?.center ?? area), ...typed }
    goTo(
      `typed:${lat},${lon}`,
      { lat, lon },
      Math.max(leastRadiusM, 0.75 * (resting?.outerMeters ?? 1500)),
    )
    moveTo({ lat, lon })
  }
  const choosePlace = ({ lat, lon, bounds }: PlaceResult) => {
    const found = bounds
      ? viewerAreaFromBounds({
          south: bounds.minLat,
          west: bounds.minLon,
          north: bounds.maxLat,
          east: bounds.maxLon,
        })
      : { lat, lon, radiusM: placeRadiusM }
    goTo(`place:${lat},${lon}`, found, Math.min(townRadiusM, found.radiusM))
    moveTo({ lat, lon })
  }
  const { layout, shapes, loading } = useDraftedHoleLayout(directoryId, features)
  const fit = useMemo(
    () => fitFootprintToGolf(features, movable, layout?.holes),
    [features, layout, movable],
  )
  const applyFit = () => {
    if (!fit) return
    const { center, innerMeters, outerMeters } = fit
    const key = `auto:${center.lat},${center.lon},${innerMeters}`
    goTo(key, center, Math.max(leastRadiusM, 0.75 * outerMeters))
    setPlan(fit)
  }
  const resize = (side: FootprintSide, metres: number) => {
    if (movable) setPlan(resizeFootprint(movable, side, metres))
  }

  const block = placing?.block
  // What was refused is read again whenever the player comes back, who may be placing it by then.
  const failure = useLastingError(course.error, !course.data && course.isFetched)
  const isUnread = isKnown && !course.data && (!failure || isPassing(failure))
  useEffect(() => {
    if (isUnread) return
    block?.(isPlaced ? null : 'Tap the map where the course is to place its footprint.')
  }, [block, isPlaced, isUnread])

  const { data: imagery = null } = useCourseImagery(directoryId)
  const built = useMemo(() => golfSurfaceFeatures(courseShapes), [courseShapes])

  // Nobody is to place anew what is only out of sight: it would replace the course's footprint.
  if (isUnread) {
    return (
      <ReadState
        isWhole
        read={course}
        loading="Reading where this course is…"
        failed="Couldn't read where this course is"
      />
    )
  }
  const editor = (
    <FootprintPlanEditor
      wide={!stored}
      plan={plan}
      onResize={resize}
      onCentre={typeCentre}
      onAuto={applyFit}
      isAuto={!!plan && !!fit && matchesFit(plan, fit)}
      canAuto={fit !== null}
    />
  )
  return (
    <div className={styles.page}>
      <div className={styles.top}>
        {!stored && editor}
        <div className={styles.search} data-tour="footprint-search">
          <span>Find a place</span>
          <PlaceSearchBox
            placeholder="A town, a road or the course's name"
            onPlaceSelected={choosePlace}
          />
        </div>
        {isKnown && canvas && !stored && (
          <Button
            size="sm"
            variant="primary"
            title="Give the course this footprint now, for everybody, so its terrain can be built"
            disabled={isSubmitting}
            onClick={() => submission.mutate(canvas)}
          >
            {isSubmitting ? 'Placing…' : 'Place its footprint'}
          </Button>
        )}
      </div>
      {isSuccess && (
        <p role="status" className={styles.status}>
          Placed. Build its terrain below.
        </p>
      )}
      {refusal && (
        <p role="alert" className={styles.status}>
          Couldn't place it: {failureText(refusal, 'something went wrong')}
        </p>
      )}
      <div className={styles.body} data-tour="footprint-map">
        {!isPlaced && (
          <p className={styles.status}>
            Tap the map where the course is: its footprint is centred where you tap. Drag the map to
            look round, and zoom with the buttons.
          </p>
        )}
        {stored && plan && directoryId ? (
          <TerrainStepPage
            key={directoryId}
            directoryId={directoryId}
            courseShapes={courseShapes}
            courseCanvas={courseCanvas}
            footprint={{ stored, plan, onMove: moveTo, fitKey, controls: editor }}
          />
        ) : (
          <FootprintMapCanvas
            plan={plan}
            fitted={stored}
            golf={{ layout, shapes, loading, built, canvas: courseCanvas }}
            onMove={moveTo}
            frame={area}
            fitKey={fitKey}
            showOuter={false}
            imagery={imagery}
          />
        )}
      </div>
    </div>
  )
}
