import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { ReadState } from '../../frame/read-state'
import { isWorthRetrying } from '../../frame/refetch-intervals'
import { useLastingError } from '../../frame/use-lasting-error'
import { TerrainStepPage } from '../step/terrain-step-page'
import { directoryCourseQuery } from '../terrain-queries'
import type { ViewerArea } from '../viewer-area'
import { FootprintMapCanvas } from './footprint-map-canvas'
import styles from './footprint-placing-page.module.css'
import type { FootprintPlan } from './footprint-plan'
import { FootprintPlanEditor } from './footprint-plan-editor'
import {
  FootprintSubmissionNote,
  SubmitFootprintButton,
  useFootprintSubmission,
} from './footprint-submission'
import { type PlaceResult, PlaceSearchBox } from './place-search-box'
import { useDraftedFootprint } from './use-drafted-footprint'
import { useFootprintGolf } from './use-footprint-golf'
import { areaOfPlace, useFramedArea } from './use-framed-area'

type Props = {
  /** Null while the course is being added. */
  directoryId: string | null
  /** Where to open the map. */
  frame?: ViewerArea | null
  courseShapes?: readonly LayoutFeature[] | null
  courseCanvas?: CanvasPlace | null
  /** Keeps the step from being finished, for the given reason; null frees it. */
  block: (reason: string | null) => void
}

/** Where a course is: placed by hand at first, then the Terrain step's. */
export function FootprintPlacingPage(props: Props) {
  const { directoryId, frame = null, courseShapes = null, courseCanvas = null, block } = props
  const isKnown = directoryId !== null
  const course = useQuery({ ...directoryCourseQuery(directoryId ?? ''), enabled: isKnown })
  const stored: FootprintPlan | null = course.data?.footprint ?? null

  const { features, golf, imagery } = useFootprintGolf(directoryId, courseShapes, courseCanvas)
  const submission = useFootprintSubmission(directoryId)
  const footprint = useDraftedFootprint(directoryId, stored, submission)
  const { change, plan, moveTo } = footprint
  const isPlaced = plan !== null
  const { area, fitKey, goTo } = useFramedArea({
    opening: frame,
    town: course.data?.cityCenter,
    isPlaced,
  })
  const choosePlace = (place: PlaceResult) => {
    goTo(`place:${place.lat},${place.lon}`, areaOfPlace(place))
    moveTo(place)
  }

  // What was refused is read again whenever the player comes back, who may be placing it by then.
  const failure = useLastingError(course.error, !course.data && course.isFetched)
  const isUnread = isKnown && !course.data && (!failure || isWorthRetrying(failure))
  useEffect(() => {
    if (isUnread) return
    block(isPlaced ? null : 'Tap the map where the course is to place its footprint.')
  }, [block, isPlaced, isUnread])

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
      footprint={footprint}
      features={features}
      holes={golf.layout?.holes}
      goTo={goTo}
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
        {isKnown && change && !stored && (
          <SubmitFootprintButton submission={submission} change={change} />
        )}
      </div>
      <FootprintSubmissionNote submission={submission} />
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
            golf={golf}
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
