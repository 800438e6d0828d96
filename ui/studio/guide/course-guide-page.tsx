import { useCallback, useEffect, useMemo, useRef } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { courseSteps, worksOnMap } from '../../../course/draft/steps/studio-steps'
import { useEditableCard } from '../../courses/course-queries'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { StepLoading } from '../../kit/busy-note'
import { Notice } from '../../kit/notice'
import { useBuiltFootprint } from '../../terrain/step/use-built-footprint'
import { guideAddress } from '../guide-address'
import type { CourseMapEditor } from '../map/course-map-editor'
import { useCourseMap } from '../map/use-course-map'
import { courseFailureWords } from './course-failure-words'
import type { PreviewLook } from './game-link'
import { GuideHeader } from './guide-header'
import { currentStepId, useGuidedProgress } from './guided-progress'
import {
  MapBeingMade,
  MapNotReady,
  MapStateNotice,
  mapStateSentence,
  waitsForTerrainStep,
} from './map-state'
import { stepBodies } from './step-bodies'
import { StepBodyFrame } from './step-body-frame'
import { StudioStepFrame } from './step-frame'
import { terrainGateReason } from './step-status'
import { StepWithDraft } from './step-with-draft'
import { useGuideFacts } from './use-guide-facts'
import { useStepBlock } from './use-step-block'

const cardSteps = new Set(['club', 'scorecard', 'teeCard'])

/** The studio's page for one course of the directory: its steps, and the body of the open one. */
export default function CourseGuidePage() {
  const { directoryId = '', step: requested } = useParams()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { wouldLose, confirmLeave } = useUnsavedGuard()
  const { data: record, isFetched: isCardRead } = useEditableCard(directoryId)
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

  // A course whose map cannot be built counts as one whose map went wrong.
  const mapState = map.buildError
    ? ({ state: 'error', reason: map.buildError } as const)
    : { state: map.state, reason: map.reason, reload: map.reload }
  const { state } = mapState
  const isReady = state === 'ready'
  const isComing = state === 'loading' || state === 'capturing'
  const isMapKnown = !isComing && !(isReady && !map.shapes)

  // Without a step in the address, the first that the card leaves to do is shown until the map is known.
  const gateReason = terrainGateReason(record)
  const indexOf = (id: string) => steps.findIndex(step => step.id === id)
  const toDo = steps.find(({ id }) => statusLines[id]?.tone === 'todo') ?? steps[0]!
  const wanted = requested ? currentStepId(requested) : toDo.id
  const isShut = gateReason !== null && indexOf(wanted) > indexOf('terrain')
  const opened = isShut ? 'terrain' : wanted
  const isFinal = requested !== undefined || (isCardRead && isMapKnown)
  useEffect(() => {
    // The page can be drawn once more while the player is already going elsewhere.
    if (isFinal && opened !== requested && window.location.pathname === pathname) {
      void navigate(guideAddress(directoryId, opened), { replace: true })
    }
  }, [isFinal, opened, requested, pathname, navigate, directoryId])
  const { progress, stepId, reachable, finish } = useGuidedProgress({
    key: directoryId,
    requested: opened,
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
  /** Whoever has begun to work on the shown step is not taken to another. */
  const stay = () => {
    if (!requested) void navigate(guideAddress(directoryId, stepId), { replace: true })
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

  const step = steps.find(({ id }) => id === stepId) ?? steps[0]!
  // The editor project's steps need no map.
  const isProjectStep = stepId.startsWith('unreal') && Boolean(userBuilt?.projectId)

  const { Body, needsMap } = stepBodies[stepId]!
  const body = (
    <Body
      key={stepId}
      directoryId={directoryId}
      step={step}
      steps={steps}
      course={map}
      block={block}
      openStep={go}
      previewLook={previewLook}
    />
  )
  function content() {
    if (!isCardRead) return <StepLoading what="Opening the course…" />
    if (isProjectStep) return body
    if (!cardSteps.has(stepId)) {
      if (state === 'capturing') return <MapBeingMade progress={map.progress} />
      if (state === 'loading' && !needsMap) return <StepLoading what="Opening the course…" />
      if (needsMap && !isReady && !isComing) {
        return <MapNotReady map={mapState} openTerrain={() => go('terrain')} />
      }
    }
    return <StepWithDraft>{body}</StepWithDraft>
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices that something in it is used
    <div onFocus={stay} onWheel={stay}>
      <StudioStepFrame
        header={
          <GuideHeader
            title={map.doc?.input.title || record?.title || (isCardRead ? 'Course' : '')}
            projectId={userBuilt?.projectId}
            stepId={stepId}
            steps={steps}
            map={map}
            mapIsShown={(isReady || isComing) && worksOnMap(step)}
            onPreviewLookChange={onPreviewLookChange}
          />
        }
        steps={steps}
        // Which one comes first, and whether the course has it, is known with its card.
        stepId={isCardRead ? stepId : (requested ?? '')}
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
            : (!isComing || isProjectStep) &&
              !waitsForTerrainStep(mapState) && <MapStateNotice map={mapState} />
        }
      >
        <StepBodyFrame stepId={stepId}>{content()}</StepBodyFrame>
      </StudioStepFrame>
    </div>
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
