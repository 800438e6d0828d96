import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import type { CrsRecord } from '../../../bridge/types/terrain'
import { isFootprintMoved } from '../../../course/draft/content/footprint-blocker'
import type { LayoutFeature } from '../../../course/layout/records'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { golfSurfaceFeatures } from '../../course-map/mapped-shapes'
import { useDraftedHoleLayout } from '../../course-map/use-course-hole-layout'
import { useEditableCard } from '../../courses/course-queries'
import { useDraft } from '../../draft/use-draft'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { useHostJobs } from '../../frame/host-job'
import { ReadState } from '../../frame/read-state'
import { isPassing, untilServerAnswers } from '../../frame/until-read'
import { useStoreValue } from '../../frame/value-store'
import { Button } from '../../kit/button'
import { JobProgressDialog } from '../../kit/job-progress-dialog'
import { useCourseImagery } from '../../map/course-imagery'
import { isTooWideForHeights } from '../../map/load-terrain-tiles'
import { SidebarFoldButton, StudioSidebar } from '../../map/studio-sidebar'
import { FootprintMapCanvas } from '../footprint/footprint-map-canvas'
import { type FootprintPlan, footprintSides, sameSquarePlan } from '../footprint/footprint-plan'
import { isCanvasChange, isSurroundingsChange } from '../surroundings/surroundings-choice'
import { SurroundingsEditor } from '../surroundings/surroundings-editor'
import { canMeasureView, measuringLabel, viewshedJobId } from '../surroundings/viewshed-job'
import { elevationQuery, geometryQuery, planKey, terrainBuildQuery } from '../terrain-queries'
import { CrsDialog } from './crs-dialog'
import { MapNotes } from './map-notes'
import { holesOutsideFootprint, isOffSurveys, surveyOutlines } from './survey-coverage'
import { SurveySources } from './survey-sources'
import { formatDistance, TerrainFactsBar } from './terrain-facts-bar'
import { fetchingPictures, terrainJobsOf } from './terrain-jobs'
import { useSettledPlan } from './terrain-plans'
import type { TerrainWork } from './terrain-runner'
import sidebar from './terrain-sidebar.module.css'
import { TerrainStatus } from './terrain-status'
import styles from './terrain-step-page.module.css'
import { TracingImagery } from './tracing-imagery'
import { horizonRings, useSurroundings } from './use-surroundings'

/** What whoever places the footprint hands over. */
export type FootprintHandOver = {
  stored: FootprintPlan
  /** The draft's footprint or, under a drag, where it is just now. */
  plan: FootprintPlan
  onMove: (to: LatLon, isUnderWay: boolean) => void
  fitKey: string
  /** The plan editor. */
  controls: ReactNode
}

type Props = {
  directoryId: string
  courseShapes: readonly LayoutFeature[] | null
  courseCanvas: CanvasPlace | null
  footprint: FootprintHandOver
}

const refetchPicturesMs = 5000
const noFeatures: readonly never[] = []

/** The ground of a course: its footprint, the surveys that cover it, and its building. */
export function TerrainStepPage({ directoryId, courseShapes, courseCanvas, footprint }: Props) {
  const cache = useQueryClient()
  const jobs = terrainJobsOf(directoryId, cache)
  const { runner } = jobs
  const work = useStoreValue(runner.work)
  const picturesAsked = useStoreValue(jobs.picturesAsked)
  useEffect(() => jobs.enter(), [jobs])
  const isDesktop = canBuildTerrainLocally()

  const { changes, setSlot, submitNow, takeBack } = useDraft(draft => ({
    changes: draft.slot('terrain'),
    setSlot: draft.setSlot,
    submitNow: draft.submitNow,
    takeBack: draft.takeBack,
  }))
  const canvas = changes.find(isCanvasChange)

  const elevation = useQuery(elevationQuery(directoryId))
  const answered = elevation.data?.plan
  // The surveys' answer knows squares only.
  const stored =
    answered && !sameSquarePlan(answered, footprint.stored) ? answered : footprint.stored
  const { plan } = footprint
  const isMoved = canvas !== undefined && isFootprintMoved(canvas)
  const storedKey = planKey(stored)
  const isMovedFromStored = planKey(plan) !== storedKey
  const { settled, isSettling } = useSettledPlan(plan)
  const settledKey = settled && planKey(settled)
  const isSettledElsewhere = settledKey !== storedKey

  const elsewhere = useQuery({
    ...elevationQuery(directoryId, settled),
    enabled: isSettledElsewhere,
  })
  const surveys = isSettledElsewhere ? elsewhere : elevation
  // The server fetches those of the course's own footprint alone.
  const isAwaitingPictures = picturesAsked !== null && !isSettledElsewhere
  const buildRead = useQuery({
    ...terrainBuildQuery(directoryId, settled ?? plan),
    refetchInterval: query =>
      isAwaitingPictures && !query.state.data?.hasOverlays
        ? refetchPicturesMs
        : untilServerAnswers(query),
  })
  const build = buildRead.data ?? null
  const { data: storedBuild } = useQuery({
    ...terrainBuildQuery(directoryId, stored),
    enabled: isMovedFromStored,
  })
  const { dataUpdatedAt, errorUpdatedAt } = buildRead
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer is a reason to look
  useEffect(() => {
    if (!isSettledElsewhere) jobs.checkPictures(build?.hasOverlays === true, stored)
  }, [jobs, build, isSettledElsewhere, storedKey, dataUpdatedAt, errorUpdatedAt])

  const { data: card } = useEditableCard(directoryId)
  const { data: geometry } = useQuery(geometryQuery(directoryId))
  const features = geometry?.features ?? noFeatures
  const { data: imagery = null } = useCourseImagery(directoryId)
  const { layout, shapes, loading } = useDraftedHoleLayout(directoryId, features)
  const built = useMemo(() => golfSurfaceFeatures(courseShapes), [courseShapes])

  const surroundings = useSurroundings({
    jobs,
    footprint: footprint.stored,
    plan,
    changes,
    setSlot,
  })
  const { sizes, seen } = surroundings

  const [picked, setPicked] = useState<string | null>(null)
  const [crs, setCrs] = useState<CrsRecord | null>(null)
  const [isChoosingCrs, setChoosingCrs] = useState(false)
  const groups = surveys.data?.groups
  const selected =
    groups?.find(group => group.datasetKey === picked) ??
    groups?.find(group => group.cached) ??
    groups?.find(group => group.recommended) ??
    groups?.[0]
  const outlines = useMemo(() => surveyOutlines(selected), [selected])
  const isOff = isOffSurveys(plan, outlines)

  const otherBuild = useHostJobs().find(
    ({ kind, courseId, hasEnded }) => kind === 'terrain' && courseId !== directoryId && !hasEnded,
  )
  const action = work.kind === 'running' ? work.action : null
  const isWorking = action !== null
  const isBuilding = action === 'build'
  const isSearching = action === 'refresh' || surveys.isLoading
  const title = card?.title || 'Course'
  const surroundingsChange = changes.find(isSurroundingsChange)

  const process = () =>
    jobs.process({
      title,
      plan,
      group: selected,
      crs: selected?.source === 'import' ? crs : null,
      view: surroundings.stored,
      surroundings: surroundingsChange,
      draft: { submitNow, takeBack },
    })
  const importData = async () => {
    const group = await jobs.importData(isSettledElsewhere ? settled : null)
    if (group?.datasetKey) setPicked(group.datasetKey)
  }

  const hasBuild = buildRead.data === undefined ? selected?.cached : build !== null
  const whyNoBuild = () => {
    if (!isDesktop)
      return 'Terrain is built by the launcher, which is where the elevation tools run'
    if (isOff) return 'The canvas has moved off these surveys — search again for the new position'
    if (otherBuild) return `The terrain of ${otherBuild.subject} is being built`
    if (isWorking) return 'Other work on this terrain is not done yet'
    // A size that was just clicked belongs to the build.
    if (isSettling || surroundings.preview || surroundings.isApplying)
      return 'The footprint and its surroundings are still changing'
    return selected ? null : 'No survey is chosen'
  }
  const blocker = isBuilding ? null : whyNoBuild()

  const { lat, lon } = plan.center
  const shownOuter = sizes?.outerMeters ?? plan.outerMeters
  const mapPlan = useMemo(() => ({ ...plan, outerMeters: shownOuter }), [plan, shownOuter])
  const horizonMeters = sizes?.horizonMeters ?? null
  const horizon = useMemo(
    () => horizonRings({ center: { lat, lon }, innerMeters: 0, outerMeters: 0 }, horizonMeters),
    [lat, lon, horizonMeters],
  )
  const seenRings = useMemo(() => (seen?.length ? [seen] : []), [seen])
  const coverage = useMemo(
    () => (outlines.length > 0 ? [{ rings: outlines, chosen: true, hovered: false }] : []),
    [outlines],
  )
  const holesOutside = useMemo(() => holesOutsideFootprint(plan, features), [plan, features])
  const lacksPictures = build !== null && !build.hasOverlays
  const isDialogOpen = work.isOpen && work.job !== undefined && work.kind !== 'idle'
  const isFetchingPictures = work.kind === 'idle' && picturesAsked !== null
  const sizeText = (of: FootprintPlan) => {
    const { width, length } = footprintSides(of)
    return `${formatDistance(width)} by ${formatDistance(length)}`
  }

  return (
    <div className={styles.page}>
      <TerrainFactsBar
        plan={plan}
        surroundings={sizes?.outerMeters ?? null}
        horizon={horizonMeters}
        isAuto={surroundings.isAuto}
        heights={build?.minMax?.inner}
      >
        <Button
          size="sm"
          variant={hasBuild && !isBuilding ? 'secondary' : 'primary'}
          data-tour="terrain-build"
          title={
            isBuilding
              ? 'A build is running — this reopens its progress'
              : (blocker ??
                (isMoved
                  ? 'Builds the canvas as you have moved it, so the correction arrives with terrain'
                  : undefined))
          }
          disabled={blocker !== null}
          onClick={isBuilding ? runner.open : process}
        >
          {isBuilding ? 'Show progress' : hasBuild ? 'Reprocess Terrain' : 'Process Terrain'}
        </Button>
      </TerrainFactsBar>
      <div className={styles.main}>
        <StudioSidebar
          id="studio-terrain-surveys"
          side="left"
          label="Surveys"
          className={sidebar.sidebar}
        >
          {!elevation.data && (!elevation.error || isPassing(elevation.error)) ? (
            <div className={sidebar.empty}>
              <ReadState
                read={elevation}
                loading="Reading this course's canvas and the surveys that cover it…"
                failed="The surveys that cover this course couldn't be read."
              />
            </div>
          ) : !elevation.data ? (
            <NoFootprint
              reason={failureText(
                elevation.error,
                "Could not work out where this course's footprint is",
              )}
              onRetry={() => void elevation.refetch()}
            />
          ) : (
            <>
              <section className={sidebar.card} data-tour="terrain-canvas">
                <header className={sidebar.header}>
                  <h2>Footprint</h2>
                  <SidebarFoldButton />
                </header>
                {footprint.controls}
                <SurroundingsEditor
                  state={surroundings.state}
                  loading={surroundings.isLoading}
                  error={surroundings.failureText}
                  busy={isWorking && action !== 'measure'}
                  measuring={surroundings.isApplying}
                  canMeasure={canMeasureView()}
                  shown={surroundings.byHand}
                  autoWaits={
                    isMoved
                      ? 'Submit the moved footprint first: Auto measures what is seen from the submitted footprint'
                      : null
                  }
                  onApply={surroundings.applySurroundings}
                  onPreview={surroundings.setPreview}
                  onRetry={surroundings.retry}
                />
                {isTooWideForHeights({
                  canvasSizeMeters: plan.innerMeters,
                  rawHeightmap: build?.files.rawHeightmap ?? null,
                }) && (
                  <p className={sidebar.note}>
                    Maps over 5 km across have no hillshade and no slopes: reading so much ground
                    takes minutes. The game has all of it.
                  </p>
                )}
                {isMovedFromStored && (
                  <p className={sidebar.note}>
                    {`This is your draft's footprint, ${sizeText(plan)}. The course's own is ${sizeText(stored)}, ${
                      storedBuild
                        ? `and its terrain is built.${build ? '' : ' Build this one too, or Undo the move.'}`
                        : 'and has no terrain built either.'
                    }`}
                  </p>
                )}
              </section>
              <section className={sidebar.card} data-tour="terrain-sources">
                <SurveySources
                  groups={groups}
                  selected={selected}
                  onSelect={setPicked}
                  isSearching={isSearching}
                  error={
                    surveys.error && !surveys.data
                      ? failureText(surveys.error, "The surveys can't be read")
                      : null
                  }
                  isOffSurveys={isOff}
                  isWorking={isWorking}
                  isDesktop={isDesktop}
                  onSetCrs={() => setChoosingCrs(true)}
                  onRefresh={() => void jobs.refresh(isMovedFromStored ? plan : null)}
                  onImport={() => void importData()}
                />
                {lacksPictures && (
                  <TracingImagery
                    isOnWorldTiles={!build.files.rawHeightmap}
                    isDesktop={isDesktop}
                    isFetching={action === 'imagery' || isAwaitingPictures}
                    isWorking={isWorking}
                    isMoved={isSettledElsewhere}
                    // The build is that of the ground where the footprint rests, and so are its pictures.
                    onFetch={() => void jobs.fetchImagery({ title, plan: settled ?? plan, build })}
                  />
                )}
                {!isDesktop && (
                  <p className={sidebar.note}>
                    Terrain is built by the launcher, which is where the elevation tools run.
                    Elsewhere this page can still move the canvas and queue the work.
                  </p>
                )}
              </section>
              {!(isWorking && isDialogOpen) && (
                <TerrainStatus
                  status={
                    isFetchingPictures ? { kind: 'running', message: fetchingPictures } : work
                  }
                >
                  {otherBuild &&
                    `The terrain of ${otherBuild.subject} is being built. Once it is done, or cancelled on that course's Terrain step, you can build this one.`}
                </TerrainStatus>
              )}
            </>
          )}
        </StudioSidebar>
        <div className={styles.map}>
          <FootprintMapCanvas
            plan={mapPlan}
            fitted={stored}
            golf={{ layout, shapes, loading, built, canvas: courseCanvas }}
            coverage={coverage}
            onMove={footprint.onMove}
            fitKey={footprint.fitKey}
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
            isMoved={isMoved}
          />
        </div>
      </div>
      <CrsDialog
        open={isChoosingCrs}
        crs={crs}
        onChoose={setCrs}
        onClose={() => setChoosingCrs(false)}
      />
      <JobProgressDialog
        open={isDialogOpen}
        title={work.job?.id === viewshedJobId ? measuringLabel : undefined}
        jobState={work.job && { label: doingOf(work), ...work.job }}
        isFinished={work.kind === 'done'}
        jobError={work.kind === 'failed' ? work.error : null}
        isCanceled={work.kind === 'running' && work.canceller.signal.aborted}
        onCancel={runner.cancel}
        onClose={runner.close}
      />
    </div>
  )
}

/** The course's surroundings are measured after the last step, and that can take minutes. */
function doingOf(work: TerrainWork) {
  const { steps, currentStepId } = work.job ?? {}
  const isOver = steps?.every(({ status }) => status === 'completed')
  return isOver && work.kind === 'running'
    ? work.message
    : steps?.find(({ id }) => id === currentStepId)?.label
}

function NoFootprint({ reason, onRetry }: { reason: string; onRetry: () => void }) {
  return (
    <section className={sidebar.empty}>
      <h2>No footprint yet</h2>
      <p role="alert" className={sidebar.failure}>
        {reason}
      </p>
      <p className={sidebar.note}>
        A course's footprint is fitted to its routed holes, else its outline — so a course with
        neither has its footprint placed by hand above, and its terrain is built here.
      </p>
      <Button size="sm" onClick={onRetry}>
        Try again
      </Button>
    </section>
  )
}
