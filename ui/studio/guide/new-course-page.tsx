import { useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useNavigate, useNavigationType, useParams, useSearchParams } from 'react-router'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { addCourseSteps } from '../../../course/draft/steps/studio-steps'
import type { SimilarListing } from '../../../server/types/edits'
import { invalidateDirectoryLists } from '../../courses/course-queries'
import { SimilarCourseError } from '../../draft/submit-draft'
import { useDraft } from '../../draft/use-draft'
import { failureText } from '../../frame/failure-text'
import { lazyPage } from '../../frame/lazy-page'
import { isWorthRetrying } from '../../frame/refetch-intervals'
import { useLeaveGuard, useUnsavedGuard } from '../../frame/unsaved-changes'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useNavigateFromHere } from '../../frame/use-navigate-from-here'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { FootprintPlacingPage } from '../../terrain/footprint/footprint-placing-page'
import type { ViewerArea } from '../../terrain/viewer-area'
import { parentCourseCell } from '../card/course-section'
import type { RecordSection } from '../card/record-step-check'
import { usePlace } from '../card/use-place'
import { guideAddress } from '../guide-address'
import { FindCoursePage, townCell } from './find-course-page'
import { forgetProgress, useGuidedProgress } from './guided-progress'
import styles from './new-course-page.module.css'
import { StepBodyFrame } from './step-body-frame'
import { StudioStepFrame } from './step-frame'
import { StudioStepHeader } from './step-header'
import { useStepBlock } from './use-step-block'

const CourseRecordEditor = lazyPage(async () => ({
  default: (await import('../card/course-record-editor')).CourseRecordEditor,
}))

/** Adds a course or a practice facility to the directory, step by step. */
export default function NewCoursePage() {
  const isAsked = useSearchParams()[0].get('kind') === 'practice'
  // What is still being added comes first, whichever link led here.
  const isPractice = useUnfinishedWrite<Proposal>(addKey)?.variables?.practice ?? isAsked
  // Each kind has progress of its own.
  return <AddFlow key={String(isPractice)} isPractice={isPractice} />
}

const addKey = ['courses', 'add']
const nameKey = cardDraftKey({ table: 'courses', rowId: 'new', field: 'name' })

const searchKeys = new Set([nameKey, cardDraftKey(townCell), cardDraftKey(parentCourseCell)])

function AddFlow({ isPractice }: { isPractice: boolean }) {
  const { step: requested } = useParams()
  const navigate = useNavigate()
  const goOn = useNavigateFromHere()
  const leave = useExit()
  const { editedCells, footprint, hasMoreThanSearch } = useDraft(draft => ({
    editedCells: draft.editedCells,
    footprint: draft.slot('terrain'),
    hasMoreThanSearch:
      [...draft.editedCells.keys()].some(key => !searchKeys.has(key)) ||
      draft.addedRows.length + draft.slot('terrain').length > 0,
  }))
  const place = usePlace(() => ({ country: '', state: '' }))
  const [area, setArea] = useState<ViewerArea | null>(null)
  const name = String(editedCells.get(nameKey)?.value ?? '').trim()
  const kind = isPractice ? 'practice facility' : 'course'
  const progressKey = isPractice ? 'new-facility' : 'new-course'
  const proposal = useProposal(name, footprint, isPractice, courseId => {
    // The next course begins anew.
    forgetProgress(progressKey)
    goOn(guideAddress(courseId))
  })
  // What was typed ends with the flow; what the directory was searched for is soon typed again.
  useLeaveGuard({
    isDirty: () => hasMoreThanSearch && !proposal.isRunning,
    isKeptAt: path => path.startsWith(guideAddress('new')),
    unsavedMessage: `${name || `This ${kind}`} is not added yet. All that you have entered on its steps would be lost.`,
  })
  const { confirmLeave } = useUnsavedGuard()

  const hasParent = typeof editedCells.get(cardDraftKey(parentCourseCell))?.value === 'string'
  const steps = addCourseSteps(isPractice, isPractice && hasParent)
  useState(() => {
    // What was typed ends with the program; a step that is done without it could not be told from others.
    if (editedCells.size === 0) forgetProgress(progressKey)
  })
  const { progress, stepId, reachable, finish } = useGuidedProgress({
    key: progressKey,
    requested,
    steps,
    sequential: true,
  })
  const [blocked, block] = useStepBlock(stepId)
  const go = useCallback(
    (id: string) => void navigate(guideAddress('new', id) + (isPractice ? '?kind=practice' : '')),
    [navigate, isPractice],
  )

  const lastStep = steps.at(-1)!.id
  const isLast = stepId === lastStep
  const isUnfinished = useUnfinishedWrite(addKey) !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever comes back begins where they left
  useEffect(() => {
    if (isUnfinished) go(lastStep)
  }, [])
  const done = () => (isLast ? proposal.send() : finish(go))
  // After a reload the steps are done still, but what was typed is gone.
  const missing = blocked ?? (name ? null : `Give the ${kind} its name.`)
  const addTip = missing
    ? `Not finished yet: ${missing}`
    : `Add this ${kind} for everybody, then carry on with it in Greenloft`

  return (
    <StudioStepFrame
      header={
        <StudioStepHeader
          kind={`Greenloft · adding a ${kind}`}
          title={name || `New ${kind}`}
          status={
            proposal.failure ? (
              <span role="alert" className={styles.error}>
                Not added: {proposal.failure}
              </span>
            ) : stepId === 'find' ? (
              `First, check the directory doesn't already have this ${kind}.`
            ) : (
              `It's added to the directory, for everyone, when you choose Add this ${kind}.`
            )
          }
          actions={
            <>
              <Button
                size="sm"
                data-tour="studio-add-exit"
                title={`Leave without adding the ${kind}`}
                onClick={async () => {
                  if (await confirmLeave()) leave()
                }}
              >
                Exit
              </Button>
              {isLast && (
                <Button
                  size="sm"
                  variant="primary"
                  data-tour="studio-add"
                  title={addTip}
                  disabled={proposal.isRunning || missing !== null}
                  onClick={proposal.send}
                >
                  {proposal.isRunning
                    ? 'Adding…'
                    : proposal.similar
                      ? 'None of these: add it'
                      : `Add this ${kind}`}
                </Button>
              )}
            </>
          }
        />
      }
      steps={steps}
      stepId={stepId}
      progress={progress}
      reachable={reachable}
      go={go}
      finish={done}
      card={[]}
      coverage={[]}
      expectedHoles={0}
      checked={false}
      blocked={blocked ? { [stepId]: blocked } : {}}
      ownFinish={['find', lastStep]}
      locked
      notices={proposal.similar && <SimilarListings listings={proposal.similar} />}
    >
      {/* What is typed while the course is being added would not become part of it. */}
      <div className={styles.body} inert={proposal.isRunning}>
        <StepBodyFrame stepId={stepId}>
          {stepId === 'find' ? (
            <FindCoursePage
              isPractice={isPractice}
              held={place}
              onNoMatch={area => {
                setArea(area)
                finish(go)
              }}
            />
          ) : stepId === 'terrain' ? (
            <FootprintPlacingPage directoryId={null} frame={area} block={block} />
          ) : (
            <CourseRecordEditor
              key={stepId}
              directoryId="new"
              section={stepId as RecordSection}
              addsPractice={isPractice}
              newPlace={place}
              block={block}
            />
          )}
        </StepBodyFrame>
      </div>
    </StudioStepFrame>
  )
}

const historyIndex = (): number => history.state?.idx ?? 0

/** Leads back to where the player was before the first of the flow's pages. */
function useExit() {
  const navigate = useNavigate()
  // After a reload the flow's own pages may lie before this one.
  const first = useRef(useNavigationType() === 'POP' ? 0 : historyIndex())
  useEffect(() => {
    first.current = Math.min(first.current, historyIndex())
  })
  return () => {
    if (first.current > 0) navigate(first.current - 1 - historyIndex())
    else navigate('/app/play')
  }
}

type Proposal = {
  /** What the directory is searched for before the course is added. */
  looked: string
  /** What it is known to have that may be the same course. */
  similar: readonly SimilarListing[] | null
  practice: boolean
}

function useProposal(
  name: string,
  footprint: readonly DraftChange[],
  practice: boolean,
  onAdded: (courseId: string) => void,
) {
  const cache = useQueryClient()
  const proposeNewCourse = useDraft(draft => draft.proposeNewCourse)
  const { mutate, isPending, error, variables } = useSingleMutation({
    mutationKey: addKey,
    toast: [name, 'added to the directory'],
    mutationFn: ({ similar, practice }: Proposal) =>
      proposeNewCourse({ force: similar !== null, practice }),
    // The page says what failed.
    meta: { quiet: true },
    onSuccess({ courseId }) {
      invalidateDirectoryLists(cache)
      if (courseId) onAdded(courseId)
    },
  })

  const looked = JSON.stringify([name, footprint])
  function findSimilar() {
    // Under another name or elsewhere there may be others.
    if (variables?.looked !== looked) return null
    if (error instanceof SimilarCourseError) return error.similar
    // It may be added, and only the answer lost: the next try looks for it again.
    return error && isWorthRetrying(error) ? null : variables.similar
  }
  const similar = findSimilar()
  return {
    isRunning: isPending,
    failure:
      error && !(error instanceof SimilarCourseError) ? failureText(error, String(error)) : null,
    similar,
    send: () => mutate({ looked, similar, practice }),
  }
}

function SimilarListings({ listings }: { listings: readonly SimilarListing[] }) {
  const navigate = useNavigate()
  const { confirmLeave } = useUnsavedGuard()
  return (
    <section className={styles.similar} aria-label="The directory may already have this course">
      <h2>The directory may already have this course</h2>
      <ul>
        {listings.map(({ id, name, clubName, km }) => (
          <li key={id}>
            <button
              type="button"
              title={`Open ${name} in Greenloft instead. What you entered here is not added.`}
              onClick={async () => {
                if (await confirmLeave()) navigate(guideAddress(id))
              }}
            >
              <span>
                <strong>{name}</strong>
                {clubName && clubName !== name && ` · ${clubName}`}
              </span>
              <span>{km.toFixed(1)} km away</span>
            </button>
          </li>
        ))}
      </ul>
      <p>If one of these is it, open it. If not, add it anyway.</p>
    </section>
  )
}
