import { type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import { Navigate, useNavigate, useParams } from 'react-router'
import { courseSteps, type GuideStep } from '../../../course/draft/studio-steps'
import { useEditableCard } from '../../draft/course-queries'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { JobProgressDialog } from '../../kit/job-progress-dialog'
import { Notice } from '../../kit/notice'
import { useBuiltFootprint } from '../../terrain/step/use-built-footprint'
import { guideAddress } from '../guide-address'
import type { CourseMapEditor } from '../map/course-map-editor'
import { firstOpenTraceJob } from '../map/first-open-trace-job'
import { useCourseMap } from '../map/use-course-map'
import { courseFailureWords } from './course-failure-words'
import type { PreviewLook } from './game-link'
import { GuideHeader } from './guide-header'
import { currentStepId, useGuidedProgress } from './guided-progress'
import { MapNotReady, MapStateNotice, mapStateSentence, waitsForTerrainStep } from './map-state'
import { stepBodies } from './step-bodies'
import { StepBodyFrame, StepBusyLine } from './step-body-frame'
import { StudioStepFrame } from './step-frame'
import styles from './step-states.module.css'
import { terrainGateReason } from './step-status'
import { StepWithDraft } from './step-with-draft'
import { useGuideFacts } from './use-guide-facts'
import { useStepBlock } from './use-step-block'

const worksOnMap = ({ id, layer }: GuideStep) => layer !== null || id === 'align'

const cardSteps = new Set(['club', 'scorecard', 'teeCard'])

/** The studio's page for one course of the directory: its steps, and the body of the open one. */
export default function CourseGuidePage() {
  const { directoryId = '', step: requested } = useParams()
  const navigate = useNavigate()
  const { wouldLose, confirmLeave } = useUnsavedGuard()
  const { data: record, isPending: recordIsPending } = useEditableCard(directoryId)
  const map = useCourseMap(directoryId)
  useBuiltFootprint(directoryId)
  const { card, coverage, expectedHoles, statusLines } = useGuideFacts(record, map)
  const gamePreview = useRef<PreviewLook | null>(null)
  const previewLook = useCallback<PreviewLook>(fields => gamePreview.current?.(fields), [])
  const onPreviewLookChange = useCallback((preview: PreviewLook | null) => {
    gamePreview.current = preview
  }, [])

  const userBuilt = record?.course.userBuilt ?? record?.userBuilt
  const isPracticeFacility = record?.course.isPracticeFacility === true
  const isUserBuilt = Boolean(userBuilt)
  const steps = useMemo(
    () => courseSteps({ isPracticeFacility, isUserBuilt }),
    [isPracticeFacility, isUserBuilt],
  )
  const wanted = requested && currentStepId(requested)
  const { progress, stepId, reachable, finish } = useGuidedProgress({
    key: directoryId,
    requested: wanted,
    steps,
  })
  const [blocked, block] = useStepBlock(stepId)
  const go = useCallback(
    async (id: string) => {
      const address = guideAddress(directoryId, id)
      // An operation of one step goes on while another is open.
      if (!wouldLose(address) || (await confirmLeave())) await navigate(address)
    },
    [wouldLose, confirmLeave, navigate, directoryId],
  )

  const redirectTo = (id: string) => <Navigate to={guideAddress(directoryId, id)} replace />
  const gateReason = terrainGateReason(record)
  const indexOf = (id: string | undefined) => steps.findIndex(step => step.id === id)

  // A course whose map cannot be built counts as one whose map went wrong.
  const mapState = map.buildError
    ? ({ state: 'error', reason: map.buildError } as const)
    : { state: map.state, reason: map.reason, reload: map.reload }
  const { state } = mapState
  const isReady = state === 'ready'
  const isCapturing = state === 'capturing'
  // The terrain may be done while a player fills in the card, which needs no map.
  const [openedBefore, setOpenedBefore] = useState('')
  if (state !== 'loading' && !isCapturing && openedBefore !== directoryId) {
    setOpenedBefore(directoryId)
  }
  const isCardInUse = openedBefore === directoryId && cardSteps.has(stepId)
  const isUnderWay = state === 'loading' || isCapturing || (isReady && !map.shapes)

  const step = steps.find(({ id }) => id === stepId) ?? steps[0]!
  // One header throughout, also on the way to the first step: its open dialogs would close.
  const page = (content: ReactNode) => (
    <div className={styles.page}>
      <GuideHeader
        title={map.doc?.input.title || record?.title || 'Course'}
        projectId={userBuilt?.projectId}
        stepId={stepId}
        steps={steps}
        map={map}
        mapIsShown={isReady && worksOnMap(step)}
        onPreviewLookChange={onPreviewLookChange}
      />
      {content}
    </div>
  )
  if (wanted && wanted !== requested) return page(redirectTo(wanted))
  if (gateReason && indexOf(wanted) > indexOf('terrain')) return page(redirectTo('terrain'))
  if (!wanted && !isUnderWay && !recordIsPending) {
    const toDo = steps.find(({ id }) => statusLines[id]?.tone === 'todo')
    return page(redirectTo(toDo?.id ?? steps[0]!.id))
  }
  // The editor project's steps need no map.
  const isProjectStep = stepId.startsWith('unreal') && Boolean(userBuilt?.projectId)
  if (!isProjectStep && isCapturing && !isCardInUse) {
    return page(
      <div className={styles.capture}>
        <JobProgressDialog
          open
          inline
          title="Getting the course's map ready"
          jobState={firstOpenTraceJob(map.progress)}
        />
      </div>,
    )
  }
  if (!wanted || (!isProjectStep && state === 'loading')) {
    return page(<StepBusyLine what="Opening the course…" />)
  }

  const reasons: Record<string, string> = {}
  if (!isReady) {
    const waitsForTerrain = waitsForTerrainStep(mapState)
    for (const one of steps) {
      if (worksOnMap(one) || one.id === 'look' || (one.id === 'terrain' && waitsForTerrain)) {
        reasons[one.id] = mapStateSentence(mapState)
      }
    }
  }
  if (blocked) reasons[stepId] = blocked

  const { Body, needsMap } = stepBodies[stepId]!
  const body = (
    <Body
      key={stepId}
      directoryId={directoryId}
      step={step}
      steps={steps}
      course={map}
      done={() => finish(go)}
      block={block}
      openStep={go}
      previewLook={previewLook}
    />
  )
  return page(
    <StudioStepFrame
      steps={steps}
      stepId={stepId}
      progress={progress}
      reachable={reachable}
      go={go}
      finish={() => finish(go)}
      card={card}
      coverage={coverage}
      expectedHoles={expectedHoles}
      checked={isReady}
      blocked={reasons}
      ownFinish={[steps.at(-1)!.id]}
      statusLines={statusLines}
      gate={gateReason ? { at: 'terrain', reason: gateReason } : null}
      notices={
        isReady
          ? draftNotice(map)
          : !waitsForTerrainStep(mapState) && <MapStateNotice map={mapState} />
      }
    >
      <StepBodyFrame stepId={stepId}>
        {needsMap && !isReady ? (
          <MapNotReady map={mapState} openTerrain={() => go('terrain')} />
        ) : needsMap && !map.shapes ? (
          <StepBusyLine what="Working out the course ground…" />
        ) : isProjectStep ? (
          body
        ) : (
          <StepWithDraft>{body}</StepWithDraft>
        )}
      </StepBodyFrame>
    </StudioStepFrame>,
  )
}

function draftNotice({ draftError, isDraftPartial }: CourseMapEditor) {
  if (draftError) {
    return (
      <Notice tone="danger">
        {`Your draft's map edits don't build over the course as it is now: ${courseFailureWords(draftError)}. Undo the last one, or discard the draft from its list.`}
      </Notice>
    )
  }
  return (
    isDraftPartial && (
      <Notice tone="warning">
        Somebody deleted a shape that your draft changes. Your other edits are here; submit your
        draft to settle that one.
      </Notice>
    )
  )
}
